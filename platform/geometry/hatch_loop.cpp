/*
 * Reverses loops and brings closed ones into a standard form, keeping edges, tags and sources in
 * step.
 */
#include "geometry/hatch_loop.h"

void OdGeHatchLoop::reverse() {
  for (auto& edge : edges) edge->reverseParam();
  edges.reverse();
  tags.reverse();
  sources.reverse();
}

static OdGePoint2d startOf(const OdGeCurve2dPtr& edge) { return edge->evalPoint(edge->getInterval().lowerBound()); }

void OdGeHatchLoop::putInOrder(double weldDistance) {
  if (!closed || edges.isEmpty()) return;
  double area = 0, left = std::numeric_limits<double>::infinity();
  OdGePoint2d from = startOf(edges.first());
  for (const auto& edge : edges) area += edge->sweptArea(from);
  if (area < 0) reverse();
  for (const auto& edge : edges) left = std::min(left, startOf(edge).x);
  int first = -1;
  for (int i = 0; i < edges.length(); ++i) {
    OdGePoint2d p = startOf(edges[i]);
    // Starts within the weld distance of the leftmost count as equally far left, and the lowest
    // wins: with 0.001, (0.0005, 1) beats (0, 3).
    if (p.x <= left + weldDistance && (first < 0 || p.y < startOf(edges[first]).y)) first = i;
  }
  std::rotate(edges.begin(), edges.begin() + first, edges.end());
  std::rotate(tags.begin(), tags.begin() + first, tags.end());
  // Sources may be empty, and then begin() + first would be out of range.
  if (!sources.isEmpty()) std::rotate(sources.begin(), sources.begin() + first, sources.end());
}
