// The circle that passes three points or touches objects instead, in the coordinates of one plane.
#pragma once
#include <optional>

#include "geometry/point.h"

class OdDbEntity;

// A whole line or circle.
struct FlatCurve {
  OdGePoint2d origin;      // the centre of a circle
  OdGeVector2d direction;  // unit; zero for a circle
  double radius = 0;
  bool isLine() const { return radius == 0; }

  // Where a circle about `center` touches.
  OdGePoint2d touch(OdGePoint2d center, double touchingRadius) const;
};
// In the plane of the UCS. None for a tilted object and for one that is no line, ray, construction line, arc or circle.
std::optional<FlatCurve> flatCurveOf(const OdDbEntity& entity);

struct CirclePick {
  enum How { kThrough, kTangent, kPerpendicular };
  OdGePoint2d point;  // where it was picked
  How how = kThrough;
  FlatCurve curve;  // unless it passes the point
};
struct FlatCircle {
  OdGePoint2d center;
  double radius;
};
// Of several the one that touches nearest to the picks.
std::optional<FlatCircle> circleMeeting(const CirclePick (&picks)[3]);
