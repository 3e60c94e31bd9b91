// RAII guard that unlocks the current layer, so that a command can change objects on it:
//
//   const UnlockedCurrentLayer unlocked;  // locks the layer again at the end of the scope
#pragma once
#include <optional>

#include "database/unrecorded.h"

class UnlockedCurrentLayer {
 public:
  UnlockedCurrentLayer();
  UnlockedCurrentLayer(const UnlockedCurrentLayer&) = delete;
  bool wasLocked() const { return unlocked_.has_value(); }

 private:
  std::optional<TemporaryChange> unlocked_;
};
