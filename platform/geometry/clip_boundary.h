// A convex outline that clips polygons.
#pragma once
#include "geometry/point.h"

class OdGeClipBoundary2d {
 public:
  explicit OdGeClipBoundary2d(const OdGePoint2dArray& outline);  // the first point may be repeated at the end
  // The part of the polygon inside the outline, without a repeated first point; empty when it lies outside.
  OdResult clipPolyline(const OdGePoint2dArray& polygon, OdGePoint2dArray& result) const;

 private:
  OdGePoint2dArray outline_;  // counter-clockwise
  bool convex_ = false;
};
