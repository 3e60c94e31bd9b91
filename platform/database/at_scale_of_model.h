// While it lives the drawing is as the Model tab shows it, wherever one works: for files and copies. Afterwards it is
// as it was, and nobody has heard of it.
#pragma once
#include <optional>

#include "database/unrecorded.h"
#include "database/variables_of.h"

class AtScaleOfModel {
 public:
  explicit AtScaleOfModel(OdDbDatabase& drawing);

 private:
  const VariablesOf variables_;
  std::optional<TakenBack> changes_;
};
