// The layers of a walk through the drawing: what they were when it began, and which of them show now.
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
  bool alwaysShows = false;  // whatever is chosen
  bool isInUse = false;      // can't be purged
  bool isDependent = false;
};

// All is as before when this ends, and in files that are written meanwhile.
class WalkedLayers {
 public:
  WalkedLayers();               // frozen layers are thawed and off from here on
  OdArray<WalkedLayer> layers;  // in order of name

  void show(const std::vector<bool>& shown);  // one for each layer
  void makeCurrent(OdDbObjectId layer);
  void purge(const OdDbObjectIdArray& unused);
  void keep();  // what shows now goes on doing so

 private:
  void put(bool isWalking);
  OdDbObjectId viewport_;  // its layers are frozen; null: layers are switched off
  OdDbObjectId currentBefore_, current_;
  std::optional<WhileAsking> walking_;
};
