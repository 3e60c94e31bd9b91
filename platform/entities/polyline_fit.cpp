#include "entities/polyline_fit.h"

#include "core/variables.h"
#include "geometry/tolerances.h"

OdGeNurbsData splineOfFrame(const OdGePoint3dArray& frame, int degree, bool closed) {
  OdGeNurbsData spline;
  const int count = int(frame.size());
  if (count < 2) return spline;
  spline.points = frame;
  if (closed && count > 2) {
    spline.degree = std::min(degree, count - 1);
    for (int i = 0; i < spline.degree; ++i) spline.points.append(frame[i]);
    for (int i = 0; i <= int(spline.points.size()) + spline.degree; ++i) spline.knots.append(i - spline.degree);
    return spline;
  }
  spline.degree = std::min(degree, count - 1);
  const int spans = count - spline.degree;
  for (int i = 0; i <= count + spline.degree; ++i) spline.knots.append(std::clamp(i - spline.degree, 0, spans));
  return spline;
}

OdGePoint3dArray pointsOfSpline(const OdGePoint3dArray& frame, int degree, bool closed, int perSegment) {
  const OdGeNurbsData spline = splineOfFrame(frame, degree, closed);
  OdGePoint3dArray points;
  if (spline.points.isEmpty()) return points;
  constexpr int most = 1000000;  // limit for all segments together, to save memory; finer segments would not be visible
  if (!perSegment)
    perSegment = std::clamp(std::abs(shortVariable(L"SPLINESEGS")), 1, std::max(1, most / int(frame.size())));
  const int segments = perSegment * (int(frame.size()) - (closed ? 0 : 1));
  const OdGeInterval range = spline.interval();
  for (int i = 0; i < segments + !closed; ++i) {
    const double t = range.lowerBound() + (range.upperBound() - range.lowerBound()) * i / segments;
    points.append(spline.evaluate(t, 0, nullptr));
  }
  return points;
}

// Bulge of the arc that starts in the direction `angle` and ends at the far end of the chord; 0 if both directions
// agree.
static double bulgeOf(double angle, OdGeVector2d chord) {
  double turn = chord.angle() - angle;
  turn -= std::round(turn / Oda2PI) * Oda2PI;
  return std::abs(turn) <= directionTolerance.equalVector() ? 0 : std::tan(turn / 2);
}

ArcPair arcsBetween(OdGePoint2d from, double fromAngle, OdGePoint2d to, double toAngle) {
  const OdGeVector2d start(std::cos(fromAngle), std::sin(fromAngle)), end(std::cos(toAngle), std::sin(toAngle));
  const OdGeVector2d chord = to - from, sum = start + end;
  const double spread = 2 * (1 - start.dotProduct(end)), along = chord.dotProduct(sum);
  double arm;
  if (spread > 1e-12) {
    arm = (std::sqrt(along * along + spread * chord.lengthSqrd()) - along) / spread;
  } else {
    const double forward = 4 * chord.dotProduct(end);
    arm = std::abs(forward) > 1e-12 ? chord.lengthSqrd() / forward : 0;
  }
  ArcPair pair;
  pair.middle = lerp(from, to, 0.5) + (start - end) * (arm / 2);
  pair.firstBulge = bulgeOf(fromAngle, pair.middle - from);
  pair.secondBulge = -bulgeOf(toAngle + OdaPI, pair.middle - to);
  return pair;
}

OdGeDoubleArray fitTangents(const OdGePoint2dArray& points, bool closed) {
  const int count = int(points.size());
  OdGeDoubleArray angles(count, 0.0);
  if (count == 2) {
    angles[0] = angles[1] = (points[1] - points[0]).angle();
    if (closed) {  // two vertices of a closed polyline: a full circle
      angles[0] -= OdaPI2;
      angles[1] += OdaPI2;
    }
  }
  if (count < 3) return angles;
  const auto at = [&](int i) { return points[(i + count) % count]; };
  for (int i = closed ? 0 : 1; i < count - !closed; ++i) {
    // Tangent of the circle through the three points: its angle to the chord equals the triangle's angle at the
    // opposite vertex.
    const OdGeVector2d in = at(i) - at(i - 1), out = at(i + 1) - at(i), across = at(i + 1) - at(i - 1);
    const double turn = std::atan2(across.crossProduct(out), across.dotProduct(out));
    angles[i] = in.angle() + turn;
  }
  if (closed) return angles;
  // At an end the tangent mirrors that of the neighbour about their chord.
  angles[0] = 2 * (points[1] - points[0]).angle() - angles[1];
  angles[count - 1] = 2 * (points[count - 1] - points[count - 2]).angle() - angles[count - 2];
  return angles;
}
