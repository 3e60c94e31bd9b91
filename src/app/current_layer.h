// RAII guard that unlocks the current layer, so that a command can change objects on it:
//
//   const UnlockedCurrentLayer unlocked;  // locks the layer again at the end of the scope
#pragma once
#include "database/id.h"

class UnlockedCurrentLayer {
 public:
  UnlockedCurrentLayer();
  ~UnlockedCurrentLayer();
  UnlockedCurrentLayer(const UnlockedCurrentLayer&) = delete;
  bool wasLocked() const { return !layer_.isNull(); }

 private:
  OdDbObjectId layer_;  // null if the layer wasn't locked
};
