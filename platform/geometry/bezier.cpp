/*
 * Bounds a rational Bézier span by its control points and splits it in two, so that searches can
 * discard or refine parts.
 */
#include "geometry/bezier.h"

OdGeExtents3d Bezier::box() const {
  OdGeExtents3d box;
  for (int i = 0; i <= degree; ++i) box.addPoint(point(i));
  return box;
}

void Bezier::halve(Bezier& first, Bezier& second) const {
  double row[OdGeNurbsData::kMaxDegree + 1][4], middle = (lo + hi) / 2;
  std::copy(&at[0][0], &at[degree][0] + 4, &row[0][0]);
  first.degree = second.degree = degree;
  first.lo = lo;
  first.hi = second.lo = middle;
  second.hi = hi;
  // De Casteljau's scheme at the midpoint: each step averages neighbours in row, whose first and
  // last remaining points belong to the two halves.
  for (int step = 0; step <= degree; ++step) {
    std::copy(row[0], row[0] + 4, first.at[step]);
    std::copy(row[degree - step], row[degree - step] + 4, second.at[degree - step]);
    for (int i = 0; i < degree - step; ++i) {
      for (int k = 0; k < 4; ++k) row[i][k] = (row[i][k] + row[i + 1][k]) / 2;
    }
  }
}

double Bezier::turning() const {
  OdGeVector3d chord = end() - start();
  double length = chord.length(), least = 1;
  if (length == 0) return -1;
  for (int i = 0; i < degree; ++i) {
    OdGeVector3d leg = point(i + 1) - point(i);
    // A leg between coinciding control points has no direction, so it is skipped.
    if (double size = leg.length(); size > 0) least = std::min(least, leg.dotProduct(chord) / (size * length));
  }
  return least;
}
