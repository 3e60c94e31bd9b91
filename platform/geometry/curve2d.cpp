#include "geometry/curve2d.h"

#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/quadrature.h"
#include "geometry/sampling.h"

bool OdGeCurve2d::isKindOf(OdGeType family) const {
  return type() == family || (family == OdGeType::spline && type() == OdGeType::nurbCurve);
}
OdGeVector2d OdGeCurve2d::firstDeriv(double t) const {
  OdGeVector2d d;
  evaluate(t, 1, &d);
  return d;
}

bool OdGeCurve2d::hasStartPoint(OdGePoint2d& p) const {
  OdGeInterval range = getInterval();
  if (!range.isBoundedBelow()) return false;
  p = evalPoint(range.lowerBound());
  return true;
}
bool OdGeCurve2d::hasEndPoint(OdGePoint2d& p) const {
  OdGeInterval range = getInterval();
  if (!range.isBoundedAbove()) return false;
  p = evalPoint(range.upperBound());
  return true;
}
bool OdGeCurve2d::isClosed(const OdGeTol& tol) const {
  OdGePoint2d start, end;
  return hasStartPoint(start) && hasEndPoint(end) && start.isEqualTo(end, tol);
}
double OdGeCurve2d::length() const {
  OdGeInterval range = getInterval();
  return range.isBounded() ? length(range.lowerBound(), range.upperBound()) : -1;
}
double OdGeCurve2d::length(double t1, double t2) const {
  return std::abs(quadrature::arcLength([this](double t) { return firstDeriv(t).length(); }, t1, t2, 1e-10));
}

void OdGeCurve2d::getSamplePoints(int n, OdGePoint2dArray& points) const {
  points.clear();
  OdGeInterval range = getInterval();
  if (!range.isBounded() || n < 1) return;
  for (int i = 0; i < n; ++i) {
    points.append(evalPoint(i == n - 1 && n > 1 ? range.upperBound()
                                                : range.lowerBound() + range.length() * i / std::max(n - 1, 1)));
  }
}

static void refine(const OdGeCurve2d& curve, double t1, OdGePoint2d p1, double t2, OdGePoint2d p2, double eps,
                   int depth, OdGePoint2dArray& points) {
  OdGeLineSeg2d chord(p1, p2);
  double middle = (t1 + t2) / 2;
  auto strays = [&](double t) { return chord.distanceTo(curve.evalPoint(t)) > eps; };
  if (depth > 0 && (strays(middle) || strays((t1 + middle) / 2) || strays((middle + t2) / 2))) {
    OdGePoint2d p = curve.evalPoint(middle);
    refine(curve, t1, p1, middle, p, eps, depth - 1, points);
    refine(curve, middle, p, t2, p2, eps, depth - 1, points);
    return;
  }
  points.append(p2);
}
void OdGeCurve2d::getSamplePoints(double eps, OdGePoint2dArray& points) const {
  points.clear();
  OdGeInterval range = getInterval();
  if (!range.isBounded()) return;
  points.append(evalPoint(range.lowerBound()));
  if (type() == OdGeType::lineSeg) {
    points.append(evalPoint(range.upperBound()));
    return;
  }
  const auto* spline = dynamic_cast<const OdGeNurbCurve2d*>(this);
  const OdGeDoubleArray starts =
      startsOfSampling(range.lowerBound(), range.upperBound(), spline ? &spline->data() : nullptr);
  for (size_t i = 1; i < starts.size(); ++i)
    refine(*this, starts[i - 1], points.last(), starts[i], evalPoint(starts[i]), std::max(eps, 1e-12), 16, points);
}
