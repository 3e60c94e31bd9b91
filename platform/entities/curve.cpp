#include "entities/curve.h"

#include "entities/curve_zeros.h"
#include "entities/offset_corner.h"
#include "entities/spline.h"
#include "geometry/composite3d.h"
#include "geometry/nurbs3d.h"
#include "geometry/tolerances.h"

ODRX_DEFINE_ABSTRACT(OdDbCurve, OdDbEntity)

namespace {
// Largest difference between two parameters that count as equal.
double paramTolerance(double a, double b) {
  const double size = std::max(std::isfinite(a) ? std::abs(a) : 0, std::isfinite(b) ? std::abs(b) : 0);
  return 1e-9 * std::max(1.0, size);
}

// ½ ∮ (r − origin) × dr along one smooth piece, by eight-point Gauss quadrature on subintervals that are short enough
// for any curve type.
OdGeVector3d sweptArea(const OdGeCurve3d& curve, double from, double to, const OdGePoint3d& origin) {
  constexpr double nodes[4] = {0.1834346424956498, 0.5255324099163290, 0.7966664774136267, 0.9602898564975363};
  constexpr double weights[4] = {0.3626837833783620, 0.3137066458778873, 0.2223810344533745, 0.1012285362903763};
  constexpr int stretches = 8;
  OdGeVector3d sum;
  const double half = (to - from) / stretches / 2;
  for (int i = 0; i < stretches; ++i) {
    const double middle = from + half * (2 * i + 1);
    for (int k = 0; k < 8; ++k) {
      const double t = middle + half * (k < 4 ? nodes[k] : -nodes[k - 4]);
      OdGeVector3d derivative;
      const OdGePoint3d point = curve.evaluate(t, 1, &derivative);
      sum += (point - origin).crossProduct(derivative) * (weights[k % 4] * half / 2);
    }
  }
  return sum;
}

OdGeVector3d sweptArea(const OdGeCurve3d& curve, const OdGePoint3d& origin) {
  OdGeDoubleArray breaks{curve.getInterval().lowerBound(), curve.getInterval().upperBound()};
  if (curve.type() == OdGeType::nurbCurve) breaks = static_cast<const OdGeNurbCurve3d&>(curve).knots().distinct();
  OdGeVector3d sum;
  for (size_t i = 1; i < breaks.size(); ++i) sum += sweptArea(curve, breaks[i - 1], breaks[i], origin);
  return sum;
}
}  // namespace

OdResult OdDbCurve::getStartParam(double& param) const {
  const Range r = range();
  if (r.isEmpty() || !std::isfinite(r.start)) return eInvalidInput;
  param = r.start;
  return eOk;
}

OdResult OdDbCurve::getEndParam(double& param) const {
  const Range r = range();
  if (r.isEmpty() || !std::isfinite(r.end)) return eInvalidInput;
  param = r.end;
  return eOk;
}

OdResult OdDbCurve::getStartPoint(OdGePoint3d& point) const {
  double param;
  if (OdResult result = getStartParam(param)) return result;
  point = pointAt(param);
  return eOk;
}

OdResult OdDbCurve::getEndPoint(OdGePoint3d& point) const {
  double param;
  if (OdResult result = getEndParam(param)) return result;
  point = pointAt(param);
  return eOk;
}

// Wraps or clamps a parameter into the curve's range; NaN if it is beyond an end of an open curve.
double OdDbCurve::within(double param) const {
  const Range r = range();
  if (r.isEmpty()) return NAN;
  const double slack = paramTolerance(r.start, r.end);
  if (param >= r.start - slack && param <= r.end + slack) return std::clamp(param, r.start, r.end);
  if (!isClosed()) return NAN;
  const double turn = r.end - r.start;
  return param - std::floor((param - r.start) / turn) * turn;
}

OdResult OdDbCurve::getPointAtParam(double param, OdGePoint3d& point) const {
  const double t = within(param);
  if (std::isnan(t)) return eInvalidInput;
  point = pointAt(t);
  return eOk;
}

OdResult OdDbCurve::getParamAtPoint(const OdGePoint3d& point, double& param) const {
  if (range().isEmpty()) return eInvalidInput;
  const double t = nearestParam(point, false);
  if (std::isnan(t)) return eInvalidInput;
  if (const OdGePoint3d there = pointAt(t); !there.isEqualTo(point)) {
    // Points of large curves have rounding errors greater than the usual tolerance, even near the origin.
    const double rounding = 32 * std::numeric_limits<double>::epsilon() * std::max(1.0, std::abs(t));
    if (there.distanceTo(point) > rounding * derivativeAt(t, 1).length()) return eInvalidInput;
  }
  param = t;
  return eOk;
}

OdResult OdDbCurve::getDistAtParam(double param, double& dist) const {
  const double t = within(param);
  if (std::isnan(t) || !std::isfinite(range().start)) return eInvalidInput;
  const double distance = distanceAt(t);
  if (!std::isfinite(distance)) return eInvalidInput;
  dist = distance;
  return eOk;
}

OdResult OdDbCurve::getParamAtDist(double dist, double& param) const {
  if (range().isEmpty() || !std::isfinite(range().start)) return eInvalidInput;
  const double t = paramAtDistance(dist);
  if (std::isnan(t)) return eInvalidInput;
  param = t;
  return eOk;
}

OdResult OdDbCurve::getDistAtPoint(const OdGePoint3d& point, double& dist) const {
  double param;
  if (OdResult result = getParamAtPoint(point, param)) return result;
  return getDistAtParam(param, dist);
}

OdResult OdDbCurve::getPointAtDist(double dist, OdGePoint3d& point) const {
  double param;
  if (OdResult result = getParamAtDist(dist, param)) return result;
  return getPointAtParam(param, point);
}

OdResult OdDbCurve::getFirstDeriv(double param, OdGeVector3d& derivative) const {
  const double t = within(param);
  if (std::isnan(t)) return eInvalidInput;
  derivative = derivativeAt(t, 1);
  return eOk;
}

OdResult OdDbCurve::getFirstDeriv(const OdGePoint3d& point, OdGeVector3d& derivative) const {
  double param;
  if (OdResult result = getParamAtPoint(point, param)) return result;
  derivative = derivativeAt(param, 1);
  return eOk;
}

OdResult OdDbCurve::getSecondDeriv(double param, OdGeVector3d& derivative) const {
  const double t = within(param);
  if (std::isnan(t)) return eInvalidInput;
  derivative = derivativeAt(t, 2);
  return eOk;
}

OdResult OdDbCurve::getClosestPointTo(const OdGePoint3d& point, OdGePoint3d& closest, bool extend) const {
  if (range().isEmpty()) return eInvalidInput;
  const double t = nearestParam(point, extend);
  if (std::isnan(t)) return eInvalidInput;
  closest = pointAt(t);
  return eOk;
}

OdResult OdDbCurve::getClosestPointTo(const OdGePoint3d& point, const OdGeVector3d& direction, OdGePoint3d& closest,
                                      bool extend) const {
  if (direction.isZeroLength()) return getClosestPointTo(point, closest, extend);
  if (range().isEmpty()) return eInvalidInput;
  const double t = nearestParam(point, direction, extend);
  if (std::isnan(t)) return eInvalidInput;
  closest = pointAt(t);
  return eOk;
}

OdResult OdDbCurve::getSplitCurves(const OdGeDoubleArray& params, OdDbCurveArray& pieces) const {
  const Range r = range();
  if (r.isEmpty() || params.isEmpty()) return eInvalidInput;
  const bool closed = isClosed();
  const double slack = paramTolerance(r.start, r.end), turn = r.end - r.start;

  OdGeDoubleArray cuts;
  for (double param : params) {
    const double t = within(param);
    if (std::isnan(t)) return eInvalidInput;
    cuts.append(closed && t > r.end - slack ? r.start : t);
  }
  std::sort(cuts.begin(), cuts.end());
  cuts.erase(std::unique(cuts.begin(), cuts.end(), [&](double a, double b) { return b - a <= slack; }), cuts.end());

  if (closed) {
    if (cuts.size() == 1 && params.size() == 1 && !splitsAtOnePoint()) return eInvalidInput;
    cuts.append(cuts.first() + turn);
  } else {
    std::erase_if(cuts, [&](double t) { return t <= r.start + slack || t >= r.end - slack; });
    cuts.insertAt(0, r.start);
    cuts.append(r.end);
  }
  for (size_t i = 1; i < cuts.size(); ++i) {
    std::unique_ptr<OdDbCurve> part = piece(cuts[i - 1], cuts[i]);
    if (!part) return eInvalidInput;
    pieces.append(std::move(part));
  }
  return eOk;
}

OdResult OdDbCurve::getSplitCurves(const OdGePoint3dArray& points, OdDbCurveArray& pieces) const {
  OdGeDoubleArray params;
  for (const OdGePoint3d& point : points) {
    double param;
    if (OdResult result = getParamAtPoint(point, param)) return result;
    params.append(param);
  }
  return getSplitCurves(params, pieces);
}

OdResult OdDbCurve::extend(double newParam) {
  const Range r = range();
  if (r.isEmpty() || isClosed() || std::isnan(newParam)) return eInvalidInput;
  const double slack = paramTolerance(r.start, r.end), turn = period();
  if (turn && std::max(newParam, r.end) - std::min(newParam, r.start) > turn + slack) return eInvalidInput;
  if (newParam > r.start + slack && newParam < r.end - slack) return eInvalidInput;
  if (std::abs(newParam - r.start) <= slack || std::abs(newParam - r.end) <= slack) return eOk;  // already there
  assertWriteEnabled();
  return newParam < r.start ? setRange(newParam, r.end) : setRange(r.start, newParam);
}

OdResult OdDbCurve::extend(bool extendStart, const OdGePoint3d& toPoint) {
  const Range r = range();
  if (r.isEmpty() || isClosed()) return eInvalidInput;
  // Intersection points with other curves are less exact than the geometry itself.
  const OdGeTol tol(std::max(pointToleranceAt(toPoint), OdGeContext::gTol.equalPoint()));
  double t = nearestParam(toPoint, true);
  if (std::isnan(t) || !pointAt(t).isEqualTo(toPoint, tol)) return eInvalidInput;
  const double slack = paramTolerance(r.start, r.end);
  if (const double turn = period()) {
    if (extendStart) {
      t -= turn * std::ceil((t - r.start - slack) / turn);
    } else {
      t += turn * std::ceil((r.end - slack - t) / turn);
    }
  }
  if (extendStart ? t > r.start + slack : t < r.end - slack) return eInvalidInput;
  return extend(t);
}

OdResult OdDbCurve::getOffsetCurves(double dist, OdDbCurveArray& curves) const {
  return getOffsetCurvesInPlane(normal(), dist, curves);
}

OdResult OdDbCurve::getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const {
  const auto curve = getGeCurve();
  OdArray<OdGeCurve3dPtr> found;
  // Geometry offsets to the left of the direction of travel, entities to the right.
  if (!curve || !curve->getTrimmedOffset(-dist, normal, found, offsetCorner())) return eInvalidInput;
  const OdGeVector3d own = this->normal(), wanted = own.isParallelTo(normal) ? own : normal;
  for (const OdGeCurve3dPtr& offset : found) {
    std::unique_ptr<OdDbCurve> entity = fromGeCurve(*offset, wanted);
    if (!entity) return eInvalidInput;
    entity->setPropertiesFrom(this);
    curves.append(std::move(entity));
  }
  return found.isEmpty() ? eInvalidInput : eOk;
}

OdResult OdDbCurve::getOrthoProjectedCurve(const OdGePlane& plane, std::unique_ptr<OdDbCurve>& projected) const {
  return getProjectedCurve(plane, plane.normal(), projected);
}

OdResult OdDbCurve::getProjectedCurve(const OdGePlane& plane, const OdGeVector3d& direction,
                                      std::unique_ptr<OdDbCurve>& projected) const {
  const auto curve = getGeCurve();
  if (!curve) return eInvalidInput;
  const auto flat =
      direction.isParallelTo(plane.normal()) ? curve->orthoProject(plane) : curve->project(plane, direction);
  if (!flat || flat->isDegenerate() == OdGeDegenerate::point) return eInvalidInput;
  projected = fromGeCurve(*flat, plane.normal());
  if (!projected) return eInvalidInput;
  return projected->setPropertiesFrom(this);
}

OdResult OdDbCurve::getSpline(std::unique_ptr<OdDbSpline>& spline) const {
  const auto curve = getGeCurve();
  if (!curve) return eInvalidInput;
  const OdGeNurbCurve3d nurbs = OdGeNurbCurve3d::fromCurve(*curve);
  if (!nurbs.numControlPoints()) return eInvalidInput;
  spline = std::make_unique<OdDbSpline>(nurbs);
  return spline->setPropertiesFrom(this);
}

OdResult OdDbCurve::getArea(double& area) const {
  const auto curve = getGeCurve();
  OdGePlane plane;
  OdDb::Planarity planarity;
  if (!curve || !curve->getInterval().isBounded() || getPlane(plane, planarity) != eOk) return eInvalidInput;
  const OdGePoint3d start = curve->evalPoint(curve->getInterval().lowerBound());
  area = std::abs(sweptArea(*curve, start).dotProduct(plane.normal()));
  return eOk;
}

OdResult OdDbCurve::getTransformedCopy(const OdGeMatrix3d& matrix, std::unique_ptr<OdDbEntity>& copy) const {
  if (!OdDbEntity::getTransformedCopy(matrix, copy)) return eOk;
  // The class can't represent the result; try another one, such as an ellipse for a circle.
  const auto curve = getGeCurve();
  const auto moved = curve ? curve->transformed(matrix) : nullptr;
  std::unique_ptr<OdDbCurve> other = moved ? fromGeCurve(*moved, normal()) : nullptr;
  if (!other) return eCannotScaleNonUniformly;
  other->setPropertiesFrom(this);
  copy = std::move(other);
  return eOk;
}

OdResult OdDbCurve::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  const Range r = range();
  if (r.isEmpty()) return eInvalidInput;
  plane.set(pointAt(r.start), normal());
  planarity = OdDb::kPlanar;
  return eOk;
}

OdResult OdDbCurve::getGeomExtents(OdGeExtents3d& extents) const {
  const auto curve = getGeCurve();
  if (!curve) return eInvalidInput;
  OdGeExtents3d box = curve->extents();
  if (!box.isValid()) return eInvalidInput;
  if (const double height = thickness()) {
    box.addExt({box.minPoint + normal() * height, box.maxPoint + normal() * height});
  }
  extents.addExt(box);
  return eOk;
}

OdResult OdDbCurve::getSubentPathsAtGsMarker(OdDb::SubentType type, int marker, const OdGePoint3d&, const OdGeMatrix3d&,
                                             OdArray<OdDbFullSubentPath>& paths) const {
  if (type != OdDb::kEdgeSubentType || marker < 0 || marker > 1) return eInvalidInput;
  paths.append(OdDbFullSubentPath(objectId(), type, marker));
  return eOk;
}

std::unique_ptr<OdDbEntity> OdDbCurve::subentPtr(const OdDbFullSubentPath& path) const {
  if (path.subentId.type != OdDb::kEdgeSubentType || path.subentId.index > 1) return nullptr;
  return cloneOf<OdDbEntity>(*this);
}

void OdDbCurve::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool) const {
  if (auto curve = getGeCurve()) curves.append(std::move(curve));
}

// Default implementations for classes whose parameters equal those of their geometry.
double OdDbCurve::distanceAt(double param) const {
  const double start = range().start;
  const auto curve = getGeCurve();
  if (!curve) return NAN;
  return param < start ? -curve->length(param, start) : curve->length(start, param);
}

double OdDbCurve::paramAtDistance(double dist) const {
  const Range r = range();
  const auto curve = getGeCurve();
  if (!curve) return NAN;
  const double length = curve->length();
  const double slack = 1e-9 * std::max(1.0, length);
  if (length >= 0 && (dist < -slack || dist > length + slack)) return NAN;
  return std::clamp(curve->paramAtLength(r.start, dist), r.start, r.end);
}

double OdDbCurve::nearestParam(const OdGePoint3d& point, bool) const {
  const auto curve = getGeCurve();
  return curve ? curve->closestParamTo(point) : NAN;
}

double OdDbCurve::nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool extend) const {
  const auto curve = getGeCurve();
  if (!curve) return NAN;
  OdGeInterval interval = curve->getInterval();
  if (const double turn = extend ? period() : 0) {
    interval = OdGeInterval(interval.lowerBound(), interval.lowerBound() + turn);
  }
  return paramNearestAlong(*curve, interval, point, direction);
}
