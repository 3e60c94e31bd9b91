// Lets a command change objects on the current layer though it is locked:
//
//   const UnlockedCurrentLayer unlocked;  // locked again at the end of the scope
#pragma once
#include "database/id.h"

class UnlockedCurrentLayer {
 public:
  UnlockedCurrentLayer();
  ~UnlockedCurrentLayer();
  UnlockedCurrentLayer(const UnlockedCurrentLayer&) = delete;
  bool wasLocked() const { return !layer_.isNull(); }

 private:
  OdDbObjectId layer_;  // null when there is nothing to be locked again
};
