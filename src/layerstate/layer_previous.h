// Records changes of layers per command, so that LAYERP can undo them without undoing anything else.
#pragma once
#include "core/array.h"
#include "database/id.h"

class OdDbDatabase;

// Service for other modules.
extern "C" void layerpGroup();

// History of the layers of one drawing.
class LayerHistory {
 public:
  virtual ~LayerHistory() = default;
  virtual bool isOn() const = 0;
  virtual void setOn(bool on) = 0;  // keeps the recorded steps
  // Undoes the last step that still differs from the drawing. Returns false if there is none.
  virtual bool undoLastStep() = 0;
  // While the mark is set, all commands are recorded as one step.
  virtual bool isMarked() const = 0;
  virtual void setMarked(bool on) = 0;
};
LayerHistory* layerHistory();  // for the current drawing; null if there is none

bool isLayerPreviousWanted();  // default for drawings opened later
void setLayerPreviousWanted(bool on);
