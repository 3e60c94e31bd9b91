/*
 * Walks the curve in 256 steps, splits its range where the offset changes between running ahead
 * and running backwards, and fits one spline to each stretch that runs ahead. Parallel supplies
 * the offset point and the factor whose sign tells the two apart; turningBack() sharpens each
 * split and fit() samples between splits. The curve is held by reference and must outlive the
 * Parallel.
 */
#include "geometry/parallel.h"

#include "geometry/nurbs3d.h"

namespace {
struct Parallel {
  const OdGeCurve3d& curve;
  double distance;
  // Must have unit length, as it scales both the offset and the curvature.
  OdGeVector3d up;

  // Point on the offset curve. Its derivative is that of the source curve times `forward`, which is negative beyond the
  // centre of curvature.
  OdGePoint3d at(double t, OdGeVector3d* derivative = nullptr, double* forward = nullptr) const {
    OdGeVector3d d[2];
    OdGePoint3d p = curve.evaluate(t, 2, d);
    // Signed curvature, positive where the curve bends towards up × tangent. With radius 2 bending
    // that way and distance 3, the factor is 1 - 3 / 2 = -0.5, so the offset runs backwards.
    double speed = d[0].length(), bend = d[0].crossProduct(d[1]).dotProduct(up) / (speed * speed * speed);
    double factor = 1 - distance * bend;
    if (derivative) *derivative = d[0] * factor;
    if (forward) *forward = factor;
    return p + up.crossProduct(d[0]) * (distance / speed);
  }
  double forward(double t) const {
    double value;
    at(t, nullptr, &value);
    return value;
  }
  // Bisection. Needs different signs of forward() at lo and hi; each halving keeps the change of
  // sign between them.
  double turningBack(double lo, double hi) const {
    bool ahead = forward(lo) > 0;
    for (int i = 0; i < 60; ++i) {
      double middle = (lo + hi) / 2;
      ((forward(middle) > 0) == ahead ? lo : hi) = middle;
    }
    return (lo + hi) / 2;
  }

  // Interpolates the offset; adds points where the spline isn't within the tolerance.
  OdGeCurve3dPtr fit(double from, double to, double tolerance) const {
    OdGeDoubleArray params;
    for (int i = 0; i <= 8; ++i) params.append(from + (to - from) * i / 8);
    OdGeNurbsData fitted;
    for (int round = 0; round < 10; ++round) {
      OdGePoint3dArray points;
      OdGeVector3d start, end;
      for (double t : params) points.append(at(t));
      at(from, &start);
      at(to, &end);
      // Points and end derivatives belong to the curve's own parameter, so spline and offset can
      // be compared at equal t.
      fitted = OdGeNurbsData::interpolate(points, params, start, end);
      OdGeDoubleArray more;
      for (size_t i = 0; i + 1 < params.size(); ++i) {
        double middle = (params[i] + params[i + 1]) / 2;
        more.append(params[i]);
        if (fitted.evaluate(middle, 0, nullptr).distanceTo(at(middle)) > tolerance) more.append(middle);
      }
      more.append(to);
      // No interval was split, so the spline fits at each midpoint. Ten rounds limit the work to 8
      // · 2⁹ + 1 = 4097 points.
      if (more.size() == params.size()) break;
      params = std::move(more);
    }
    return fitted.isValid() ? std::make_unique<OdGeNurbCurve3d>(std::move(fitted)) : nullptr;
  }
};
}

bool parallelParts(const OdGeCurve3d& curve, double distance, const OdGeVector3d& normal,
                   OdArray<OdGeCurve3dPtr>& parts) {
  OdGeInterval range = curve.getInterval();
  OdGePoint3dArray spanning;
  curve.addSpanningPoints(spanning);
  if (!range.isBounded() || normal.isZeroLength() || spanning.empty()) return false;
  OdGePlane plane(spanning[0], normal);
  OdGeExtents3d box = curve.extents();
  double size = box.maxPoint.distanceTo(box.minPoint) + std::abs(distance);
  for (const auto& p : spanning) {
    if (plane.distanceTo(p) > std::max(1e-8, 1e-10 * size)) return false;
  }

  Parallel parallel{curve, distance, plane.normal()};
  OdGeDoubleArray ends{range.lowerBound()};
  constexpr int steps = 256;
  double before = range.lowerBound();
  for (int i = 1; i <= steps; ++i) {
    // The last step takes the bound itself, free of rounding.
    double t = i == steps ? range.upperBound() : range.lowerBound() + range.length() * i / steps;
    if ((parallel.forward(before) > 0) != (parallel.forward(t) > 0)) ends.append(parallel.turningBack(before, t));
    before = t;
  }
  ends.append(range.upperBound());
  for (size_t i = 0; i + 1 < ends.size(); ++i) {
    double lo = ends[i], hi = ends[i + 1];
    // The middle decides for the whole stretch. If all stretches run backwards, nothing is
    // appended and the result is still true.
    if (hi - lo <= 1e-9 * range.length() || parallel.forward((lo + hi) / 2) <= 0) continue;
    if (auto part = parallel.fit(lo, hi, 1e-6 * size)) parts.append(std::move(part));
  }
  return true;
}
