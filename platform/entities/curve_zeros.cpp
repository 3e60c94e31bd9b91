#include "entities/curve_zeros.h"

#include "geometry/nurbs3d.h"

// Finds the root between two parameters with values of opposite sign, to machine precision.
static double zeroBetween(const std::function<double(double)>& function, double low, double atLow, double high,
                          double atHigh) {
  for (int i = 0; i < 100 && high - low > 1e-16 * std::max(1.0, std::abs(low)); ++i) {
    // Secant step, replaced by bisection every third time.
    double t = i % 3 == 2 || atHigh == atLow ? (low + high) / 2 : low - atLow * (high - low) / (atHigh - atLow);
    if (!(t > low && t < high)) t = (low + high) / 2;
    if (t <= low || t >= high) break;
    const double value = function(t);
    if (value == 0) return t;
    const bool below = (value < 0) == (atLow < 0);
    (below ? low : high) = t;
    (below ? atLow : atHigh) = value;
  }
  return std::abs(atLow) < std::abs(atHigh) ? low : high;
}

// Sample parameters, dense enough to find every root; the curve is smooth between them.
static OdGeDoubleArray samples(const OdGeCurve3d& curve, const OdGeInterval& within) {
  OdGeDoubleArray breaks{within.lowerBound(), within.upperBound()}, all;
  int steps = 32;
  if (curve.type() == OdGeType::nurbCurve) {
    const auto& nurbs = static_cast<const OdGeNurbCurve3d&>(curve);
    breaks = nurbs.knots().distinct();
    std::erase_if(breaks, [&](double knot) { return !within.contains(knot); });
    steps = 4 * nurbs.degree();
  }
  for (size_t i = 1; i < breaks.size(); ++i) {
    for (int k = 0; k < steps; ++k) all.append(breaks[i - 1] + (breaks[i] - breaks[i - 1]) * k / steps);
  }
  if (!breaks.isEmpty()) all.append(breaks.last());
  return all;
}

OdGeDoubleArray zerosAlong(const OdGeCurve3d& curve, const OdGeInterval& within,
                           const std::function<double(double)>& function) {
  OdGeDoubleArray zeros;
  double last = 0, atLast = 0;
  for (double t : samples(curve, within)) {
    const double value = function(t);
    if (value == 0) {
      zeros.append(t);
    } else if (atLast != 0 && (value < 0) != (atLast < 0)) {
      zeros.append(zeroBetween(function, last, atLast, t, value));
    }
    last = t;
    atLast = value;
  }
  return zeros;
}

double paramNearestAlong(const OdGeCurve3d& curve, const OdGeInterval& within, const OdGePoint3d& point,
                         const OdGeVector3d& direction) {
  const OdGeVector3d sight = direction.normal();
  const auto across = [&](const OdGeVector3d& v) { return v - sight * v.dotProduct(sight); };
  // Half the derivative of the squared distance as seen in the view.
  OdGeDoubleArray candidates = zerosAlong(curve, within, [&](double t) {
    OdGeVector3d derivative;
    const OdGeVector3d gap = curve.evaluate(t, 1, &derivative) - point;
    return across(gap).dotProduct(across(derivative));
  });
  candidates.append({within.lowerBound(), within.upperBound()});
  std::sort(candidates.begin(), candidates.end());
  double best = NAN, least = INFINITY;
  for (double t : candidates) {
    const double distance = across(curve.evalPoint(t) - point).length();
    if (distance < least - 1e-12 * (1 + distance)) {
      best = t;
      least = distance;
    }
  }
  return best;
}
