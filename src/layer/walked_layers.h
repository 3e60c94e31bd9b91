// Layer states during LAYWALK: the original ones, and which layers are currently shown.
#pragma once
#include <optional>

#include "core/array.h"
#include "core/text.h"
#include "database/id.h"
#include "database/unrecorded.h"

struct WalkedLayer {
  struct Look {
    bool isOff = false, isFrozen = false, isFrozenInViewport = false;
    bool isHidden() const { return isOff || isFrozen || isFrozenInViewport; }
  };
  OdDbObjectId id;
  OdString name;
  Look before = {}, now = {};
  bool alwaysShows = false;  // regardless of the selection
  bool isInUse = false;      // if set, can't be purged
  bool isDependent = false;
};

// Restores the original layer states when destroyed, and temporarily while the drawing is saved.
class WalkedLayers {
 public:
  WalkedLayers();               // thaws frozen layers and turns them off instead
  OdArray<WalkedLayer> layers;  // sorted by name

  void show(const std::vector<bool>& shown);  // `shown` corresponds to `layers`
  void makeCurrent(OdDbObjectId layer);
  void purge(const OdDbObjectIdArray& unused);
  void keep();  // makes the current states permanent

 private:
  void put(bool isWalking);
  OdDbObjectId viewport_;  // viewport in which layers are frozen; if null, layers are turned off
  OdDbObjectId currentBefore_, current_;
  std::optional<TemporaryChange> walking_;
};
