/*
 * Draws strokes into a hatch builder, evaluates it and compares the loops it finds with areas
 * worked out by hand or with each other. Planar drawings are cut at crossings into cells, and a
 * point picks its cell along with the islands in it; the others keep their edges whole and only
 * join them end to end. Evaluation has to come before the loops are asked for. Loops are turned
 * into short texts of level, edge count and area, while the random drawings are checked by whether
 * their cells add up to the area of the frame.
 */
#include "geometry/hatch_builder.h"

#include <gtest/gtest.h>

#include <chrono>
#include <random>

#include "core/text.h"
#include "geometry/arc2d.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"

using Loops = OdArray<OdGeHatchLoop>;

// The number stands in for a pointer and is only compared or tested for null. Tags start at 1,
// because 0 would be the null id that told() rejects.
static OdDbObjectId tag(int i) { return OdDbObjectId(reinterpret_cast<OdDbStub*>(intptr_t(i))); }

// The drawing calls return an rvalue reference to the drawing itself, so a chain begun on a
// temporary can be moved into a Pick. On a named drawing the reference can be dropped, and nothing
// is moved. Each call takes the next tag, so a polyline has one tag for all of its edges.
struct Drawing : OdGeHatchBuilder {
  explicit Drawing(bool planar = true, double gap = 0, double pixelSize = 0.01)
      : OdGeHatchBuilder(planar, gap, pixelSize) {}
  Drawing&& line(double x1, double y1, double x2, double y2) {
    addLineSeg({x1, y1}, {x2, y2}, tag(++count));
    return std::move(*this);
  }
  Drawing&& rectangle(double x1, double y1, double x2, double y2) {
    // The first corner is repeated to close the outline, which gives four edges from five points.
    addPolyline({{x1, y1}, {x2, y1}, {x2, y2}, {x1, y2}, {x1, y1}}, {}, tag(++count));
    return std::move(*this);
  }
  Drawing&& circle(double x, double y, double r) {
    addCircle({x, y}, r, tag(++count));
    return std::move(*this);
  }
  Drawing&& ellipse(double x, double y, double a, double b, double from = 0, double to = Oda2PI) {
    addEllipArc({x, y}, {1, 0}, {0, 1}, a, b, from, to, tag(++count));
    return std::move(*this);
  }
  Drawing&& polyline(const OdGePoint2dArray& points, const OdGeDoubleArray& bulges = {}) {
    addPolyline(points, bulges, tag(++count));
    return std::move(*this);
  }
  int count = 0;
};

// Sums the signed areas that the edges sweep as seen from the start of the loop, so the loop needs
// at least one edge. For a square of 10 the two sides at that corner sweep nothing and the other
// two 50 each. A point on the loop, not the origin, keeps the terms small in drawings that lie at
// 1e6.
static double areaOf(const OdGeHatchLoop& loop) {
  double area = 0;
  OdGePoint2d start;
  loop.edges[0]->hasStartPoint(start);
  for (const auto& edge : loop.edges) area += edge->sweptArea(start);
  return area;
}

// "level:edges:area" of each loop, an open chain without area; head to tail is checked on the way.
static std::string told(const Loops& loops) {
  std::string text;
  for (const OdGeHatchLoop& loop : loops) {
    EXPECT_EQ(loop.edges.size(), loop.tags.size());
    for (const auto& edge : loop.edges) {  // the kinds that a hatch can store
      bool storable = edge->type() == OdGeType::lineSeg || edge->type() == OdGeType::circArc ||
                      edge->type() == OdGeType::ellipArc || edge->type() == OdGeType::nurbCurve;
      EXPECT_TRUE(storable) << int(edge->type());
    }
    for (int i = 0; i < loop.edges.length(); ++i) {
      OdGePoint2d end, start;
      loop.edges[i]->hasEndPoint(end);
      loop.edges[(i + 1) % loop.edges.length()]->hasStartPoint(start);
      // The modulo pairs the last edge with the first, and only an open chain may have a break
      // there.
      EXPECT_TRUE(end.distanceTo(start) <= 2e-6 || (!loop.closed && i + 1 == loop.edges.length())) << "edge " << i;
      EXPECT_FALSE(loop.tags[i].isNull());
    }
    char part[64];
    // Four significant digits are kept, so an area of 12100 reads 1.21e+04.
    if (loop.closed)
      std::snprintf(part, sizeof part, "%d:%d:%.4g ", loop.level, loop.edges.length(), areaOf(loop));
    else
      std::snprintf(part, sizeof part, "open:%d ", loop.edges.length());
    text += part;
  }
  if (!text.empty()) text.pop_back();
  return text;
}
// Edges and tags must agree in order, so the same ring begun at another edge counts as different.
static bool sameLoop(const OdGeHatchLoop& a, const OdGeHatchLoop& b) {
  return std::equal(a.edges.begin(), a.edges.end(), b.edges.begin(), b.edges.end(),
                    [](const auto& x, const auto& y) { return x->isEqualTo(*y); }) &&
         a.tags == b.tags;
}

struct Pick {
  const char* what;
  Drawing drawing;
  OdGePoint2d point;
  const char* expected;  // the loops, or where the point is
};
// Takes the pick by reference because evaluation changes the drawing. Loops may come back only for
// a point inside; for the others the name of the place is compared, so the order of the names must
// follow the values of OdGeLocation.
static void check(Pick& pick) {
  SCOPED_TRACE(pick.what);
  ASSERT_TRUE(pick.drawing.evaluateHatch());
  Loops loops;
  OdGeLocation where = pick.drawing.getLoops(pick.point, loops);
  const char* places[] = {"inside", "outside", "on", "failed"};
  EXPECT_EQ(where == OdGeLocation::inside, !loops.isEmpty());
  EXPECT_EQ(where == OdGeLocation::inside ? told(loops) : places[int(where)], pick.expected);
}

TEST(HatchBuilder, CellsAroundAPoint) {
  // The gap is the largest opening that still gets closed. An outline open from 4.5 to 5 closes at
  // a tolerance of 0.5, where its five edges and the bridge make 0:6:81, but at 0.49 the same
  // point is outside.
  auto room = [](double gap = 0) { return Drawing(true, gap).rectangle(0, 0, 10, 10); };
  // Level 0 is the boundary around the point, level 1 an island in it and level 2 what lies in
  // that island. A square in a circle in the room thus gives 100, 16 pi = 50.27 and 4. Strokes are
  // cut where they cross: two unit circles with centres 1 apart share a lens of 1.228, and seen
  // from outside they are one island of 2 pi - 1.228 = 5.055. A bulge is the tangent of a quarter
  // of the arc's angle, so tan(pi / 8) draws a quarter circle.
  Pick picks[] = {
      {"nothing drawn", Drawing(), {0, 0}, "outside"},
      {"circle in a rectangle", room().circle(5, 5, 1), {1, 1}, "0:4:100 1:1:3.142"},
      {"in the circle", room().circle(5, 5, 1), {5, 5}, "0:1:3.142"},
      {"square in circle in rectangle",
       room().circle(5, 5, 4).rectangle(4, 4, 6, 6),
       {0.5, 0.5},
       "0:4:100 1:1:50.27 2:4:4"},
      {"lines in mixed directions",
       Drawing().line(0, 0, 4, 0).line(4, 3, 4, 0).line(4, 3, 0, 3).line(0, 0, 0, 3),
       {1, 1},
       "0:4:12"},
      {"lines that overshoot",
       Drawing().line(-1, 0, 5, 0).line(4, -1, 4, 4).line(-1, 3, 5, 3).line(0, -1, 0, 4),
       {1, 1},
       "0:4:12"},
      {"on a side", room(), {10, 4}, "on"},
      {"outside all", room(), {11, 4}, "outside"},
      {"line ending inside", room().line(0, 5, 4, 5), {1, 1}, "0:4:100"},
      {"line touching from outside", room().line(-4, 5, 0, 5), {1, 1}, "0:4:100"},
      {"line that divides", room().line(-4, 5, 14, 5), {1, 1}, "0:4:50"},
      {"an island tied by a line", room().circle(5, 5, 1).line(0, 5, 4, 5), {1, 1}, "0:4:100 1:1:3.142"},
      {"an island touching the wall", room().circle(2, 5, 2), {9, 9}, "0:4:100 1:1:12.57"},
      {"one in a corner of the wall", room().polyline({{0, 0}, {4, 2}, {2, 4}, {0, 0}}), {9, 9}, "0:4:100 1:3:6"},
      {"two islands touching each other",
       room().circle(3, 5, 1).circle(5, 5, 1),
       {1, 1},
       "0:4:100 1:1:3.142 1:1:3.142"},
      {"overlapping circles are one island", room().circle(4, 5, 1).circle(5, 5, 1), {1, 1}, "0:4:100 1:2:5.055"},
      {"the lens between them", room().circle(4, 5, 1).circle(5, 5, 1), {4.5, 5}, "0:2:1.228"},
      {"two rectangles in a frame",
       Drawing().rectangle(-50, -50, 60, 60).rectangle(0, 0, 1, 1).rectangle(5, 5, 7, 6),
       {-49, -49},
       "0:4:1.21e+04 1:4:1 1:4:2"},
      {"a wall with three rooms behind it",
       room().rectangle(10, 0, 20, 3).rectangle(10, 9, 20, 10).line(20, 3, 20, 9),
       {5, 5},
       "0:4:100"},
      {"a wall drawn twice", room().rectangle(0, 0, 10, 10).rectangle(10, 0, 20, 10), {5, 5}, "0:4:100"},
      {"neighbours sharing a part of a wall", room().rectangle(10, 2, 20, 8), {5, 5}, "0:4:100"},
      {"a stroke shorter than anyone can see",
       Drawing().line(6, 3, 7, 3).line(7, 3, 7, 4).line(7, 4, 6, 4).line(6, 3, 6, 3 - 5e-9).circle(7, 4, 1 - 1e-8),
       {6.7, 3.7},
       "0:3:0.7854"},
      {"an arc drawn on a circle",
       Drawing().circle(0, 0, 2).polyline({{2, 0}, {0, 2}}, {std::tan(OdaPI / 8), 0}),
       {0, 0},
       "0:1:12.57"},
      {"ellipse", Drawing().ellipse(0, 0, 4, 1), {3, 0}, "0:1:12.57"},
      {"ellipse with arcs drawn on it, cut",
       Drawing().ellipse(0, 0, 4, 2).ellipse(0, 0, 4, 2, 1, 3).ellipse(0, 0, 4, 2, 2, 5).line(-9, 0.5, 9, 0.5),
       {0, 1},
       "0:2:8.608"},
      {"half an ellipse and its axis",
       Drawing().ellipse(0, 0, 4, 1, 0, OdaPI).line(-4, 0, 4, 0),
       {0, 0.5},
       "0:2:6.283"},
      {"ellipse cut by a circle", Drawing().ellipse(0, 0, 4, 1).circle(0, 0, 2), {3, 0}, "0:2:2.574"},
      {"an untrimmed rounded corner",
       room().polyline({{0, 2}, {2, 0}}, {std::tan(OdaPI / 8), 0}),
       {0.2, 0.2},
       "0:3:0.8584"},
      {"beyond that corner", room().polyline({{0, 2}, {2, 0}}, {std::tan(OdaPI / 8), 0}), {5, 5}, "0:5:99.14"},
      {"gap within the tolerance",
       Drawing(true, 0.5).polyline({{4.5, 0}, {0, 0}, {0, 9}, {9, 9}, {9, 0}, {5, 0}}),
       {1, 1},
       "0:6:81"},
      {"gap beyond it",
       Drawing(true, 0.49).polyline({{4.5, 0}, {0, 0}, {0, 9}, {9, 9}, {9, 0}, {5, 0}}),
       {1, 1},
       "outside"},
      {"a short stroke does not close on itself",
       Drawing(true, 5).polyline({{0, 0}, {1, 0}}, {1, 0}),
       {0.5, -0.2},
       "outside"},
      {"corners that overshoot by less than the tolerance",
       Drawing(true, 1)
           .line(-0.2, 0, 5.2, 0)
           .line(5, -0.2, 5, 4.2)
           .line(5.2, 4, -0.2, 4)
           .line(0, 4.2, 0, -0.2)
           .rectangle(-9, -9, 9, 9),
       {-5, 1},
       "0:4:324 1:4:20"},
      {"a door between two stubs of wall",
       Drawing(true, 1).rectangle(0, 0, 10, 2).line(5, 0, 5, 0.6).line(5, 2, 5, 1.5),
       {1, 1},
       "0:6:10"},
      {"a partition that ends short of the wall", room(0.1).line(5, 0, 5, 9.95), {1, 1}, "0:5:50"},
      {"a corner with one line too short and one too long",
       Drawing(true, 0.1).line(0, 0, 12, 0).line(10, 0.05, 10, 8).line(10, 8, 0, 8).line(0, 8, 0, 0),
       {1, 1},
       "0:5:80"},
      {"a gap whose bridge is crossed",
       Drawing(true, 1).polyline({{4, 0}, {0, 0}, {0, 9}, {9, 9}, {9, 0}, {5, 0}}).line(4.5, -5, 4.5, 20),
       {1, 1},
       "0:5:40.5"},
  };
  for (auto& pick : picks) check(pick);
}

// Each crosses all others there, so that 80,000 crossings lie all but in one place.
TEST(HatchBuilder, HundredsOfLinesThroughOnePointStayFast) {
  Drawing wheel;
  constexpr int spokes = 400;
  // The spokes cover half a turn, since each runs through the centre to both sides.
  for (int i = 0; i < spokes; ++i) {
    const double x = 100 * std::cos(i * OdaPI / spokes), y = 100 * std::sin(i * OdaPI / spokes);
    wheel.line(-x, -y, x, y);
  }
  // The spokes reach 100, beyond the rim at 80, so the cell is a sector of pi / 400: 80 * 80 / 2 *
  // pi / 400 = 25.13.
  Pick between{"two spokes and the rim", std::move(wheel).circle(0, 0, 80), {70, 0.2}, "0:3:25.13"};
  check(between);
}

// Two rooms with a door between them that opens into the right one, where a column and a text stand.
TEST(HatchBuilder, FloorPlan) {
  auto plan = [] {
    Drawing d;
    d.rectangle(0, 0, 12, 8).rectangle(0.3, 0.3, 11.7, 7.7);
    // Each face of the wall is drawn in two pieces that leave the doorway open between 3 and 4.
    for (double x : {6.0, 6.2}) d.line(x, 0.3, x, 3).line(x, 4, x, 7.7);
    d.line(6, 3, 6.2, 3).line(6.2, 4, 6, 4);                                          // the ends of the wall
    d.line(6.2, 3, 7.2, 3).polyline({{7.2, 3}, {6.2, 4}}, {std::tan(OdaPI / 8), 0});  // the door and its swing
    d.rectangle(9, 5, 9.4, 5.4).line(9, 2, 11, 2).line(11, 2, 11, 2.5).line(11, 2.5, 9, 2.5).line(9, 2.5, 9, 2);
    return d;
  };
  // The left room is 5.7 * 7.4 = 42.18, plus 0.2 for the doorway and 0.785 for the quarter circle
  // of the swing, which makes 43.17. The right room loses that quarter circle: 5.5 * 7.4 - 0.785 =
  // 39.91, with the column and the text as islands.
  Pick picks[] = {
      {"left room, with the doorway and the swing", plan(), {1, 1}, "0:9:43.17"},
      {"right room", plan(), {8, 1}, "0:7:39.91 1:4:0.16 1:4:1"},
      {"in the text", plan(), {10, 2.2}, "0:4:1"},
      {"outer wall", plan(), {0.1, 4}, "0:4:96 1:4:84.36 2:4:0.16 2:4:1"},
      {"wall between the rooms", plan(), {6.1, 1}, "0:4:0.54"},
  };
  for (auto& pick : picks) check(pick);
}

TEST(HatchBuilder, UnboundedLinesAndSplines) {
  // The second argument of a line or ray is a direction, so the ray runs along x + y = 4 and cuts
  // off a triangle of 4 * 4 / 2 = 8.
  Pick triangle{"three unbounded lines", Drawing(), {1, 1}, "0:3:8"};
  triangle.drawing.addLine({0, 0}, {1, 0}, tag(1));
  triangle.drawing.addLine({0, 1}, {0, 1}, tag(2));
  triangle.drawing.addRay({4, 0}, {-1, 1}, tag(3));
  check(triangle);

  OdGeDoubleArray knots{0, 0, 0, 0, 1, 1, 1, 1};
  auto crossing = [&] {  // a cubic that comes round and crosses itself
    Drawing drawing;
    // The curve meets itself at (2, 1.8), near the parameters 0.11 and 0.89, and its top is at y =
    // 4.5. Only the part between them encloses anything; the two tails are dropped, and one edge
    // is left that starts and ends at the crossing.
    drawing.addNurb(3, knots, {{0, 0}, {8, 6}, {-4, 6}, {4, 0}}, {}, false, tag(1));
    return drawing;
  };
  Drawing drawing = crossing();
  ASSERT_TRUE(drawing.evaluateHatch());
  Loops loops;
  ASSERT_EQ(drawing.getLoops({2, 4}, loops), OdGeLocation::inside);
  ASSERT_EQ(loops.length(), 1);
  EXPECT_EQ(loops[0].edges.length(), 1);
  EXPECT_EQ(loops[0].edges[0]->type(), OdGeType::nurbCurve);
  EXPECT_EQ(drawing.getLoops({0.1, 0.05}, loops), OdGeLocation::outside);
  Drawing divided = crossing();
  // The line at y = 3 lies between the crossing and the top, so it splits the cell in two, whose
  // areas must add up to the whole.
  ASSERT_TRUE(divided.line(-9, 3, 9, 3).evaluateHatch());
  double whole = areaOf(std::move(drawing.getLoops()).first()), parts = 0;
  for (const auto& loop : divided.getLoops()) parts += areaOf(loop);
  EXPECT_EQ(divided.getLoops().length(), 2);
  EXPECT_NEAR(parts, whole, 1e-9);
}

// Duplicates are recognised edge by edge, whichever side a loop is seen from.
TEST(HatchBuilder, OneLoopAlwaysLooksTheSame) {
  // The extra strokes touch the left wall from outside and add an island in a corner. Neither may
  // alter the loops that were there before, although the wall now has another point on it where a
  // stroke ends. At 1e6 the same must hold with fewer digits left for the fractions.
  auto drawing = [](double far, bool more) {
    Drawing d;
    d.rectangle(far, far, far + 100, far + 90);
    d.line(far + 10, far + 20, far + 40.1, far + 20.3).line(far + 30, far + 10, far + 33, far + 50.7);
    d.line(far + 11, far + 30, far + 60, far + 31).line(far + 15, far + 5, far + 14, far + 47);
    d.circle(far + 21.7, far + 27.1, 8.3).ellipse(far + 20, far + 30, 12.7, 5.1);
    d.circle(far + 70, far + 70, 10).line(far + 65, far + 70, far + 75, far + 70);
    if (more) d.line(far - 5, far + 45, far, far + 45).circle(far + 90, far + 5, 1);
    return d;
  };
  for (double far : {0.0, 1e6}) {
    SCOPED_TRACE(far);
    Drawing once = drawing(far, false), again = drawing(far, true);
    ASSERT_TRUE(once.evaluateHatch() && again.evaluateHatch());
    Loops outside, inside, later;
    ASSERT_EQ(once.getLoops({far + 95, far + 85}, outside), OdGeLocation::inside);
    ASSERT_EQ(outside.length(), 3);
    ASSERT_EQ(once.getLoops({far + 70, far + 75}, inside), OdGeLocation::inside);
    // The circle is loop 2 seen from outside and loop 0 seen from inside, and must have the same
    // edges and tags in the same order both times.
    EXPECT_TRUE(sameLoop(inside[0], outside[2])) << "its stroke encloses nothing";
    ASSERT_EQ(again.getLoops({far + 95, far + 85}, later), OdGeLocation::inside);
    for (int i = 0; i < 3; ++i) EXPECT_TRUE(sameLoop(outside[i], later[i])) << i;
  }
}

TEST(HatchBuilder, WholeEdgesEndToEnd) {
  // Nothing is cut here, so crossings do not make new loops. The polyline that crosses itself has
  // two lobes of opposite sign, which leaves a net area of 2. With the gap, the closing line ends
  // at (0.5, 0), and a bridge to (0, 0) makes the fourth edge around 3.5 * 4 / 2 = 7. Levels still
  // tell what lies in what, as with the circle at level 1 in the rectangle.
  struct {
    const char* what;
    Drawing drawing;
    const char* expected;
  } cases[] = {
      {"nothing", Drawing(false), ""},
      {"four lines and a stray one",
       Drawing(false).line(0, 0, 4, 0).line(4, 3, 4, 0).line(4, 3, 0, 3).line(0, 0, 0, 3).line(9, 9, 8, 8),
       "0:4:12 open:1"},
      {"a tail at the corner where it starts",
       Drawing(false).line(0, 0, 4, 0).line(4, 0, 9, 0).line(4, 0, 2, 3).line(2, 3, 0, 0), "0:3:6 open:1"},
      {"a stroke shorter than anyone can see",
       Drawing(false).line(0, 0, 4, 0).line(4, 0, 4, 1e-8).line(4, 1e-8, 0, 3).line(0, 3, 0, 0), "0:3:6"},
      {"overlapping circles stay whole", Drawing(false).circle(0, 0, 1).circle(1, 0, 1), "0:1:3.142 0:1:3.142"},
      {"squares that touch at a corner",
       Drawing(false)
           .line(1, 1, 1, 0)
           .line(1, 0, 0, 0)
           .line(0, 0, 0, 1)
           .line(0, 1, 1, 1)
           .line(1, 1, 1, 2)
           .line(1, 2, 2, 2)
           .line(2, 2, 2, 1)
           .line(2, 1, 1, 1),
       "0:4:1 0:4:1"},
      {"one in the other", Drawing(false).circle(5, 5, 1).rectangle(0, 0, 10, 10), "1:1:3.142 0:4:100"},
      {"a polyline that crosses itself is one loop", Drawing(false).polyline({{0, 0}, {4, 4}, {4, 0}, {0, 5}, {0, 0}}),
       "0:4:2"},
      {"a gap", Drawing(false, 1).line(0, 0, 4, 0).line(4, 0, 4, 4).line(4, 4, 0.5, 0), "0:4:7"},
      {"the same without a tolerance", Drawing(false).line(0, 0, 4, 0).line(4, 0, 4, 4).line(4, 4, 0.5, 0), "open:3"},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.what);
    ASSERT_TRUE(c.drawing.evaluateHatch());
    EXPECT_EQ(told(c.drawing.getLoops()), c.expected);
  }
}

TEST(HatchBuilder, StopsWhenAsked) {
  struct Impatient : OdGeHatchInterrupt {
    // The time runs from here, before the grid is drawn, so it may be over at the first question.
    // Being declared before the grid, the callback also outlives it.
    std::chrono::steady_clock::time_point end = std::chrono::steady_clock::now() + std::chrono::milliseconds(5);
    bool isInterrupted(int) override { return std::chrono::steady_clock::now() > end; }
  } impatient;
  Drawing grid;
  for (int i = 0; i <= 200; ++i) {
    grid.line(0, i, 200, i);
    grid.line(i, 0, i, 200);
  }
  grid.setInterruptCallback(&impatient);
  EXPECT_FALSE(grid.evaluateHatch());
  EXPECT_TRUE(grid.isBadHatch());
  // The deadline is still past, so this succeeds only if the callback is not asked again after it
  // has stopped an evaluation.
  EXPECT_TRUE(grid.evaluateHatch());
  EXPECT_FALSE(grid.isBadHatch());
  Loops loops;
  EXPECT_EQ(grid.getLoops({7.5, 100.5}, loops), OdGeLocation::inside);
  EXPECT_EQ(told(loops), "0:4:1");
}

// A point just inside the loop, beside the middle of an edge.
static OdGePoint2d beside(const OdGeCurve2d& edge, double distance) {
  OdGeInterval range = edge.getInterval();
  double middle = range.lowerBound() + 0.47 * range.length();
  // The perpendicular points to the left of the direction of travel, which is the inner side
  // because loops run counterclockwise. The derivative is made a unit vector first, so that the
  // distance does not depend on the speed of the parameter.
  return edge.evalPoint(middle) + edge.firstDeriv(middle).normal().perpVector() * distance;
}

// Whole numbers make edges touch, overlap and share ends; the other half of the drawings avoids all that.
static Drawing randomDrawing(int seed, double far) {
  // The engine's numbers are fixed by the standard, but those of the distribution and the order in
  // which arguments are evaluated are not. A seed therefore stands for one drawing only within one
  // toolchain.
  std::mt19937 random(seed);
  bool whole = seed % 2;
  auto number = [&](double lo, double hi) {
    double x = std::uniform_real_distribution<>(lo, hi)(random);
    return whole ? std::round(x) : x;
  };
  auto pointWithin = [&](double lo, double hi) { return OdGePoint2d(far + number(lo, hi), far + number(lo, hi)); };
  auto point = [&] { return pointWithin(1, 9); };
  Drawing drawing;
  // The strokes stay in this frame, so the cells can add up to 100. The ranges below see to that:
  // a circle centred at 3 with radius 3 just touches the wall. A new kind of stroke has to keep to
  // it as well.
  drawing.rectangle(far, far, far + 10, far + 10);
  for (int i = 0, count = 4 + seed % 13; i < count; ++i) {
    // Only seeds divisible by 3 draw ellipses and splines; lines have two of the cases and so come
    // up twice as often as circles.
    switch (random() % (seed % 3 ? 4 : 6)) {
      case 0:
      case 1: {
        OdGePoint2d p = point(), q = point();
        drawing.line(p.x, p.y, q.x, q.y);
        break;
      }
      case 2:
        drawing.circle(far + number(3, 7), far + number(3, 7), std::max(0.5, number(0.5, 3)));
        break;
      case 3:
        drawing.polyline({pointWithin(3, 7), pointWithin(3, 7), point()}, {number(-1, 1), 0, 0});
        break;
      case 4:
        drawing.ellipse(far + number(4, 6), far + number(4, 6), std::max(1.0, number(1, 4)),
                        std::max(0.5, number(0.5, 2)), 0, number(1, 7));
        break;
      default:
        // Five points of degree 3 need 5 + 3 + 1 = 9 knots. The spline is added directly, so the
        // tag has to be counted up here.
        drawing.addNurb(3, {0, 0, 0, 0, 1, 2, 2, 2, 2}, {point(), point(), point(), point(), point()}, {}, false,
                        tag(++drawing.count));
    }
  }
  return drawing;
}

// The cells fill the frame, and a point in any of them answers with the same loop.
static void checkCells(int seed, double far) {
  SCOPED_TRACE("seed " + std::to_string(seed) + (far > 0 ? ", far away" : ""));
  Drawing drawing = randomDrawing(seed, far);
  ASSERT_TRUE(drawing.evaluateHatch());
  double filled = 0;
  for (const OdGeHatchLoop& cell : drawing.getLoops()) {
    Loops found;
    bool same = false;
    // Tries 1e-3, then a quarter of it each time, down to about 3.9e-6. In a narrow cell the wider
    // steps land in a neighbour, whose loop differs, and the next edge or a smaller step is tried.
    for (double distance = 1e-3; distance > 3e-6 && !same; distance /= 4) {
      for (const auto& edge : cell.edges) {
        OdGePoint2d p = beside(*edge, distance);
        if (drawing.getLoops(p, found) != OdGeLocation::inside || !sameLoop(found[0], cell)) continue;
        same = true;
        // The test by edges alone must agree with the builder's answer.
        EXPECT_EQ(OdGeHatchBuilder::pointOnFace(p, cell.edges), OdGeLocation::inside);
        break;
      }
    }
    double area = areaOf(cell);
    EXPECT_GT(area, 0);
    // A cell that no probe could hit is accepted only if it is tiny.
    EXPECT_TRUE(same || area < 1e-4) << area;
    // Islands are cells of their own and would be counted twice, so they are taken off: 100 - 3.14
    // for a room around a unit circle, and 3.14 for the circle. Level 2 already lies within level
    // 1. The loops belong to the last probe, so they count only if it found this cell.
    for (const auto& loop : found) area -= same && loop.level == 1 ? areaOf(loop) : 0;
    filled += area;
  }
  EXPECT_NEAR(filled, 100, 1e-4);
}
TEST(HatchBuilder, CellsOfRandomDrawings) {
  // Twelve of the sixty seeds, 4, 9, 14 and so on, are drawn at 1e6, where coordinates keep fewer
  // digits after the point.
  for (int seed = 0; seed < 60; ++seed) checkCells(seed, seed % 5 == 4 ? 1e6 : 0);
  checkCells(1725, 0);
  checkCells(1779, 1e6);  // beside the tips of needles
}
