#include "entities/path_segment.h"

#include "entities/curve_zeros.h"
#include "entities/straight.h"
#include "geometry/arc3d.h"

OdGeCircArc3d PathSegment::arc() const { return OdGeCircArc3d::fromBulge(start, end, bulge, normal); }

std::unique_ptr<OdGeCurve3d> PathSegment::curve() const {
  if (isArc()) return std::make_unique<OdGeCircArc3d>(arc());
  return std::make_unique<OdGeLineSeg3d>(start, end);
}

std::unique_ptr<OdGeCurve3d> PathSegment::extendedCurve(bool before, bool behind) const {
  if ((!before && !behind) || isCoincident()) return curve();
  if (isArc()) {
    const OdGeCircArc3d own = arc();
    return std::make_unique<OdGeCircArc3d>(own.center(), own.normal(), own.radius());
  }
  if (before && behind) return std::make_unique<OdGeLine3d>(start, end);
  return before ? std::make_unique<OdGeRay3d>(end, start) : std::make_unique<OdGeRay3d>(start, end);
}

double PathSegment::length() const {
  const double chord = start.distanceTo(end);
  if (!isArc()) return chord;
  const double sweep = 4 * std::atan(std::abs(bulge));
  return chord / 2 / std::sin(sweep / 2) * sweep;
}

OdGePoint3d PathSegment::pointAt(double fraction) const {
  if (fraction == 0) return start;
  if (fraction == 1) return end;
  if (!isArc()) return lerp(start, end, fraction);
  const OdGeCircArc3d own = arc();
  return own.evalPoint(own.startAng() + fraction * (own.endAng() - own.startAng()));
}

OdGeVector3d PathSegment::derivativeAt(double fraction, int order) const {
  if (!isArc()) return order == 1 ? end - start : OdGeVector3d();
  const OdGeCircArc3d own = arc();
  OdGeVector3d derivatives[2];
  own.evaluate(own.startAng() + fraction * (own.endAng() - own.startAng()), order, derivatives);
  return derivatives[order - 1];
}

double PathSegment::nearest(const OdGePoint3d& point, const OdGeVector3d& direction, bool before, bool behind) const {
  if (isCoincident()) return 0;
  double fraction;
  if (!isArc()) {
    const OdGeVector3d chord = end - start;
    const double length = chord.length();
    fraction = (direction.isZeroLength() ? (point - start).dotProduct(chord) / length
                                         : lineParamNearestAlong(start, chord / length, point, direction)) /
               length;
    return std::clamp<double>(fraction, before ? -INFINITY : 0, behind ? INFINITY : 1);
  }
  const OdGeCircArc3d own = arc();
  const double sweep = own.endAng() - own.startAng();
  double angle;
  if (direction.isZeroLength() || direction.isParallelTo(own.normal())) {
    const OdGeVector3d arm = point - own.center();
    angle =
        reduceAngle(std::atan2(arm.dotProduct(own.normal().crossProduct(own.refVec())), arm.dotProduct(own.refVec())) -
                    own.startAng());
  } else {
    const double turn = before || behind ? Oda2PI : sweep;
    angle = paramNearestAlong(own, {own.startAng(), own.startAng() + turn}, point, direction) - own.startAng();
  }
  if (angle <= sweep) return angle / sweep;
  // Beyond both ends: choose the end that may be extended, or the nearer one.
  const bool toStart = Oda2PI - angle < angle - sweep;
  if (before && (toStart || !behind)) return (angle - Oda2PI) / sweep;
  if (behind) return angle / sweep;
  return point.distanceTo(start) <= point.distanceTo(end) ? 0 : 1;
}
