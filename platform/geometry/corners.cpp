#include "geometry/corners.h"

#include "geometry/arc3d.h"

OdGeCurve3dPtr asLineOrArc(const OdGeCurve3d& curve) {
  const OdGeInterval range = curve.getInterval();
  const auto at = [&](double part) { return curve.evalPoint(range.lowerBound() + range.length() * part); };
  const OdGePoint3d from = at(0), middle = at(0.5), to = at(1);
  const double near = 1e-8 * curve.length();
  const auto runsAlong = [&](const OdGeCurve3d& simple) {
    return std::abs(simple.length() - curve.length()) <= 10 * near &&
           std::ranges::all_of(std::array{0.15, 0.3, 0.7, 0.85},
                               [&](double part) { return simple.distanceTo(at(part)) <= near; });
  };
  if (from.distanceTo(to) <= near) return nullptr;
  if (const OdGeLineSeg3d line(from, to); runsAlong(line)) return line.copy();
  if ((middle - from).crossProduct(to - from).length() <= near * curve.length()) return nullptr;
  if (const OdGeCircArc3d arc(from, middle, to); runsAlong(arc)) return arc.copy();
  return nullptr;
}

OdArray<OdGeCurve3dPtr> splitAtCorners(const OdGeNurbCurve3d& spline) {
  OdArray<OdGeCurve3dPtr> pieces;
  if (spline.isPeriodic()) return pieces;
  const OdGeInterval range = spline.getInterval();
  std::vector<double> corners{range.lowerBound()};
  for (const double knot : spline.knots().distinct()) {
    const bool isInside = knot > range.lowerBound() && knot < range.upperBound();
    const int times = spline.knots().multiplicityAt(knot);
    if (!isInside || times < spline.degree()) continue;
    const double step = 1e-9 * range.length();
    const OdGeVector3d to = spline.firstDeriv(knot - step), on = spline.firstDeriv(knot + step);
    // The curve may even have a gap here.
    if (times > spline.degree() || to.angleTo(on) > 1e-4) corners.push_back(knot);
  }
  if (corners.size() == 1) return pieces;
  corners.push_back(range.upperBound());
  for (size_t i = 1; i < corners.size(); ++i) {
    OdGeCurve3dPtr piece = spline.trimmed(corners[i - 1], corners[i]), simple = asLineOrArc(*piece);
    pieces.append(simple ? std::move(simple) : std::move(piece));
  }
  return pieces;
}
