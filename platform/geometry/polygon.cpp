#include "geometry/polygon.h"

#include <utility>

template <class Points>
static bool holds(const Points& polygon, OdGePoint2d p) {
  bool inside = false;
  for (size_t i = 0, j = polygon.size() - 1; i < polygon.size(); j = i++) {
    auto a = polygon[i], b = polygon[j];
    if ((a.y <= p.y) == (b.y <= p.y)) continue;
    if (a.y > b.y) std::swap(a, b);
    if (p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y)) inside = !inside;
  }
  return inside;
}

bool isInside(const OdGePoint2dArray& polygon, OdGePoint2d point) { return holds(polygon, point); }
bool isInside(const OdGePoint3dArray& polygon, OdGePoint2d point) { return holds(polygon, point); }

void addPassages(const OdGePoint2dArray& polygon, OdGePoint2d from, OdGePoint2d to, std::vector<double>& passages) {
  const OdGeVector2d way = to - from;
  for (size_t i = 0, j = polygon.size() - 1; i < polygon.size(); j = i++) {
    const OdGeVector2d edge = polygon[i] - polygon[j], there = polygon[j] - from;
    const double area = way.crossProduct(edge);
    if (area == 0) continue;
    const double at = there.crossProduct(edge) / area, onEdge = there.crossProduct(way) / area;
    if (at > 0 && at < 1 && onEdge >= 0 && onEdge <= 1) passages.push_back(at);
  }
}
