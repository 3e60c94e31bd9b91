#include "geometry/smooth_points.h"

namespace {

// Cubic smoothing spline: minimises the squared distances to the points plus `softness` times the integral of the
// squared second derivative. The second derivatives at the inner points solve a pentadiagonal system.
class SmoothingSpline {
 public:
  SmoothingSpline(const OdGePoint3dArray& points, const OdGeDoubleArray& chords) : points_(points), chords_(chords) {}

  OdGePoint3dArray pointsFor(double softness) const {
    const size_t inner = points_.size() - 2;
    OdGeDoubleArray diagonal(inner), next(inner, 0), second(inner, 0);
    OdGeVector3dArray bend(inner);
    for (size_t i = 0; i < inner; ++i) {
      diagonal[i] = (chords_[i] + chords_[i + 1]) / 3 + softness * coupling(i, i);
      if (i + 1 < inner) next[i] = chords_[i + 1] / 6 + softness * coupling(i, i + 1);
      if (i + 2 < inner) second[i] = softness * coupling(i, i + 2);
      bend[i] = (points_[i + 2] - points_[i + 1]) / chords_[i + 1] - (points_[i + 1] - points_[i]) / chords_[i];
    }
    solve(diagonal, next, second, bend);
    OdGePoint3dArray smooth = points_;
    for (size_t i = 0; i < inner; ++i) {
      for (size_t at = std::max<size_t>(i, 1); at <= std::min(i + 2, inner); ++at) {
        smooth[at] -= bend[i] * (softness * difference(i, at));
      }
    }
    return smooth;
  }

 private:
  // Coefficient of a point in the change of slope at inner point `row`, which is points_[row + 1].
  double difference(size_t row, size_t point) const {
    if (point == row) return 1 / chords_[row];
    if (point == row + 2) return 1 / chords_[row + 1];
    return -1 / chords_[row] - 1 / chords_[row + 1];
  }
  // The end points are fixed, so they are left out.
  double coupling(size_t row, size_t other) const {
    double sum = 0;
    for (size_t at = std::max<size_t>(other, 1); at <= std::min(row + 2, points_.size() - 2); ++at) {
      sum += difference(row, at) * difference(other, at);
    }
    return sum;
  }
  // Gaussian elimination without pivoting: the matrix is positive definite.
  static void solve(OdGeDoubleArray& diagonal, OdGeDoubleArray& next, OdGeDoubleArray& second, OdGeVector3dArray& x) {
    const size_t n = x.size();
    for (size_t i = 0; i < n; ++i) {
      const double one = next[i] / diagonal[i], two = second[i] / diagonal[i];
      if (i + 1 < n) {
        diagonal[i + 1] -= one * next[i];
        next[i + 1] -= one * second[i];
        x[i + 1] -= x[i] * one;
      }
      if (i + 2 < n) {
        diagonal[i + 2] -= two * second[i];
        x[i + 2] -= x[i] * two;
      }
    }
    for (size_t i = n; i-- > 0;) {
      if (i + 1 < n) x[i] -= x[i + 1] * next[i];
      if (i + 2 < n) x[i] -= x[i + 2] * second[i];
      x[i] /= diagonal[i];
    }
  }

  const OdGePoint3dArray& points_;
  const OdGeDoubleArray& chords_;
};

}  // namespace

OdGePoint3dArray smoothPoints(const OdGePoint3dArray& points, const OdGeDoubleArray& chords, double tolerance) {
  if (points.size() < 3 || !(tolerance > 0)) return points;
  const SmoothingSpline spline(points, chords);
  double mean = 0;
  for (double chord : chords) mean += chord / chords.size();
  OdGePoint3dArray best = points;
  const auto fits = [&](double power) {
    OdGePoint3dArray smooth = spline.pointsFor(mean * mean * mean * std::pow(10, power));
    for (size_t i = 0; i < points.size(); ++i) {
      if (!(smooth[i].distanceTo(points[i]) <= tolerance)) return false;
    }
    best = std::move(smooth);
    return true;
  };
  // Bisect for the largest softness that keeps all points within the tolerance.
  double stiff = -12, soft = 6;
  if (fits(soft)) return best;
  for (int i = 0; i < 40; ++i) {
    const double middle = (stiff + soft) / 2;
    (fits(middle) ? stiff : soft) = middle;
  }
  return best;
}
