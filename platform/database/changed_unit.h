// The file of a reference may come in another unit than when it was loaded before, and all in it so much larger. Then
// what the drawing itself shows of it keeps its size.
#pragma once
#include "database/id.h"
#include "database/insertion_units.h"
#include "geometry/point.h"

class OdDbBlockTableRecord;
class OdDbDatabase;

struct ChangedUnit {
  OdDb::UnitsValue before = OdDb::kUnitsUndefined, now = OdDb::kUnitsUndefined;
  double enlargement = 1;  // of what the file holds; 1 also where only the unit has changed
  bool isSizeKnown = true;  // false: nothing was noted of what the file held

  // Otherwise there is nothing that a user would notice.
  bool isTold() const { return enlargement != 1 || oddbGetUnitsConversion(before, now) != 1; }
};
// Between what the reference has noted and its file.
ChangedUnit changedUnit(const OdDbBlockTableRecord& reference, const OdDbDatabase& file);

ChangedUnit unitChangedLast(OdDbObjectId reference);  // when it was loaded

// An insertion whose contents have grown stays as large as it is, with its clip. What lay at the base point of the
// block may be elsewhere now: the way there before they grew. Set by the library that follows.
extern void (*keepInsertionSize)(OdDbObjectId insertion, double enlargement, const OdGeVector3d& fromBase);
