// Calculates circles through three points, or tangent or perpendicular to objects instead (Apollonius' problem), in 2D.
#pragma once
#include <optional>

#include "geometry/point.h"

class OdDbEntity;

// An unbounded line or a full circle.
struct FlatCurve {
  OdGePoint2d origin;      // of a circle its centre
  OdGeVector2d direction;  // unit vector; zero for a circle
  double radius = 0;
  bool isLine() const { return radius == 0; }

  // The point of contact with a circle about `center`.
  OdGePoint2d touch(OdGePoint2d center, double touchingRadius) const;
};
// In UCS coordinates. nullopt if the object is tilted, or isn't a line, ray, construction line, arc or circle.
std::optional<FlatCurve> flatCurveOf(const OdDbEntity& entity);

struct CirclePick {
  enum How { kThrough, kTangent, kPerpendicular };
  OdGePoint2d point;  // picked point
  How how = kThrough;
  FlatCurve curve;  // unless `how` is kThrough
};
struct FlatCircle {
  OdGePoint2d center;
  double radius;
};
// If there are several solutions, returns the one whose points of contact are nearest to the picked points.
std::optional<FlatCircle> circleMeeting(const CirclePick (&picks)[3]);
