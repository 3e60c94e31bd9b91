#include "geometry/nurbs2d.h"

#include "geometry/quadrature.h"

OdGeNurbCurve2d::OdGeNurbCurve2d(int degree, const OdGeKnotVector& knots, const OdGePoint2dArray& points, bool periodic)
    : OdGeNurbCurve2d(degree, knots, points, {}, periodic) {}
OdGeNurbCurve2d::OdGeNurbCurve2d(int degree, const OdGeKnotVector& knots, const OdGePoint2dArray& points,
                                 const OdGeDoubleArray& weights, bool periodic) {
  data_.degree = degree;
  data_.knots = knots;
  data_.weights = weights;
  data_.periodic = periodic;
  data_.points.assign(points.begin(), points.end());
}

OdGePoint2d OdGeNurbCurve2d::evaluate(double t, int order, OdGeVector2d* derivs) const {
  OdGeVector3d inSpace[2];
  OdGePoint3d p = data_.evaluate(t, std::min(order, 2), derivs ? inSpace : nullptr);
  for (int i = 0; derivs && i < std::min(order, 2); ++i) derivs[i] = inSpace[i].convert2d();
  return p.convert2d();
}
double OdGeNurbCurve2d::closestParamTo(OdGePoint2d p) const { return data_.closestParamTo(p); }
OdGeNurbCurve2d& OdGeNurbCurve2d::reverseParam() {
  data_.reverse();
  return *this;
}
OdGeCurve2dPtr OdGeNurbCurve2d::trimmed(double t1, double t2) const {
  OdGeNurbsData piece = data_.piece(t1, t2);
  if (t2 < t1 && isClosed()) {
    OdGeInterval range = getInterval();
    OdGeNurbsData rest = data_.piece(range.lowerBound(), t2);
    piece = data_.piece(t1, range.upperBound());
    if (!piece.isValid())
      piece = std::move(rest);
    else if (rest.isValid())
      piece.append(std::move(rest));
  }
  return piece.isValid() ? std::make_unique<OdGeNurbCurve2d>(std::move(piece)) : nullptr;
}
OdGeBoundBlock2d OdGeNurbCurve2d::orthoBoundBlock() const {
  OdGeExtents3d box = data_.extents();
  return box.isValid() ? OdGeBoundBlock2d(box.minPoint.convert2d(), box.maxPoint.convert2d()) : OdGeBoundBlock2d();
}
bool OdGeNurbCurve2d::isEqualTo(const OdGeCurve2d& other, const OdGeTol& tol) const {
  if (other.type() != type()) return false;
  auto& curve = static_cast<const OdGeNurbCurve2d&>(other).data_;
  auto near = [&](double a, double b) { return std::abs(a - b) <= 1e-9 * std::max(1.0, std::abs(a)); };
  return curve.degree == data_.degree && curve.points.size() == data_.points.size() &&
         std::equal(curve.points.begin(), curve.points.end(), data_.points.begin(),
                    [&](const auto& p, const auto& q) { return p.isEqualTo(q, tol); }) &&
         std::equal(curve.knots.begin(), curve.knots.end(), data_.knots.begin(), data_.knots.end(), near) &&
         std::equal(curve.weights.begin(), curve.weights.end(), data_.weights.begin(), data_.weights.end(), near);
}
double OdGeNurbCurve2d::sweptArea(OdGePoint2d from) const {
  OdGeNurbsData near = data_;  // near the origin, since rounding would hide the area further away
  double reach = 0;
  for (OdGePoint3d& p : near.points) {
    p -= OdGePoint3d(from).asVector();
    reach = std::max(reach, p.asVector().length());
  }
  auto growth = [&](double t) {
    OdGeVector3d d;
    OdGePoint3d p = near.evaluate(t, 1, &d);
    return (p.x * d.y - p.y * d.x) / 2;
  };
  const bool isExactAtOnce = !near.isRational() && near.degree <= 10;
  double sum = 0;
  for (int i = near.degree; near.isValid() && i < near.points.length(); ++i) {
    double lo = near.knots[i], hi = near.knots[i + 1];
    if (hi <= lo) continue;
    double whole = quadrature::gauss(growth, lo, hi);
    sum += isExactAtOnce ? whole : quadrature::integrate(growth, lo, hi, whole, 1e-13 * reach * reach, 8);
  }
  return sum;
}
