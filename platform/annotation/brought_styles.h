// Dimension styles that come along from a drawing of another unit are converted for those who draw with them here. The
// dimensions of a block say themselves how they were, so that they stay so until they leave the block.
#pragma once
#include <unordered_set>

#include "database/database.h"

class BroughtDimensionStyles {
 public:
  explicit BroughtDimensionStyles(OdDbDatabase& drawing);  // before they come
  void keepNumbers(const OdDbDatabase& source) const;      // before as well
  void keepSizes(OdDb::UnitsValue unit) const;             // of the drawing that they came from

 private:
  OdDbDatabase& drawing_;
  std::unordered_set<OdDbObjectId> known_;
};
