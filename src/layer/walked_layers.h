// The layers of a walk through the drawing: what they were when it began, and which of them show now.
#pragma once
#include "core/array.h"
#include "core/text.h"
#include "database/id.h"

struct WalkedLayer {
  OdDbObjectId id;
  OdString name;
  bool wasOff = false, wasFrozen = false, wasFrozenInViewport = false;
  bool isHidden = false;     // now
  bool alwaysShows = false;  // whatever is chosen
  bool isInUse = false;      // can't be purged
  bool isDependent = false;
};

class WalkedLayers {
 public:
  WalkedLayers();               // frozen layers are thawed and off from here on
  OdArray<WalkedLayer> layers;  // in order of name

  void show(WalkedLayer& layer, bool on) const;  // nothing happens when it is so already
  void restore() const;
  void forget(OdDbObjectId layer);  // it was purged

 private:
  OdDbObjectId current_, viewport_;  // the viewport whose layers are frozen; null: layers are switched off
};
