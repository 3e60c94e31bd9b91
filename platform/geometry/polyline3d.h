// Lines and arcs through points. The parameter is the index of the segment plus a fraction.
#pragma once
#include "geometry/composite3d.h"

class OdGePolyline3d : public OdGeCompositeCurve3d {
 public:
  OdGePolyline3d() = default;
  // A closed polyline may repeat its first point at the end, but needn't.
  explicit OdGePolyline3d(const OdGePoint3dArray& points, bool closed = false);
  OdGePolyline3d(const OdGePoint3dArray& points, const OdGeDoubleArray& bulges, const OdGeVector3d& normal,
                 bool closed = false);
  OdGePoint3d pointAt(int i) const { return evalPoint(i); }

  OdGeType type() const override { return OdGeType::polyline; }
  OdGeCurve3dPtr copy() const override { return std::make_unique<OdGePolyline3d>(*this); }
};
