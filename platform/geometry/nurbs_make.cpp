// Creates NURBS curves from lines, ellipses and interpolated points.
#include "geometry/measure.h"
#include "geometry/nurbs.h"
#include "geometry/smooth_points.h"

OdGeNurbsData OdGeNurbsData::fromLine(const OdGePoint3d& start, const OdGePoint3d& end) {
  OdGeNurbsData line;
  line.degree = 1;
  line.points = {start, end};
  line.knots = OdGeKnotVector({0, 0, 1, 1});
  return line;
}

OdGeNurbsData OdGeNurbsData::fromEllipse(const OdGePoint3d& center, const OdGeVector3d& major,
                                         const OdGeVector3d& minor, double startAng, double endAng) {
  OdGeNurbsData arc;
  arc.degree = 2;
  int pieces = std::clamp(int(std::ceil((endAng - startAng) / OdaPI2 - 1e-9)), 1, 4);
  double step = (endAng - startAng) / pieces, inner = std::cos(step / 2);
  auto at = [&](double angle, double scale) {
    return center + (major * std::cos(angle) + minor * std::sin(angle)) * scale;
  };
  arc.points.append(at(startAng, 1));
  arc.weights.append(1);
  arc.knots.assign(3, startAng);
  for (int i = 0; i < pieces; ++i) {
    double end = i == pieces - 1 ? endAng : startAng + step * (i + 1);
    arc.points.append(at(startAng + step * (i + 0.5), 1 / inner));
    arc.weights.append(inner);
    arc.points.append(at(end, 1));
    arc.weights.append(1);
    arc.knots.append(end);
    arc.knots.append(end);
  }
  arc.knots.append(endAng);
  return arc;
}

// Removes repeated points and returns the chord lengths.
static OdGePoint3dArray spaced(const OdGePoint3dArray& points, OdGeDoubleArray& chords) {
  OdGePoint3dArray out;
  for (const auto& p : points) {
    if (!out.empty() && out.last().isEqualTo(p)) continue;
    if (!out.empty()) chords.append(p.distanceTo(out.last()));
    out.append(p);
  }
  return out;
}

// Solves the diagonally dominant system a[i]·x[i-1] + b[i]·x[i] + c[i]·x[i+1] = d[i]; the result replaces d.
template <class Vector>
static void solveTridiagonal(const OdGeDoubleArray& a, OdGeDoubleArray b, const OdGeDoubleArray& c,
                             OdArray<Vector>& d) {
  size_t n = d.size();
  for (size_t i = 1; i < n; ++i) {
    double factor = a[i] / b[i - 1];
    b[i] -= factor * c[i - 1];
    d[i] = d[i] - d[i - 1] * factor;
  }
  d[n - 1] = d[n - 1] / b[n - 1];
  for (size_t i = n - 1; i-- > 0;) d[i] = (d[i] - d[i + 1] * c[i]) / b[i];
}

OdGeNurbsData OdGeNurbsData::throughPoints(const OdGePoint3dArray& fitPoints, const OdGeVector3d& startTan,
                                           const OdGeVector3d& endTan, double tolerance) {
  OdGeDoubleArray chords, params{0.0};
  OdGePoint3dArray points = spaced(fitPoints, chords);
  for (double chord : chords) params.append(params.last() + chord);
  if (tolerance > OdGeContext::gTol.equalPoint()) points = smoothPoints(points, chords, tolerance);
  const OdGeVector3d start = startTan.normal(), end = endTan.normal();
  // Where a closed curve continues smoothly, its speed must fit the other points: otherwise it bulges there.
  const bool isSmoothlyClosed = points.size() > 3 && points.first().isEqualTo(points.last()) && start == end;
  const double speed = isSmoothlyClosed ? kvxgeGetCloseSplineFirstDer(points).length() : 1;
  return interpolate(points, params, start * speed, end * speed);
}

OdGeNurbsData OdGeNurbsData::interpolate(const OdGePoint3dArray& q, const OdGeDoubleArray& params,
                                         const OdGeVector3d& startDeriv, const OdGeVector3d& endDeriv) {
  size_t n = q.size();
  if (n < 2 || params.size() != n) return {};
  OdGeDoubleArray h;
  for (size_t i = 1; i < n; ++i) h.append(params[i] - params[i - 1]);

  // Find first derivatives for which the second derivatives are continuous.
  OdGeDoubleArray a(n, 0), b(n, 1), c(n, 0);
  OdGeVector3dArray slope(n);
  if (startDeriv.isZeroLength()) {
    b[0] = 2;
    c[0] = 1;
    slope[0] = (q[1] - q[0]) * (3 / h[0]);
  } else
    slope[0] = startDeriv;
  if (endDeriv.isZeroLength()) {
    a[n - 1] = 1;
    b[n - 1] = 2;
    slope[n - 1] = (q[n - 1] - q[n - 2]) * (3 / h[n - 2]);
  } else
    slope[n - 1] = endDeriv;
  for (size_t i = 1; i + 1 < n; ++i) {
    a[i] = h[i];
    b[i] = 2 * (h[i - 1] + h[i]);
    c[i] = h[i - 1];
    slope[i] = (q[i] - q[i - 1]) * (3 * h[i] / h[i - 1]) + (q[i + 1] - q[i]) * (3 * h[i - 1] / h[i]);
  }
  solveTridiagonal(a, b, c, slope);

  OdGeNurbsData curve;
  curve.points = {q[0], q[0] + slope[0] * (h[0] / 3)};
  curve.knots.assign(4, params[0]);
  for (size_t i = 1; i + 1 < n; ++i) {
    curve.knots.append(params[i]);
    // By continuity this control point is on the line through the two inner control points of the next span.
    OdGePoint3d first = q[i] + slope[i] * (h[i] / 3), second = q[i + 1] - slope[i + 1] * (h[i] / 3);
    curve.points.append(first - (second - first) * (h[i - 1] / h[i]));
  }
  curve.knots.insert(curve.knots.end(), 4, params[n - 1]);
  curve.points.append(q[n - 1] - slope[n - 1] * (h[n - 2] / 3));
  curve.points.append(q[n - 1]);
  return curve;
}

OdGeVector3d kvxgeGetCloseSplineFirstDer(const OdGePoint3dArray& fitPoints) {
  OdGeDoubleArray h;
  OdGePoint3dArray q = spaced(fitPoints, h);
  if (q.size() > 2 && q.first().isEqualTo(q.last()))
    q.pop_back();
  else if (q.size() > 1)
    h.append(q.first().distanceTo(q.last()));
  size_t n = q.size();
  if (n < 3) return {};  // two points: no direction is better than another

  // The same equations, but cyclic: solve for the corner entries separately (Sherman-Morrison).
  OdGeDoubleArray a(n), b(n), c(n), corner(n, 0);
  OdGeVector3dArray slope(n);
  for (size_t i = 0; i < n; ++i) {
    size_t before = (i + n - 1) % n, after = (i + 1) % n;
    a[i] = h[i];
    b[i] = 2 * (h[before] + h[i]);
    c[i] = h[before];
    slope[i] = (q[i] - q[before]) * (3 * h[i] / h[before]) + (q[after] - q[i]) * (3 * h[before] / h[i]);
  }
  double pivot = -b[0], top = a[0], bottom = c[n - 1];
  b[0] -= pivot;
  b[n - 1] -= top * bottom / pivot;
  corner[0] = pivot;
  corner[n - 1] = bottom;
  solveTridiagonal(a, b, c, slope);
  solveTridiagonal(a, b, c, corner);
  OdGeVector3d along = slope[0] + slope[n - 1] * (top / pivot);
  return slope[0] - along * (corner[0] / (1 + corner[0] + corner[n - 1] * top / pivot));
}
