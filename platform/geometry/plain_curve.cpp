/*
 * Samples the curve at 33 parameters and looks for a segment first, then a circle, then an
 * ellipse. Samples that span a plane become 2D coordinates around their mean, divided by their
 * size, so that the fits work with moderate numbers. circleThrough() and ellipseThrough() only
 * propose a shape, by least squares in factorsOf(). The lambda `along` then checks the proposal
 * against the samples in space and finds start, end and direction, so a poor fit does no harm
 * beyond a null result.
 */
#include "geometry/plain_curve.h"

#include <array>
#include <optional>

#include "geometry/conic.h"
#include "geometry/ellipse3d.h"
#include "geometry/plane_fit.h"

namespace {

// Samples per curve with both ends included, hence 32 steps. Each sample gives one equation of a
// fit.
constexpr size_t count = 33;
using Points = std::array<OdGeVector2d, count>;

// Least-squares solution: factors for which the sum of the columns is nearest to the wanted vector.
template <size_t N>
std::optional<std::array<double, N>> factorsOf(std::array<std::array<double, count>, N> columns,
                                               std::array<double, count> wanted) {
  const auto product = [](const auto& a, const auto& b) {
    double sum = 0;
    for (size_t i = 0; i < count; ++i) sum += a[i] * b[i];
    return sum;
  };
  const auto subtract = [](auto& a, const auto& b, double times) {
    for (size_t i = 0; i < count; ++i) a[i] -= b[i] * times;
  };
  std::array<std::array<double, N>, N> upper{};
  std::array<double, N> factors{};
  // Gram-Schmidt: each column loses its parts along the earlier ones and is scaled to length 1.
  // The columns are passed by value because this overwrites them.
  for (size_t k = 0; k < N; ++k) {
    const double before = std::sqrt(product(columns[k], columns[k]));
    for (size_t j = 0; j < k; ++j) {
      upper[j][k] = product(columns[j], columns[k]);
      subtract(columns[k], columns[j], upper[j][k]);
    }
    upper[k][k] = std::sqrt(product(columns[k], columns[k]));
    // Almost nothing is left of the column, so it depends on the earlier ones and the factors
    // aren't unique. The negated comparison also catches NaN.
    if (!(upper[k][k] > 1e-9 * before)) return {};
    for (double& value : columns[k]) value /= upper[k][k];
    factors[k] = product(columns[k], wanted);
    subtract(wanted, columns[k], factors[k]);
  }
  // Back substitution starts with the last factor, because each row of `upper` refers only to
  // later ones.
  for (size_t k = N; k-- > 0;) {
    for (size_t j = k + 1; j < N; ++j) factors[k] -= upper[k][j] * factors[j];
    factors[k] /= upper[k][k];
  }
  return factors;
}

// In the flat, scaled coordinates. u and v may be oblique to each other until principalAxes() has
// been applied.
struct Ellipse {
  OdGeVector2d center, u, v;  // centre + u · cos t + v · sin t
};

// Solves x² + y² = 2cx · x + 2cy · y + (r² − cx² − cy²), which is linear in its factors. Centre
// (1, 0) and radius 2 give the factors 2, 0 and 3, hence 2 / 2 = 1 and √(3 + 1) = 2.
std::optional<Ellipse> circleThrough(const Points& points) {
  std::array<std::array<double, count>, 3> columns;
  std::array<double, count> squares;
  for (size_t i = 0; i < count; ++i) {
    columns[0][i] = points[i].x;
    columns[1][i] = points[i].y;
    columns[2][i] = 1;
    squares[i] = points[i].lengthSqrd();
  }
  const auto found = factorsOf(columns, squares);
  if (!found) return {};
  const OdGeVector2d center((*found)[0] / 2, (*found)[1] / 2);
  const double radius = std::sqrt((*found)[2] + center.lengthSqrd());
  return Ellipse{center, {radius, 0}, {0, radius}};
}

// Normalises the spread of the points first: then flat arcs are fitted as precisely as round ones.
std::optional<Ellipse> ellipseThrough(const Points& points) {
  double xx = 0, xy = 0, yy = 0;
  for (const OdGeVector2d& p : points) {
    xx += p.x * p.x;
    xy += p.x * p.y;
    yy += p.y * p.y;
  }
  // Dividing by a, then removing b and dividing by c, gives both coordinates a mean square of 1
  // and no correlation. If rounding makes the last root's argument negative, c is NaN and the next
  // test rejects it.
  const double a = std::sqrt(xx / count), b = xy / count / a, c = std::sqrt(yy / count - b * b);
  if (!(c > 1e-6 * a)) return {};
  std::array<std::array<double, count>, 5> columns;
  std::array<double, count> ones;
  // With 1 on the right side, the conic can't pass through the origin. That is no loss here: the
  // origin is the mean of the samples, which lies inside an ellipse through them.
  ones.fill(1);
  for (size_t i = 0; i < count; ++i) {
    const double x = points[i].x / a, y = (points[i].y - b * x) / c;
    columns[0][i] = x * x;
    columns[1][i] = x * y;
    columns[2][i] = y * y;
    columns[3][i] = x;
    columns[4][i] = y;
  }
  const auto found = factorsOf(columns, ones);
  if (!found) return {};
  const auto [A, B, C, D, E] = *found;
  const double whole = 4 * A * C - B * B;
  // 4AC − B² is zero for a parabola and negative for a hyperbola.
  if (!(whole > 1e-9)) return {};
  // The centre is where both partial derivatives of the quadratic form vanish.
  const double x = (B * E - 2 * C * D) / whole, y = (B * D - 2 * A * E) / whole;
  const double level = 1 - (D * x + E * y) / 2;
  if (!(A * level > 0)) return {};
  // Complete the square: A · (x + B y / 2A)² + (C − B² / 4A) · y² = level.
  const double along = std::sqrt(level / A), across = std::sqrt(level / (whole / (4 * A)));
  const auto spread = [&](double p, double q) { return OdGeVector2d(a * p, b * p + c * q); };
  return Ellipse{spread(x, y), spread(along, 0), spread(-B / (2 * A) * across, across)};
}

}  // namespace

OdGeCurve3dPtr asPlainCurve(const OdGeCurve3d& curve) {
  const OdGeInterval range = curve.getInterval();
  OdGePoint3dArray points;
  for (size_t i = 0; i < count; ++i)
    points.append(curve.evalPoint(range.lowerBound() + range.length() * double(i) / double(count - 1)));
  double size = 0, far = 0;
  OdGeVector3d sum;
  for (const OdGePoint3d& point : points) {
    size = std::max(size, point.distanceTo(points[0]));
    far = std::max(far, point.asVector().length());
    sum += point - points[0];
  }
  // Allowed deviation: a millionth of the size plus the rounding error of distant coordinates. A
  // curve of size 10 near the origin gets about 1e-5.
  const double near = 1e-6 * size + 1e-14 * far;
  // Also ends here if all samples coincide, before anything is divided by size.
  if (!(size > 1e-12 * far)) return nullptr;
  OdGePlane plane;
  const Span span = spanOf(points, plane, OdGeTol(near));
  if (span == Span::line) {
    // A step against the direction from the first to the last sample rules out a segment.
    for (size_t i = 1; i < count; ++i)
      if ((points[i] - points[i - 1]).dotProduct(points[count - 1] - points[0]) < 0) return nullptr;
    return std::make_unique<OdGeLineSeg3d>(points[0], points[count - 1]);
  }
  if (span != Span::plane) return nullptr;
  const OdGePoint3d middle = points[0] + sum / double(count);
  const OdGeVector3d x = plane.normal().perpVector().normalize(), y = plane.normal().crossProduct(x).normalize();
  Points flat;
  for (size_t i = 0; i < count; ++i)
    flat[i] = {(points[i] - middle).dotProduct(x) / size, (points[i] - middle).dotProduct(y) / size};

  const auto along = [&](const std::optional<Ellipse>& ellipse, double leastTurn, double near) -> OdGeCurve3dPtr {
    if (!ellipse) return nullptr;
    const auto inSpace = [&](const OdGeVector2d& v) { return (x * v.x + y * v.y) * size; };
    const OdGePoint3d center = middle + inSpace(ellipse->center);
    OdGeVector3d u = inSpace(ellipse->u), v = inSpace(ellipse->v);
    // The angles below come from separate dot products with u and v, which is right only for
    // perpendicular axes.
    conic::principalAxes(u, v);
    if (u.x + 1e-3 * u.y + 1e-6 * u.z < 0) {  // equal axes for all arcs of one ellipse
      u = -u;
      v = -v;
    }
    const double major = u.length(), minor = v.length();
    // An ellipse this flat can hardly be told from a line within the tolerance.
    if (!(minor > 10 * near)) return nullptr;
    double start = 0, before = 0, turned = 0;
    for (size_t i = 0; i < count; ++i) {
      const OdGeVector3d to = points[i] - center;
      const double at = std::atan2(to.dotProduct(v) / (minor * minor), to.dotProduct(u) / (major * major));
      // Measures to the ellipse's point at the same angle. The nearest point can't be further
      // away, so the test errs on the strict side.
      if (!((to - u * std::cos(at) - v * std::sin(at)).length() <= near)) return nullptr;
      // Brings the step into ±π, so that the jump of atan2 doesn't count: from 3.1 to −3.1 is
      // −6.2, which becomes about 0.083.
      const double step = i ? std::remainder(at - before, Oda2PI) : 0;
      if (step * turned < 0) return nullptr;  // the curve runs backwards
      if (i)
        turned += step;
      else
        start = at;
      before = at;
    }
    if (std::abs(turned) < leastTurn || std::abs(turned) > Oda2PI + 1e-6) return nullptr;
    // The result must run with increasing angles. Negating v turns angle t into −t for the same
    // point, and also flips u × v, the normal of a circle.
    if (turned < 0) {
      v = -v;
      start = -start;
      turned = -turned;
    }
    // Ends that meet make an exact full turn, so no tiny gap or overlap remains.
    if (points[0].distanceTo(points[count - 1]) <= near) turned = Oda2PI;
    if (major - minor <= 1e-6 * major)
      return std::make_unique<OdGeCircArc3d>(center, u.crossProduct(v).normal(), u.normal(), (major + minor) / 2, start,
                                             start + turned);
    return std::make_unique<OdGeEllipArc3d>(center, u, v, major, minor, start, start + turned);
  };
  // Any short curve resembles an arc, and slightly longer ones resemble an ellipse: so require a minimum turn, and a
  // closer match for short ellipses.
  if (OdGeCurve3dPtr arc = along(circleThrough(flat), 0.1, near)) return arc;
  const std::optional<Ellipse> ellipse = ellipseThrough(flat);
  if (OdGeCurve3dPtr arc = along(ellipse, 0.7, near)) return arc;
  return along(ellipse, 0.1, 1e-4 * near);
}
