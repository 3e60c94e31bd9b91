// A curve that many others may cross, also a long one: it is taken apart once, and only what lies near them is looked
// at.
#pragma once
#include <memory>

#include "geometry/plane.h"

class OdDbCurve;
class OdDbEntity;

class CrossedCurve {
 public:
  // With a plane crossings are looked at along its normal. The curve stays as it is meanwhile.
  explicit CrossedCurve(const OdDbCurve& curve, const OdGePlane* projection = nullptr);
  ~CrossedCurve();
  // Parameters of its crossings with an object, or with the continuation beyond the object's ends, in no order.
  OdGeDoubleArray paramsWhere(const OdDbEntity& edge, bool isEdgeExtended) const;

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};
