// RAII guard: gives model space the annotation scale of the Model tab, even if a layout is current, while a file or
// copy is written. The destructor reverts all changes without notifications.
#pragma once
#include <optional>

#include "database/unrecorded.h"
#include "database/variables_of.h"

class ModelScaleGuard {
 public:
  explicit ModelScaleGuard(OdDbDatabase& drawing);

 private:
  const VariablesOf variables_;
  std::optional<RevertedAtScopeEnd> changes_;
};
