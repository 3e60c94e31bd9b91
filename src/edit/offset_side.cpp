#include "edit/offset_side.h"

#include "edit/polyline_vertices.h"
#include "editor/coordinates.h"
#include "entities/line.h"
#include "entities/polyline3d.h"
#include "entities/spline.h"
#include "entities/xline.h"
#include "geometry/plane.h"
#include "geometry/tolerances.h"

namespace {

// Direction and curvature of a curve at a point.
struct Heading {
  OdGeVector3d direction, bend;
  Heading(const OdGeVector3d& first, const OdGeVector3d& second)
      : direction(first.normal()), bend(second / first.dotProduct(first)) {}
};

// The sum of both directions at a corner. If the curve turns back by 180°, the difference of the curvatures determines
// the side.
OdGeVector3d directionBetween(const std::optional<Heading>& in, const std::optional<Heading>& out) {
  if (!in || !out) return in ? in->direction : out ? out->direction : OdGeVector3d();
  const bool turnsBack = std::abs(in->direction.dotProduct(out->direction) + 1) < 1e-6;
  return turnsBack ? out->bend - in->bend : in->direction + out->direction;
}

OdGeVector3d directionAtCorner(const std::vector<PathSegment>& segments, int corner, bool isClosed) {
  const int count = int(segments.size());
  const auto next = [&](int i, int step, double at) -> std::optional<Heading> {
    for (int tries = 0; tries < count; ++tries, i += step) {
      if (isClosed) i = (i + count) % count;
      if (i < 0 || i >= count) return {};
      const PathSegment& segment = segments[size_t(i)];
      if (!segment.isCoincident()) return Heading(segment.derivativeAt(at, 1), segment.derivativeAt(at, 2));
    }
    return {};
  };
  return directionBetween(next(corner - 1, -1, 1), next(corner, 1, 0));
}

// Joined splines may have corners at their knots, and closed ones at the seam.
OdGeVector3d directionOnSpline(const OdGeNurbCurve3d& curve, double param) {
  const OdGeKnotVector& knots = curve.knots();
  const OdGeInterval range = curve.getInterval();
  const OdGePoint3d point = curve.evalPoint(param);
  const auto headingAt = [&](double knot, bool comes) -> std::optional<Heading> {
    for (int span = curve.degree(); span < curve.numControlPoints(); ++span) {
      const double start = knots[size_t(span)], end = knots[size_t(span) + 1];
      if (end - start <= knots.tolerance() || std::abs((comes ? end : start) - knot) > knots.tolerance()) continue;
      OdGeVector3d derivatives[2];
      curve.data().evaluateSpan(span, knot, 2, derivatives);
      if (derivatives[0].isZeroLength()) {  // zero speed at the knot: use a point next to it
        curve.data().evaluateSpan(span, knot + (comes ? -1e-4 : 1e-4) * (end - start), 2, derivatives);
      }
      return Heading(derivatives[0], derivatives[1]);
    }
    return {};
  };
  for (double knot : knots.distinct()) {
    if (!range.contains(knot) || !isSamePlace(curve.evalPoint(knot), point)) continue;
    const bool isSeam = curve.isClosed() && (knot == range.lowerBound() || knot == range.upperBound());
    return directionBetween(headingAt(isSeam ? range.upperBound() : knot, true),
                            headingAt(isSeam ? range.lowerBound() : knot, false));
  }
  return curve.firstDeriv(param);
}

bool directionAt(const OdDbCurve& curve, const OdGePoint3d& point, OdGeVector3d& direction) {
  double param = 0;
  if (curve.getParamAtPoint(point, param) != eOk) return false;
  if (const OdDbSpline* spline = OdDbSpline::cast(&curve)) {
    direction = directionOnSpline(spline->curve(), param);
    return true;
  }
  const std::vector<PathSegment> segments = segmentsOf(curve);
  if (!segments.empty() && std::abs(param - std::round(param)) < 1e-6) {
    direction = directionAtCorner(segments, int(std::round(param)), curve.isClosed());
    return true;
  }
  return curve.getFirstDeriv(param, direction) == eOk;
}

bool isAtOpenEnd(const OdDbCurve& curve, const OdGePoint3d& point) {
  OdGePoint3d start, end;
  if (curve.isClosed()) return false;
  const bool hasStart = curve.getStartPoint(start) == eOk, hasEnd = curve.getEndPoint(end) == eOk;
  if (hasStart && hasEnd && start == end) return false;
  return (hasStart && start == point) || (hasEnd && end == point);
}

}  // namespace

bool findOffsetPlane(const OdDbCurve& curve, const OdGeVector3d& viewDirection, OdGePlane& plane) {
  OdDb::Planarity planarity = OdDb::kNonPlanar;
  if (curve.getPlane(plane, planarity) != eOk || planarity == OdDb::kNonPlanar) return false;
  if (planarity == OdDb::kPlanar) {
    // The plane of a 3D polyline has an arbitrary side; choose the one of the UCS.
    if (OdDb3dPolyline::cast(&curve) && plane.normal().dotProduct(ucsNormalVector()) < -1e-10)
      plane = OdGePlane(plane.pointOnPlane(), -plane.normal());
    return true;
  }
  OdGePoint3d here;
  OdGeVector3d along;
  if (curve.getPointAtParam(0, here) != eOk || curve.getFirstDeriv(0, along) != eOk || along.isZeroLength())
    return false;
  along = along.normal();
  const OdGeVector3d drawnOn = OdDbLine::cast(&curve) ? curve.normal() : ucsNormalVector();
  for (const OdGeVector3d& up : {drawnOn, viewDirection}) {
    const OdGeVector3d normal = up - along * up.dotProduct(along);
    if (normal.isZeroLength() || std::abs(normal.normal().dotProduct(viewDirection)) < 1e-10) continue;
    plane = OdGePlane(here, normal.normal());
    return true;
  }
  return false;
}

bool findOffsetSide(const OdDbCurve& curve, const OdGePoint3d& point, const OdGeVector3d& viewDirection,
                    OffsetSide& side) {
  OdGePlane plane;
  if (!findOffsetPlane(curve, viewDirection, plane)) return false;
  const OdGeVector3d normal = plane.normal();
  const double slope = viewDirection.dotProduct(normal), height = (point - plane.pointOnPlane()).dotProduct(normal);
  OdGePoint3d seen = point;
  if (std::abs(slope) >= 1e-10) {
    seen -= viewDirection * (height / slope);
  } else if (!seen.isEqualTo(seen - normal * height)) {
    return false;  // the plane is seen edge-on
  }
  OdGePoint3d closest;
  OdGeVector3d direction;
  if (curve.getClosestPointTo(seen, closest) != eOk || !directionAt(curve, closest, direction)) return false;
  direction = direction.isZeroLength() ? direction : direction.normal();
  const OdGeVector3d away = seen - closest;
  side.isRight = away.crossProduct(direction).dotProduct(normal) >= 0;
  side.distance = isAtOpenEnd(curve, closest) ? away.crossProduct(direction).length() : away.length();
  return true;
}
