/*
 * Does the angle arithmetic for arcs and finds the nearest point on the ellipse (a·cos t, b·sin
 * t). The angle helpers move angles into the turn that begins at an arc's start. closestParamOnArc
 * uses this to test whether the nearest point of the full ellipse lies on the arc, and otherwise
 * compares the second local minimum and the arc's ends.
 */
#include "geometry/conic.h"

double conic::withinTurn(double angle, double start, double slack) {
  double past = std::fmod(angle - start, Oda2PI);
  if (past < 0) past += Oda2PI;
  // Adding a turn to a tiny negative remainder can round to a whole turn, which goes back to start
  // even with zero slack.
  return past >= Oda2PI - slack ? start : start + past;
}

double conic::endAfter(double start, double end) {
  double extent = end - start;
  if (!std::isfinite(extent)) return start + Oda2PI;
  // Equal angles become a full turn, and an extent of -π/2 becomes 3π/2.
  if (extent <= 0) extent += Oda2PI * (std::floor(-extent / Oda2PI) + 1);
  // An extent of 5π becomes π, while 4π shrinks to one full turn rather than to zero.
  if (extent > Oda2PI + 1e-10) extent -= Oda2PI * (std::ceil(extent / Oda2PI - 1e-10) - 1);
  return extent == end - start ? end : start + extent;
}

double conic::clampToArc(double angle, double start, double end) {
  double past = withinTurn(angle, start, 0) - start, extent = end - start;
  if (past <= extent) return start + past;
  // Off the arc, the end with the smaller angular gap wins, and a tie goes to end.
  return past - extent <= Oda2PI - past ? end : start;
}

// Within the point's quadrant, the derivative of the distance changes its sign exactly once.
double conic::closestParam(double a, double b, double x, double y) {
  double px = std::abs(x), py = std::abs(y), t;
  // On the longer axis the search below would start at t = 0, where the slope is already zero, and
  // stop there even if another point is nearer. With a = 5, b = 3 and x = 1 the cosine is 5/16;
  // with x = 4 it exceeds 1 and the vertex is nearest.
  if (py == 0 && a > b) {
    double cosine = a * px / ((a - b) * (a + b));
    t = cosine < 1 ? std::acos(cosine) : 0;
  } else if (px == 0 && b > a) {
    double sine = b * py / ((b - a) * (b + a));
    t = sine < 1 ? std::asin(sine) : OdaPI2;
  } else {
    double lo = 0, hi = OdaPI2, difference = (b - a) * (b + a);
    t = std::atan2(a * py, b * px);
    for (int i = 0; i < 100 && hi - lo > 1e-17; ++i) {
      double c = std::cos(t), s = std::sin(t);
      // Derivative of half the squared distance; its sign tells which side of the bracket to move.
      double slope = difference * s * c + a * px * s - b * py * c;
      if (slope == 0) break;
      (slope > 0 ? hi : lo) = t;
      double bend = difference * (c - s) * (c + s) + a * px * c + b * py * s;
      double next = t - slope / bend;
      // Bisects when the Newton step leaves the bracket or is not a number.
      if (!(next > lo && next < hi)) next = (lo + hi) / 2;
      if (std::abs(next - t) <= 1e-16 * std::max(1.0, t)) break;
      t = next;
    }
  }
  if (x < 0) t = OdaPI - t;
  return y < 0 ? -t : t;
}

// A point near the centre has a second local minimum on the other side of the longer axis. With b² - a² = a·px / cos +
// b·py / sin (absolute values), whose right side first falls and then rises between the axes, that minimum is beyond
// the lowest value.
static bool secondClosestParam(double a, double b, double x, double y, double& t) {
  if (b > a) {
    if (!secondClosestParam(b, a, y, x, t)) return false;
    t = OdaPI2 - t;
    return true;
  }
  double size = (a - b) * (a + b), along = a * std::abs(x), across = b * std::abs(y);
  auto excess = [&](double angle) {
    double c = std::cos(angle), s = std::sin(angle);
    return size * s * c - along * s - across * c;
  };
  // The right side is lowest where tan³ equals across / along; if the excess is negative even
  // there, no second minimum exists.
  double lo = std::atan2(std::cbrt(across), std::cbrt(along)), hi = OdaPI2;
  if (size <= 0 || excess(lo) < 0) return false;
  for (int i = 0; i < 60 && hi - lo > 1e-16; ++i) {
    double middle = (lo + hi) / 2;
    (excess(middle) > 0 ? lo : hi) = middle;
  }
  t = -(lo + hi) / 2;
  if (x < 0) t = OdaPI - t;
  if (y < 0) t = -t;
  return true;
}

// Expects end to follow start, as endAfter delivers it; the result lies between the two.
double conic::closestParamOnArc(double a, double b, double x, double y, double start, double end) {
  double best = start, nearest = std::numeric_limits<double>::infinity();
  auto offer = [&](double t) {
    double distance = std::hypot(a * std::cos(t) - x, b * std::sin(t) - y);
    if (distance < nearest) {
      nearest = distance;
      best = t;
    }
  };
  double t = withinTurn(closestParam(a, b, x, y), start, 0);
  if (t <= end) return t;
  if (secondClosestParam(a, b, x, y, t) && (t = withinTurn(t, start, 0)) <= end) offer(t);
  offer(start);
  offer(end);
  return best;
}
