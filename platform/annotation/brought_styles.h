// Dimension styles that come along from a drawing of another unit are converted for those who draw with them here. The
// dimensions of a block say themselves how they were, so that they stay so until they leave the block.
#pragma once
#include <unordered_set>

#include "annotation/dimension_overrides.h"
#include "database/database.h"

class OdDbBlockTableRecord;

// Those of the drawing here, for one of another unit that comes: nobody has set them for the unit there or here, so they
// don't tell how large the letters of dimensions are that come over.
std::unordered_set<OdDbObjectId> stylesSetForNoUnit(const OdDbDatabase& source, const OdDbDatabase& drawing);

// Blocks may say no unit, or another one than that of the drawing that they were made for. Their references are
// converted with it, whatever they say.
OdDb::UnitsValue unitOfFormerDrawing(const OdDbBlockTableRecord& block);

class BroughtDimensionStyles {
 public:
  BroughtDimensionStyles(OdDbDatabase& drawing, const OdDbDatabase& source);  // before they come
  BroughtDimensionStyles(OdDbDatabase& drawing, const OdDbDatabase& source, OdDb::UnitsValue from, OdDb::UnitsValue to);
  void keepNumbers(const OdDbDatabase& source) const;  // before as well
  void keepSizes() const;
  const BroughtNumbers& numbers() const { return numbers_; }

 private:
  void noteUnitOfBlocks() const;

  OdDbDatabase& drawing_;
  BroughtNumbers numbers_;
  std::unordered_set<OdDbObjectId> known_;  // styles and blocks
};
