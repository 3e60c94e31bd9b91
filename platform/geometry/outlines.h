// Closed outlines with a great many corners, asked for what lies within them. A stretch of edges is passed over as a
// whole where its ends tell enough.
#pragma once
#include "geometry/edge_tree.h"
#include "geometry/polygon.h"

class Outlines {
 public:
  explicit Outlines(std::span<const OdGePoint2dArray> loops);
  int turnsAround(const OdGePoint2d& point) const;  // edges to its right that run up, less those that run down
  // As the functions for polygons say of all together, by the even-odd rule.
  bool hold(const OdGePoint2d& point) const;
  SegmentParts partsInside(const OdGePoint2d& from, const OdGePoint2d& to) const;

 private:
  static constexpr size_t fan = 8;
  struct Loop {
    OdGePoint2dArray points;                         // the first one again at the end
    std::vector<std::vector<OdGeExtents2d>> levels;  // boxes of `fan` edges each, and of `fan` boxes below
    size_t edges() const { return points.size() - 1; }
  };
  // Of a group and what lies below: isKnown tells a whole one by its box and the points where it begins and ends.
  template <class IsKnown, class Edge>
  static void visit(const Loop& loop, const IsKnown& isKnown, const Edge& edge, size_t level, size_t group);
  template <class Turn>
  int turns(const OdGePoint2d& point, const Turn& turn) const;

  std::vector<Loop> loops_;
  EdgeTree tree_;  // of the loops
};

// Whether an edge that passes a point on the right runs up or down there.
inline int turnAround(const OdGePoint2d& p, const OdGePoint2d& from, const OdGePoint2d& to) {
  const bool isUp = to.y > p.y, isLeft = (to - from).crossProduct(p - from) > 0;
  return isUp == (from.y > p.y) || isLeft != isUp ? 0 : isUp ? 1 : -1;
}
