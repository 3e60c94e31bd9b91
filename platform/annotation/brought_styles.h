// Dimension styles that come along from a drawing of another unit are converted for those who draw with them here. The
// dimensions of a block say themselves how they were, so that they stay so until they leave the block.
#pragma once
#include <unordered_set>

#include "annotation/dimension_overrides.h"
#include "database/database.h"

// In drawings of different units: nobody has set this one for the unit there or here, so it doesn't tell how large the
// letters of dimensions are that come over.
bool isSetForNoUnit(const OdDbDimStyleTableRecord& there, const OdDbDimStyleTableRecord& here);

class BroughtDimensionStyles {
 public:
  BroughtDimensionStyles(OdDbDatabase& drawing, const OdDbDatabase& source);  // before they come
  BroughtDimensionStyles(OdDbDatabase& drawing, const OdDbDatabase& source, OdDb::UnitsValue from, OdDb::UnitsValue to);
  void keepNumbers(const OdDbDatabase& source) const;  // before as well
  void keepSizes() const;
  const BroughtNumbers& numbers() const { return numbers_; }

 private:
  OdDbDatabase& drawing_;
  BroughtNumbers numbers_;
  std::unordered_set<OdDbObjectId> known_;
};
