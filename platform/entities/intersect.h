// Intersections besides OdDbEntity::intersectWith.
#pragma once
#include <memory>

#include "geometry/curve3d.h"
#include "geometry/plane.h"

class OdDbCurve;
class OdDbEntity;

// Appends the intersections of two objects' curves. With `screen` also apparent intersections as seen along its normal.
void addMeetings(const OdArray<std::unique_ptr<OdGeCurve3d>>& own, const OdArray<std::unique_ptr<OdGeCurve3d>>& others,
                 const OdGePlane* screen, OdGePoint3dArray& points);

// Intersects one curve with many other entities. The curve is split into indexed pieces once, so that each query looks
// only at the pieces near the other entity.
class CrossedCurve {
 public:
  // With a plane, finds apparent intersections as seen along its normal. The curve must outlive this object unchanged.
  explicit CrossedCurve(const OdDbCurve& curve, const OdGePlane* projection = nullptr);
  ~CrossedCurve();
  // Parameters of the curve at its intersections with `edge`, unsorted. isEdgeExtended: also with the extension of
  // `edge` beyond its ends.
  OdGeDoubleArray paramsWhere(const OdDbEntity& edge, bool isEdgeExtended) const;

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};
