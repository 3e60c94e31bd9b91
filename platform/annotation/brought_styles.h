// Dimension styles that come along with a block from a drawing of another unit: their DIMSCALE and the factors of
// their numbers were meant for that one. Dimensions of the block say them themselves from then on, so that they are
// converted when they leave the block.
#pragma once
#include <unordered_set>

#include "database/database.h"

class BroughtDimensionStyles {
 public:
  explicit BroughtDimensionStyles(OdDbDatabase& drawing);  // before they come
  void keepSizes(OdDb::UnitsValue unit) const;             // of the drawing that they came from

 private:
  OdDbDatabase& drawing_;
  std::unordered_set<OdDbObjectId> known_;
};
