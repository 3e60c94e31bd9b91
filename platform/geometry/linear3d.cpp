/*
 * Does the calculations for segments, rays and lines in space, and intersects them with a plane.
 * Queries work on the unbounded line first and then clamp the parameter to getInterval(), so one
 * formula serves the three kinds. Operations that yield a curve return a new object, or null when
 * no curve is left, while reverseParam() changes the object itself. Offsetting is a translation
 * passed through transformed().
 */
#include "geometry/linear3d.h"

static constexpr double kInfinite = std::numeric_limits<double>::infinity();

OdGeVector3d OdGeLinearEnt3d::direction() const {
  double length = vector_.length();
  return length > 0 ? vector_ / length : OdGeVector3d();
}
OdGeLine3d OdGeLinearEnt3d::getLine() const { return {origin_, vector_}; }

bool OdGeLinearEnt3d::isParallelTo(const OdGeLinearEnt3d& other, const OdGeTol& tol) const {
  return vector_.isParallelTo(other.vector_, tol);
}
bool OdGeLinearEnt3d::isPerpendicularTo(const OdGeLinearEnt3d& other, const OdGeTol& tol) const {
  return vector_.isPerpendicularTo(other.vector_, tol);
}
bool OdGeLinearEnt3d::isColinearTo(const OdGeLinearEnt3d& other, const OdGeTol& tol) const {
  // Parallel curves may still lie side by side, so the other origin must also be on the unbounded
  // line. Collinear segments need not touch.
  return isParallelTo(other, tol) && getLine().isOn(other.origin_, tol);
}
bool OdGeLinearEnt3d::isOn(const OdGePlane& plane, const OdGeTol& tol) const {
  return vector_.isPerpendicularTo(plane.normal(), tol) && plane.isOn(origin_, tol);
}

bool OdGeLinearEnt3d::intersectWith(const OdGeLinearEnt3d& other, OdGePoint3d& point, const OdGeTol& tol) const {
  // These cases would leave the cross product below at or near zero, and its squared length is a
  // divisor.
  if (vector_.isZeroLength(OdGeTol(0.0)) || other.vector_.isZeroLength(OdGeTol(0.0)) || isParallelTo(other, tol)) {
    return false;
  }
  OdGeVector3d across = vector_.crossProduct(other.vector_), between = other.origin_ - origin_;
  double size = across.lengthSqrd();
  // Solves for the parameter where the unbounded lines come closest. For (0,0,0) to (4,0,0) and
  // (1,-1,0) to (1,1,0), across is (0,0,8), the numerator is 2 * 8 = 16 and size is 64, so t =
  // 0.25 and the point is (1,0,0).
  OdGePoint3d on = evalPoint(getInterval().clamp(between.crossProduct(other.vector_).dotProduct(across) / size));
  OdGePoint3d onOther = other.evalPoint(other.closestParamTo(on));
  // At a shallow angle, the intersection of the unbounded lines may be beyond an end that still touches.
  on = evalPoint(closestParamTo(onOther));
  // Skew curves fail here, as do curves whose nearest points within their bounds stay apart.
  if (!on.isEqualTo(onOther, tol)) return false;
  point = on;
  return true;
}

OdGePoint3d OdGeLinearEnt3d::evaluate(double t, int order, OdGeVector3d* derivs) const {
  if (derivs && order > 0) derivs[0] = vector_;
  if (derivs && order > 1) derivs[1] = OdGeVector3d();
  return origin_ + vector_ * t;
}
double OdGeLinearEnt3d::paramOf(const OdGePoint3d& p, const OdGeTol&) const {
  double size = vector_.lengthSqrd();
  return size > 0 ? (p - origin_).dotProduct(vector_) / size : 0;
}
double OdGeLinearEnt3d::closestParamTo(const OdGePoint3d& p) const { return getInterval().clamp(paramOf(p)); }
bool OdGeLinearEnt3d::isClosed(const OdGeTol&) const { return false; }
double OdGeLinearEnt3d::length(double t1, double t2, const OdGeTol&) const {
  return std::abs(t2 - t1) * vector_.length();
}
double OdGeLinearEnt3d::paramAtLength(double t, double distance, const OdGeTol&) const {
  double size = vector_.length();
  // Converts a distance to a parameter step: on a segment of length 10, going 3 from t = 0.2 gives
  // 0.5, and going 20 stops at 1.
  return size > 0 ? getInterval().clamp(t + distance / size) : t;
}

OdGeCurve3dPtr OdGeLinearEnt3d::transformed(const OdGeMatrix3d& m) const {
  OdGeVector3d vector = m * vector_;
  // A projection along the curve can flatten it to a point. The limit is relative to the old
  // length, and a segment of zero length also gives null, since 0 <= 0.
  if (vector.length() <= 1e-14 * vector_.length()) return nullptr;
  OdGePoint3d origin = m * origin_;
  // The end point is transformed directly, not rebuilt from origin and vector, so it carries no
  // extra rounding.
  if (type() == OdGeType::lineSeg) return std::make_unique<OdGeLineSeg3d>(origin, m * evalPoint(1));
  if (type() == OdGeType::line) return std::make_unique<OdGeLine3d>(origin, vector);
  auto ray = copy();
  static_cast<OdGeRay3d&>(*ray).set(origin, vector);
  return ray;
}
OdGeCurve3dPtr OdGeLinearEnt3d::trimmed(double t1, double t2) const {
  if (t2 < t1) return nullptr;
  if (std::isfinite(t1) && std::isfinite(t2)) return std::make_unique<OdGeLineSeg3d>(evalPoint(t1), evalPoint(t2));
  if (std::isfinite(t1)) return std::make_unique<OdGeRay3d>(evalPoint(t1), vector_);
  if (!std::isfinite(t2)) return std::make_unique<OdGeLine3d>(origin_, vector_);
  auto arriving = std::make_unique<OdGeRay3d>(evalPoint(t2), -vector_);
  arriving->reverseParam();
  return arriving;
}
OdGeExtents3d OdGeLinearEnt3d::extents() const {
  OdGeExtents3d box;
  OdGeInterval range = getInterval();
  // For a ray or line the box is returned without any points added.
  if (range.isBounded()) {
    box.addPoint(evalPoint(range.lowerBound()));
    box.addPoint(evalPoint(range.upperBound()));
  }
  return box;
}

bool OdGeLinearEnt3d::isPlanar(OdGePlane& plane, const OdGeTol&) const {
  // Many planes contain a line; this picks one whose normal is perpendicular to the direction.
  plane = OdGePlane(origin_, direction().perpVector());
  return true;
}
void OdGeLinearEnt3d::addSpanningPoints(OdGePoint3dArray& points) const {
  points.append(origin_);
  points.append(type() == OdGeType::lineSeg ? evalPoint(1) : origin_ + direction());
}
void OdGeLinearEnt3d::getSamplePoints(double lo, double hi, double, OdGePoint3dArray& points,
                                      OdGeDoubleArray* params) const {
  // The two ends describe a straight piece exactly, so the precision argument has no effect.
  // Earlier contents of the arrays are replaced.
  points = {evalPoint(lo), evalPoint(hi)};
  if (params) *params = {lo, hi};
}
bool OdGeLinearEnt3d::getTrimmedOffset(double distance, const OdGeVector3d& normal, OdArray<OdGeCurve3dPtr>& curves,
                                       OdGeOffsetCorner, const OdGeTol& tol) const {
  OdGeVector3d side = normal.crossProduct(vector_);
  // Compares the sine of the angle between normal and vector with the tolerance, whatever their
  // lengths. A zero normal or vector also stops here, before the division by the length of side.
  if (side.length() <= tol.equalVector() * normal.length() * vector_.length()) return false;
  // Normal (0,0,1) and vector (2,0,0) give side (0,2,0); a distance of 3 scales it by 3 / 2 to a
  // shift of (0,3,0). A negative distance moves to the opposite side.
  if (auto moved = transformed(OdGeMatrix3d::translation(side * (distance / side.length())))) {
    curves.append(std::move(moved));
    return true;
  }
  return false;
}

OdGePoint3d OdGeLineSeg3d::evaluate(double t, int order, OdGeVector3d* derivs) const {
  OdGePoint3d p = OdGeLinearEnt3d::evaluate(t, order, derivs);
  // With coordinates 1e16 at the start and 1 at the end, the difference rounds to -1e16, and
  // adding it back would give 0 instead of 1.
  return t == 1 ? end_ : p;
}

OdGeInterval OdGeRay3d::getInterval() const {
  return arriving_ ? OdGeInterval(-kInfinite, 0) : OdGeInterval(0, kInfinite);
}
OdGeRay3d& OdGeRay3d::reverseParam() {
  vector_.negate();
  arriving_ = !arriving_;
  return *this;
}
OdGeLine3d& OdGeLine3d::reverseParam() {
  vector_.negate();
  return *this;
}

bool OdGePlane::intersectWith(const OdGeLinearEnt3d& line, OdGePoint3d& point, const OdGeTol& tol) const {
  OdGeVector3d vector = line.firstDeriv(0);
  if (vector.lengthSqrd() == 0 || vector.isPerpendicularTo(normal_, tol)) return false;
  // For the plane z = 0 and a segment from z = 3 to z = -1, this is -3 / -4 = 0.75. Clamping keeps
  // the point on the curve.
  double t = line.getInterval().clamp(-signedDistanceTo(line.pointOnLine()) / vector.dotProduct(normal_));
  OdGePoint3d p = line.evalPoint(t);
  // Tested after clamping, so a segment that stops short of the plane within the tolerance still
  // counts, and one that ends farther away does not.
  if (!isOn(p, tol)) return false;
  point = p;
  return true;
}
