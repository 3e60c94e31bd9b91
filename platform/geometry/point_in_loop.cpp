/*
 * Flips odd_ at each crossing of the ray, piece by piece. add() splits an edge into pieces, and
 * last_ hands the end of one to the next, so edges must arrive in order and close() must come
 * before isInside() is read.
 */
#include "geometry/point_in_loop.h"

#include "geometry/bezier.h"
#include "geometry/conic.h"
#include "geometry/nurbs2d.h"
#include "geometry/planar_shape.h"

// Each piece counts by the heights of its ends, and the next one starts at exactly the same coordinates. So rounding
// can't cause a wrong count unless the point is on an edge.
void PointInLoop::lineTo(OdGePoint2d end) {
  if (isBelow(last_) != isBelow(end)) {
    // Positive if the point lies left of the edge. From (1, -1) to (1, 1) with the point at the
    // origin it is 2, so this rising edge passes on the right and counts.
    double side = (last_ - point_).crossProduct(end - point_);
    if (isBelow(last_) ? side > 0 : side < 0) odd_ = !odd_;
  }
  last_ = end;
}
void PointInLoop::moveOn(OdGePoint2d start) {
  // The first piece starts here, so the call below adds no crossing.
  if (!started_) first_ = last_ = start;
  started_ = true;
  lineTo(start);
}

void PointInLoop::add(const OdGeCurve2d& edge) {
  OdGeInterval range = edge.getInterval();
  if (!range.isBounded()) return;
  switch (edge.type()) {
    case OdGeType::circArc:
    case OdGeType::ellipArc:
      return conic(edge);
    case OdGeType::nurbCurve:
      for (const Bezier& piece : static_cast<const OdGeNurbCurve2d&>(edge).data().beziers()) {
        moveOn(piece.start().convert2d());
        bezier(piece, 60);
      }
      return;
    default:
      moveOn(edge.evalPoint(range.lowerBound()));
      lineTo(edge.evalPoint(range.upperBound()));
  }
}

// Between its highest and lowest points, an arc crosses the ray at most once.
void PointInLoop::conic(const OdGeCurve2d& edge) {
  PlanarShape arc = PlanarShape::of(edge);
  double height = std::hypot(arc.u.y, arc.v.y), top = std::atan2(arc.v.y, arc.u.y), from = arc.lo;
  moveOn(arc.ends[0]);
  auto riseOrFallTo = [&](double to) {
    // Uses the stored end, not a computed one, so that the next edge meets it exactly.
    OdGePoint2d end = to == arc.hi ? arc.ends[1] : arc.evaluate(to);
    if (isBelow(last_) != isBelow(end)) {
      double angle = std::acos(std::clamp((point_.y - arc.origin.y) / height, -1.0, 1.0));
      // Half turns between the highest point and the middle of this stretch: even ones fall, odd
      // ones rise.
      double halfTurn = std::floor(((from + to) / 2 - top) / OdaPI);
      bool falls = std::fmod(halfTurn, 2) == 0;
      double t = top + (falls ? halfTurn * OdaPI + angle : (halfTurn + 1) * OdaPI - angle);
      if (arc.evaluate(std::clamp(t, from, to)).x > point_.x) odd_ = !odd_;
    }
    from = to;
    last_ = end;
  };
  conic::turningPoints(arc.u.y, arc.v.y, arc.lo, arc.hi, riseOrFallTo);
  riseOrFallTo(arc.hi);
}

void PointInLoop::bezier(const Bezier& piece, int depth) {
  bool above = false, below = false, left = false, right = false;
  for (int i = 0; i <= piece.degree; ++i) {
    OdGePoint2d p = piece.point(i).convert2d();
    (isBelow(p) ? below : above) = true;
    (p.x > point_.x ? right : left) = true;
  }
  OdGePoint2d end = piece.end().convert2d();
  // The curve stays within the hull of its control points. If they are all on one side, the ends
  // alone decide the count.
  if (!above || !below || !left || !right) {
    if (!left && isBelow(last_) != isBelow(end)) odd_ = !odd_;
    last_ = end;
    return;
  }
  // Ends the halving near the point by taking the tiny rest as straight.
  if (depth == 0) return lineTo(end);
  Bezier first, second;
  piece.halve(first, second);
  bezier(first, depth - 1);
  bezier(second, depth - 1);
}
