// Remembers what commands do to layers, step by step, so that LAYERP can take it back without touching anything else.
#pragma once
#include "core/array.h"
#include "database/id.h"

class OdDbDatabase;

// For other modules.
extern "C" void layerpGroup();

// Of the current drawing.
class LayerHistory {
 public:
  virtual ~LayerHistory() = default;
  virtual bool isOn() const = 0;
  virtual void setOn(bool on) = 0;  // the steps so far stay
  // The last step that still differs from the drawing. False: there is none.
  virtual bool takeBackStep() = 0;
  // All that happens until the mark ends is one step.
  virtual bool isMarked() const = 0;
  virtual void setMarked(bool on) = 0;
};
LayerHistory* layerHistory();  // null without a drawing

bool isLayerPreviousWanted();  // for drawings to come
void wantLayerPrevious(bool on);
