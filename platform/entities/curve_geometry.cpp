/*
 * Turns curve entities into bare geometry and answers small questions about them. getCurvePoints
 * reduces a straight entity to two points; carrierLine makes an infinite line of these, which
 * serves both the tangent circle carriers and the collinearity test. ray2RayTTR and findColsestPnt
 * work on plain geometry alone, without an entity. Nothing is kept between calls, and only
 * makePolyLineOpen changes an entity.
 */
#include "entities/curve_geometry.h"

#include "core/variables.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/ray.h"
#include "entities/spline.h"
#include "entities/xline.h"
#include "geometry/ellipse3d.h"
#include "geometry/tolerances.h"

namespace lmutads {

std::unique_ptr<OdGeCurve3d> AcDbCurve2AcGeCurve(const OdDbCurve* curve) {
  return curve ? curve->getGeCurve() : nullptr;
}

// The infinite line through a line, ray or construction line, in the entity's direction.
static bool carrierLine(const OdDbCurve* curve, OdGeLine3d& line) {
  OdGePoint3d first, second;
  const bool straight = OdDbLine::cast(curve) || OdDbRay::cast(curve) || OdDbXline::cast(curve);
  // Coincident points give no direction, so a zero-length line has no carrier. Callers may
  // therefore divide by the distance of the two points once this has succeeded.
  if (!straight || getCurvePoints(curve, first, second) != RTNORM || first.isEqualTo(second)) return false;
  line.set(first, second);
  return true;
}

bool kvDbCurve2kvGeCurveForTTR(const OdDbCurve* curve, std::unique_ptr<OdGeCurve3d>& carrier) {
  if (auto* arc = OdDbArc::cast(curve)) {
    carrier = std::make_unique<OdGeCircArc3d>(arc->center(), arc->normal(), arc->radius());
    return true;
  }
  if (auto* circle = OdDbCircle::cast(curve)) {
    carrier = circle->getGeCurve();
    return true;
  }
  if (auto* ellipse = OdDbEllipse::cast(curve)) {
    carrier = std::make_unique<OdGeEllipArc3d>(ellipse->center(), ellipse->majorAxis(), ellipse->minorAxis(),
                                               ellipse->majorRadius(), ellipse->minorRadius());
    return true;
  }
  OdGePoint3d first, second;
  OdGeLine3d line;
  if (!carrierLine(curve, line)) return false;
  getCurvePoints(curve, first, second);
  const double length = first.distanceTo(second);
  // The factor scales a vector that is `length` long, so each end moves out by the larger of 50
  // lengths and five times VIEWSIZE. With length 2 and VIEWSIZE 100 that is max(100, 500) = 500
  // units, a factor of 250. A ray counts as one unit long here and also grows backwards past its
  // base point.
  const OdGeVector3d beyond = (second - first) * (std::max(50 * length, 5 * realVariable(L"VIEWSIZE")) / length);
  carrier = std::make_unique<OdGeLineSeg3d>(first - beyond, second + beyond);
  return true;
}

// ---- Corners ----

HostStatus ray2RayTTR(const OdGeRay3d& ray1, const OdGeRay3d& ray2, double radius, OdGePoint3d& center,
                      OdGePoint3d& tangent1, OdGePoint3d& tangent2) {
  const OdGeVector3d along1 = ray1.direction(), along2 = ray2.direction();
  if (along1.isZeroLength() || along2.isZeroLength() || along1.isParallelTo(along2)) return RTREJ;
  // The centre lies on the bisector of the two rays. For perpendicular rays and radius 5, half is
  // 45 degrees: the tangent points are 5 / tan 45° = 5 from the corner and the centre 5 / sin 45°
  // = 7.07. The corner is read from ray1 alone, so ray2 must start there too.
  const double half = along1.angleTo(along2) / 2;
  const OdGePoint3d corner = ray1.pointOnLine();
  tangent1 = corner + along1 * (radius / std::tan(half));
  tangent2 = corner + along2 * (radius / std::tan(half));
  center = corner + (along1 + along2).normal() * (radius / std::sin(half));
  return RTNORM;
}

HostStatus findColsestPnt(const OdGeCurve3d& curve, const OdGePoint3dArray& candidates, const OdGePoint3d& reference,
                          OdGePoint3d& nearest) {
  if (candidates.isEmpty()) return RTERROR;
  const double from = curve.paramOf(reference), turn = curve.isClosed() ? curve.getInterval().length() : 0;
  double least = INFINITY;
  for (const OdGePoint3d& candidate : candidates) {
    double distance = std::abs(curve.paramOf(candidate) - from);
    // Distances are differences of curve parameters. On a full circle, 350 degrees is 340 from a
    // reference at 10 degrees one way, but 360 - 340 = 20 the other way, and the smaller one
    // counts.
    if (turn > 0) distance = std::min(distance, std::abs(turn - distance));
    if (distance < least) {
      nearest = candidate;
      least = distance;
    }
  }
  return RTNORM;
}

// ---- Queries ----

HostStatus getCurveLength(const OdDbCurve* curve, double& length) {
  double end;
  // A zero result code means success, hence the negations. The length is the distance from the
  // start to the end parameter.
  return curve && !curve->getEndParam(end) && !curve->getDistAtParam(end, length) ? RTNORM : RTERROR;
}

HostStatus getCurvePoints(const OdDbCurve* curve, OdGePoint3d& first, OdGePoint3d& second) {
  if (auto* ray = OdDbRay::cast(curve)) {
    first = ray->basePoint();
    second = first + ray->unitDir();
    return RTNORM;
  }
  if (auto* line = OdDbXline::cast(curve)) {
    first = line->basePoint();
    second = first + line->unitDir();
    return RTNORM;
  }
  // Rays and construction lines had to be handled before this, because they lack at least one end
  // point. On a closed curve both points coincide.
  return curve && !curve->getStartPoint(first) && !curve->getEndPoint(second) ? RTNORM : RTERROR;
}

bool isColinearTo(const OdDbCurve* line1, const OdDbCurve* line2) {
  OdGeLine3d first, second;
  return carrierLine(line1, first) && carrierLine(line2, second) && first.isColinearTo(second);
}

bool isOnSamePlane(const OdDbCurve* curve1, const OdDbCurve* curve2) {
  const auto first = AcDbCurve2AcGeCurve(curve1), second = AcDbCurve2AcGeCurve(curve2);
  OdGePlane plane;
  if (!first || !second) return false;
  // An entity passed twice is compared with nothing; it only has to be planar itself.
  return curve1 == curve2 ? first->isPlanar(plane) : first->isCoplanarWith(*second, plane);
}

// ---- Polylines ----

static OdResult openUp(PlanarPolyline* polyline) {
  if (!polyline) return eInvalidInput;
  if (!polyline->isClosed()) return eOk;
  OdGiPolyline shape = polyline->shape();
  shape.closed = false;
  // The former last vertex keeps its data and thus the shape of the closing segment. The added
  // vertex repeats the first point and carries on the width with which that segment ends, so a
  // closed square of 4 vertices becomes an open one of 5. With a single vertex there is no closing
  // segment to keep.
  if (shape.vertices.size() > 1) {
    const double width = shape.vertices.back().endWidth;
    shape.vertices.push_back({shape.vertices.front().point, 0, width, width});
  }
  return polyline->setShape(shape);
}
OdResult makePolyLineOpen(OdDbPolyline* polyline) { return openUp(polyline); }
OdResult makePolyLineOpen(OdDb2dPolyline* polyline) { return openUp(polyline); }

bool isPolylineHasWidth(const OdDbCurve* curve) {
  if (auto* polyline = OdDbPolyline::cast(curve)) return polyline->hasWidth();
  auto* polyline = OdDb2dPolyline::cast(curve);
  if (!polyline) return false;
  const OdArray<OdDb2dVertex*> vertices = polyline->vertices();
  // Widths of a 2D polyline may be set on the entity or on single vertices, so both places are
  // searched.
  return polyline->defaultStartWidth() || polyline->defaultEndWidth() ||
         std::any_of(vertices.begin(), vertices.end(),
                     [](const OdDb2dVertex* vertex) { return vertex->startWidth() || vertex->endWidth(); });
}

}  // namespace lmutads

double lengthOf(const OdDbCurve& curve) {
  double length = 0;
  lmutads::getCurveLength(&curve, length);
  return length;
}

bool isSamePoint(const OdDbCurve& curve, double param, double other) {
  OdGePoint3d first, second;
  double from = 0, to = 0;
  // Being at the same place isn't enough: where a curve crosses itself, or at the start and end of
  // a closed one, the distances along the curve differ. On a circle of radius 1 the angles 0 and
  // 2π coincide but lie 6.28 apart.
  if (curve.getPointAtParam(param, first) || curve.getPointAtParam(other, second) || !isSamePlace(first, second))
    return false;
  // Construction lines are unbounded and have no distances; they never pass a point twice.
  return curve.getDistAtParam(param, from) || curve.getDistAtParam(other, to) ||
         std::abs(to - from) <= pointToleranceAt(first);
}
