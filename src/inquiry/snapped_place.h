// The block reference, or the viewport of a sheet, in which points were picked with object snaps.
//
//   SnappedPlace place;
//   askPoint(askFirst, first); place.take();
//   askPoint(askSecond, second); place.take();
//   const double length = first.distanceTo(second) * place.modelFactor();
#pragma once
#include "database/id.h"
#include "geometry/matrix.h"

class SnappedPlace {
 public:
  void take();  // call it after each point
  // Null unless all points were snapped within the same reference or viewport.
  OdDbObjectId id() const { return id_; }
  OdDbObjectId block() const;                        // the block of the reference, or model space
  int unit() const;                                  // unit of length there, a value of INSUNITS
  OdGeMatrix3d toDrawing() const;                    // from the coordinates of block()
  const OdGePoint3d& last() const { return last_; }  // WCS; through a viewport with its height above the sheet
  double modelFactor() const;  // model length per length on the sheet; 1 if not picked through a viewport

 private:
  OdDbObjectId id_;
  OdGePoint3d last_;
  bool isFirst_ = true;
};
// Says that a measurement refers to the model, not to the sheet.
void reportModelUnits(const SnappedPlace& place);
