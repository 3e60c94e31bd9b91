/*
 * Clips polygons against a convex outline by cutting them with one outline edge after another. The
 * constructor makes the outline counter-clockwise, drops repeated points and records whether it is
 * usable. clipPolyline depends on that order, because it keeps what lies to the left of each edge.
 */
#include "geometry/clip_boundary.h"

OdGeClipBoundary2d::OdGeClipBoundary2d(const OdGePoint2dArray& outline) {
  double area = 0;
  for (const auto& p : outline) {
    if (outline_.empty() || !p.isEqualTo(outline_.last())) outline_.append(p);
  }
  if (outline_.size() > 1 && outline_.first().isEqualTo(outline_.last())) outline_.pop_back();
  size_t n = outline_.size();
  if (n < 3) return;
  for (size_t i = 0; i < n; ++i) {
    // Sums twice the signed area, which is negative for a clockwise outline; a unit square gives
    // 2.
    area += (outline_[i] - outline_[0]).crossProduct(outline_[(i + 1) % n] - outline_[0]);
  }
  if (area < 0) outline_.reverse();
  convex_ = area != 0;
  for (size_t i = 0; i < n; ++i) {
    OdGeVector2d in = outline_[(i + 1) % n] - outline_[i], out = outline_[(i + 2) % n] - outline_[(i + 1) % n];
    // Scaling by both lengths turns this into a limit on the sine of the turn, so collinear points
    // pass at any drawing size.
    if (in.crossProduct(out) < -1e-10 * in.length() * out.length()) convex_ = false;
  }
}

OdResult OdGeClipBoundary2d::clipPolyline(const OdGePoint2dArray& polygon, OdGePoint2dArray& result) const {
  result.clear();
  if (!convex_ || polygon.size() < 3) return eInvalidInput;
  OdGePoint2dArray kept = polygon;
  if (kept.first().isEqualTo(kept.last())) kept.pop_back();
  for (size_t i = 0; i < outline_.size(); ++i) {
    OdGePoint2d base = outline_[i];
    OdGeVector2d edge = (outline_[(i + 1) % outline_.size()] - base).normal();
    OdGePoint2dArray before;
    std::swap(before, kept);
    for (size_t k = 0; k < before.size(); ++k) {
      OdGePoint2d p = before[k], q = before[(k + 1) % before.size()];
      double sideP = edge.crossProduct(p - base), sideQ = edge.crossProduct(q - base);
      if (sideP >= 0) kept.append(p);
      // Needs strictly opposite signs, because a corner on the edge line is already kept above.
      // With sides 3 and -1 the cut lies 3/4 of the way from p to q.
      if ((sideP > 0 && sideQ < 0) || (sideP < 0 && sideQ > 0)) kept.append(lerp(p, q, sideP / (sideP - sideQ)));
    }
  }
  for (const auto& p : kept) {
    if (result.empty() || !p.isEqualTo(result.last())) result.append(p);
  }
  while (result.size() > 1 && result.first().isEqualTo(result.last())) result.pop_back();
  if (result.size() < 3) result.clear();  // the polygon only touches the outline
  return eOk;
}
