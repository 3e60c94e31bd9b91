/*
 * Evaluates, measures, trims and compares segments, rays and lines in the plane. The base class
 * does the arithmetic for the three kinds and branches on type() where they differ, while
 * getInterval() supplies the limits for closest-point queries. Trimming builds a new curve whose
 * kind depends on which of the two parameters are finite.
 */
#include "geometry/linear2d.h"

#include "geometry/intersect2d.h"

static constexpr double kInfinite = std::numeric_limits<double>::infinity();

bool OdGeLinearEnt2d::intersectWith(const OdGeLinearEnt2d& other, OdGePoint2d& point, const OdGeTol& tol) const {
  if (vector_.isParallelTo(other.vector_, tol)) return false;
  OdGeCurveCurveInt2d found(*this, other, tol);
  // Exactly one point counts as a crossing; otherwise the caller's point keeps its old value.
  if (found.numIntPoints() != 1) return false;
  point = found.intPoint(0);
  return true;
}

OdGePoint2d OdGeLinearEnt2d::evaluate(double t, int order, OdGeVector2d* derivs) const {
  if (derivs && order > 0) derivs[0] = vector_;
  if (derivs && order > 1) derivs[1] = OdGeVector2d();
  return origin_ + vector_ * t;
}
double OdGeLinearEnt2d::paramOf(OdGePoint2d p) const {
  double size = vector_.lengthSqrd();
  // Projects p onto the line without clamping: origin (0,0), vector (2,0) and p (3,5) give 6 / 4 =
  // 1.5. A zero vector gives 0 and avoids the division.
  return size > 0 ? (p - origin_).dotProduct(vector_) / size : 0;
}
double OdGeLinearEnt2d::closestParamTo(OdGePoint2d p) const { return getInterval().clamp(paramOf(p)); }
bool OdGeLinearEnt2d::isClosed(const OdGeTol&) const { return false; }
double OdGeLinearEnt2d::length(double t1, double t2) const { return std::abs(t2 - t1) * vector_.length(); }

OdGeCurve2dPtr OdGeLinearEnt2d::trimmed(double t1, double t2) const {
  if (t2 < t1) return nullptr;
  if (std::isfinite(t1) && std::isfinite(t2)) return std::make_unique<OdGeLineSeg2d>(evalPoint(t1), evalPoint(t2));
  if (std::isfinite(t1)) return std::make_unique<OdGeRay2d>(evalPoint(t1), vector_);
  if (!std::isfinite(t2)) return std::make_unique<OdGeLine2d>(origin_, vector_);
  // Here t2 alone is finite. The ray is built backwards from its end and then reversed, which
  // restores the original vector and makes it cover t <= 0.
  auto arriving = std::make_unique<OdGeRay2d>(evalPoint(t2), -vector_);
  arriving->reverseParam();
  return arriving;
}
OdGeBoundBlock2d OdGeLinearEnt2d::orthoBoundBlock() const {
  return {origin_, type() == OdGeType::lineSeg ? evalPoint(1) : origin_};
}
bool OdGeLinearEnt2d::isEqualTo(const OdGeCurve2d& other, const OdGeTol& tol) const {
  if (type() != other.type()) return false;
  auto& line = static_cast<const OdGeLinearEnt2d&>(other);
  if (type() == OdGeType::lineSeg) {
    return origin_.isEqualTo(line.origin_, tol) && evalPoint(1).isEqualTo(line.evalPoint(1), tol);
  }
  bool isCodirectional = vector_.isParallelTo(line.vector_, tol) && vector_.dotProduct(line.vector_) > 0;
  // Equal unbounded lines may have different origins, so the other origin is first projected onto
  // this line.
  OdGePoint2d base = type() == OdGeType::line ? evalPoint(paramOf(line.origin_)) : origin_;
  return isCodirectional && base.isEqualTo(line.origin_, tol);
}
double OdGeLinearEnt2d::sweptArea(OdGePoint2d from) const {
  return type() == OdGeType::lineSeg ? (origin_ - from).crossProduct(evalPoint(1) - from) / 2 : 0;
}

OdGePoint2d OdGeLineSeg2d::evaluate(double t, int order, OdGeVector2d* derivs) const {
  OdGePoint2d p = OdGeLinearEnt2d::evaluate(t, order, derivs);
  return t == 1 ? end_ : p;
}

OdGeInterval OdGeRay2d::getInterval() const {
  return arriving_ ? OdGeInterval(-kInfinite, 0) : OdGeInterval(0, kInfinite);
}
OdGeRay2d& OdGeRay2d::reverseParam() {
  // Vector and side must flip together to keep the same points: what was at t = 3 is now at t =
  // -3.
  vector_ = -vector_;
  arriving_ = !arriving_;
  return *this;
}
OdGeLine2d& OdGeLine2d::reverseParam() {
  vector_ = -vector_;
  return *this;
}
