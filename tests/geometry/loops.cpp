/*
 * Checks what lies inside outlines made of straight and curved edges. Small helpers build loops as
 * arrays of owned curves, which go to OdGeHatchBuilder::pointOnFace or are wrapped in
 * OdGeBooleanLoop for containment, distance and nesting. Segments are split by partsInside, which
 * works on bare corner points instead, and its answer is compared with isInside at single points.
 * Several outlines together follow the even-odd rule: a point within two of them is outside.
 */
#include <gtest/gtest.h>

#include <random>

#include "geometry/arc2d.h"
#include "geometry/boolean_loop.h"
#include "geometry/ellipse2d.h"
#include "geometry/hatch_builder.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "geometry/polygon.h"

using Edges = OdArray<OdGeCurve2dPtr>;

// With closed set, a last edge leads back to the first point, which needs at least one point.
// Without it the gap stays, for callers that are to bridge it themselves.
static Edges polygon(OdGePoint2dArray points, bool closed = true) {
  Edges edges;
  for (int i = 0; i + 1 < points.length(); ++i) {
    edges.append(std::make_unique<OdGeLineSeg2d>(points[i], points[i + 1]));
  }
  if (closed) edges.append(std::make_unique<OdGeLineSeg2d>(points.last(), points.first()));
  return edges;
}
static Edges rectangle(double x1, double y1, double x2, double y2) {
  return polygon({{x1, y1}, {x2, y1}, {x2, y2}, {x1, y2}});
}
// A closed curve forms a loop by itself; an arc leaves a gap between its ends. The loop holds a
// copy, so the argument may be a temporary.
template <class Curve>
static Edges single(const Curve& curve) {
  Edges edges;
  edges.append(curve.copy());
  return edges;
}

// Parts are pairs of fractions from 0 to 1 along the segment. Inside and outside may share
// nothing, and their lengths must add up to 1, so together they cover the segment without a gap.
// This holds in fractions even where from equals to.
static void expectPartsInside(const std::vector<OdGePoint2dArray>& outlines, OdGePoint2d from, OdGePoint2d to) {
  const SegmentParts inside = partsInside(outlines, from, to), outside = complementOf(inside);
  EXPECT_TRUE(commonParts(inside, outside).empty());
  double length = 0;
  for (const bool isIn : {true, false}) {
    for (const auto& [start, end] : isIn ? inside : outside) {
      // The middle is tested because it keeps away from the ends of the part, where rounding could
      // put a point on either side.
      const OdGePoint2d middle = lerp(from, to, (start + end) / 2);
      const auto holds = [&](const OdGePoint2dArray& outline) { return isInside(outline, middle); };
      EXPECT_EQ(std::ranges::count_if(outlines, holds) % 2 == 1, isIn);
      length += end - start;
    }
  }
  EXPECT_NEAR(length, 1, 1e-9);
}

TEST(Loops, PartsOfSegmentsInside) {
  // The seed is fixed, so a failing round comes back on the next run.
  std::mt19937 random(1);
  const auto corner = [&] { return OdGePoint2d(double(random()), double(random())); };
  for (int round = 0; round < 1000; ++round) {
    // Rounds alternate between one and two outlines of 3 to 9 random corners, which mostly cross
    // themselves and each other.
    std::vector<OdGePoint2dArray> tangles(1 + round % 2);
    for (OdGePoint2dArray& outline : tangles)
      for (int i = 0; i < 3 + round % 7; ++i) outline.push_back(corner());
    expectPartsInside(tangles, corner(), corner());
  }
  const OdGePoint2dArray square{{0, 0}, {4, 0}, {4, 4}, {0, 4}};
  // Here the middle of a part lies on the outline itself. Whichever side isInside gives it,
  // partsInside has to agree, in both directions and for a segment without length.
  for (size_t i = 0; i < square.size(); ++i) {  // along its edges
    const OdGePoint2d from = square[i], to = square[(i + 1) % square.size()];
    expectPartsInside({square}, from, to);
    expectPartsInside({square}, to, from);
    expectPartsInside({square}, from, from);
  }
}

TEST(Loops, PointOnFace) {
  using enum OdGeLocation;
  OdGeCircArc2d circle({1, 1}, 2), half({0, 0}, 5, 0, OdaPI);
  // The axes give directions only, their length of sqrt(2) does not count. So (2, 2) is inside,
  // 2.83 along the radius of 4, and (1, -1) is outside, 1.41 along the radius of 1.
  OdGeEllipArc2d ellipse({0, 0}, {1, 1}, {-1, 1}, 4, 1);
  // A closed cubic with its corner at the origin; highest at (0, 2.25).
  OdGeNurbCurve2d egg(3, OdGeKnotVector({0, 0, 0, 0, 1, 1, 1, 1}), OdGePoint2dArray{{0, 0}, {4, 3}, {-4, 3}, {0, 0}});
  // Many points are level with a corner, a tip or the lowest point of a curve, where counting
  // crossings along a horizontal ray could count one twice or not at all. The point (2.6, 2.6) is
  // within the circle's box, which reaches to 3, but 2.26 from its centre and so beyond the radius
  // of 2.
  struct {
    const char* what;
    Edges loop;
    OdGePoint2d point;
    OdGeLocation expected;
  } cases[] = {
      {"nothing", {}, {0, 0}, outside},
      {"in a rectangle", rectangle(0, 0, 4, 2), {1, 1}, inside},
      {"level with a corner, left of it", rectangle(0, 0, 4, 2), {-1, 2}, outside},
      {"on a side", rectangle(0, 0, 4, 2), {4, 1}, onEdge},
      {"on a corner", rectangle(0, 0, 4, 2), {4, 2}, onEdge},
      {"level with the tip of a diamond", polygon({{0, -1}, {2, 0}, {0, 1}, {-2, 0}}), {1, 0}, inside},
      {"open: closed by a straight edge", polygon({{0, 0}, {4, 0}, {4, 4}}, false), {3, 1}, inside},
      {"beyond that edge", polygon({{0, 0}, {4, 0}, {4, 4}}, false), {1, 3}, outside},
      {"on that edge", polygon({{0, 0}, {4, 0}, {4, 4}}, false), {2, 2}, onEdge},
      {"the middle of a circle", single(circle), {1, 1}, inside},
      {"level with its lowest point", single(circle), {-5, -1}, outside},
      {"in the corner of its box", single(circle), {2.6, 2.6}, outside},
      {"half a disc", single(half), {0, 4.9}, inside},
      {"below it", single(half), {0, -1}, outside},
      {"along a turned ellipse", single(ellipse), {2, 2}, inside},
      {"across it", single(ellipse), {1, -1}, outside},
      {"in a spline", single(egg), {0, 1.5}, inside},
      {"above it", single(egg), {0, 2.3}, outside},
      {"beside its start", single(egg), {0.5, 0.01}, outside},
  };
  for (auto& c : cases) EXPECT_EQ(int(OdGeHatchBuilder::pointOnFace(c.point, c.loop)), int(c.expected)) << c.what;
}

// Text boxes and islands are told apart by this.
TEST(Loops, Containment) {
  // A loop may touch the edge of the one that contains it, but no part may reach outside.
  auto contains = [](const Edges& a, const Edges& b) { return OdGeBooleanLoop(a).contains(OdGeBooleanLoop(b)); };
  Edges frame = rectangle(0, 0, 10, 10);
  // A square with a notch cut from the top, 4 to 6 wide and down to y = 2. The rectangle from x =
  // 3 to 7 has its corners in the two arms and its middle in the gap.
  Edges notched = polygon({{0, 0}, {10, 0}, {10, 10}, {6, 10}, {6, 2}, {4, 2}, {4, 10}, {0, 10}});
  EXPECT_TRUE(contains(frame, rectangle(1, 1, 2, 2)));
  EXPECT_TRUE(contains(frame, rectangle(0, 0, 10, 2))) << "along three sides";
  EXPECT_TRUE(contains(frame, single(OdGeCircArc2d({5, 5}, 5)))) << "touching all sides";
  EXPECT_FALSE(contains(single(OdGeCircArc2d({5, 5}, 5)), frame));
  EXPECT_FALSE(contains(frame, rectangle(9, 9, 11, 11)));
  EXPECT_FALSE(contains(notched, rectangle(3, 4, 7, 5))) << "all corners inside, but it bridges the notch";
  EXPECT_FALSE(contains(notched, rectangle(4, 2, 6, 10))) << "fills the notch: all of it on the edge, none inside";
  // The distance goes to the nearest point of the edge and is positive on both sides: 3 and 4
  // beyond the corner give 5, and from (3, 5) the left side is 3 away.
  double distance;
  EXPECT_EQ(OdGeBooleanLoop(frame).pointLocation({13, 14}, distance), OdGeLocation::outside);
  EXPECT_DOUBLE_EQ(distance, 5);
  EXPECT_EQ(OdGeBooleanLoop(frame).pointLocation({3, 5}, distance), OdGeLocation::inside);
  EXPECT_DOUBLE_EQ(distance, 3);

  // Loop 1 holds 3, both hold 2, and all three hold 0. Loop 4 reaches over the edges of 1 and 2
  // and so is held by none; it counts as outer, like the separate loop 5.
  OdArray<OdGeBooleanLoop> loops;
  for (const Edges& loop : {rectangle(4, 4, 5, 5), rectangle(0, 0, 10, 10), rectangle(2, 2, 8, 8),
                            rectangle(0, 0, 10, 10), rectangle(7, 7, 12, 12), rectangle(20, 0, 30, 5)}) {
    loops.append(OdGeBooleanLoop(loop));
  }
  std::set<int> outer, firstLevel, deeper;
  EXPECT_TRUE(OdGeBooleanHatch::sortLoops(loops, outer, firstLevel, deeper));
  EXPECT_EQ(outer, (std::set<int>{1, 4, 5}));
  EXPECT_EQ(firstLevel, (std::set<int>{3})) << "the later of two equal ones";
  EXPECT_EQ(deeper, (std::set<int>{0, 2}));
  // A single empty loop among them is enough to make the sorting fail.
  loops.append(OdGeBooleanLoop());
  EXPECT_FALSE(OdGeBooleanHatch::sortLoops(loops, outer, firstLevel, deeper));
}
