#include <gtest/gtest.h>

#include "annotation/hatch.h"
#include "graphics/hatch_lines.h"

namespace {
HatchLoop square(double low, double high, double y = 0) {
  HatchLoop loop;
  for (OdGePoint2d p : {OdGePoint2d(low, low + y), {high, low + y}, {high, high + y}, {low, high + y}}) loop.addLine(p);
  return loop;
}
HatchLoop circle(OdGePoint2d center, double radius) {
  HatchLoop loop;
  OdGePoint2d a = center - OdGeVector2d(radius, 0), b = center + OdGeVector2d(radius, 0);
  loop.addBulge(a, b, 1);
  loop.addBulge(b, a, 1);
  return loop;
}
double total(const std::vector<HatchSegment>& lines) {
  double sum = 0;
  for (const HatchSegment& line : lines) sum += line.from.distanceTo(line.to);
  return sum;
}
double sizeOfFilledArea(const std::vector<HatchLoop>& loops, HatchIslands islands) {
  OdDbHatch hatch;
  hatch.setHatchStyle(OdDbHatch::Style(islands));
  for (const HatchLoop& loop : loops) {
    OdGePoint2dArray corners;
    OdGeDoubleArray bulges;
    for (const HatchLoop::Edge& edge : loop.edges) {
      corners.push_back(edge.start);
      bulges.push_back(std::tan((edge.to - edge.from) / 4));
    }
    hatch.appendLoop(loop.isText ? OdDbHatch::kTextbox : OdDbHatch::kDefault, corners, bulges);
  }
  double area = 0;
  EXPECT_EQ(hatch.getArea(area), eOk);
  return area;
}
const HatchFamily level{0, {0, 0.5}, {0, 1}, {}};
HatchFamily turnedAndScaled(double turn, double scale) {
  return level.transformed(OdGeMatrix3d::rotation(turn, OdGeVector3d::kZAxis) * OdGeMatrix3d::scaling(scale));
}
}  // namespace

// Lines one apart: their length is about the area.
TEST(HatchLines, IslandStyles) {
  const std::vector<HatchLoop> loops{square(0, 10), square(2, 8), square(4, 6)};
  const std::pair<HatchIslands, double> cases[] = {
      {HatchIslands::alternate, 100 - 36 + 4}, {HatchIslands::outer, 100 - 36}, {HatchIslands::ignore, 100}};
  for (auto [islands, length] : cases) {
    for (double angle : {0.0, OdaPI2, OdaPI}) {
      std::vector<HatchSegment> lines;
      ASSERT_TRUE(fillWithLines(loops, islands, {turnedAndScaled(angle, 1)}, 1000, lines));
      EXPECT_NEAR(total(lines), length, 1e-9);
    }
  }
  std::vector<HatchLoop> withText = loops;
  withText[1].isText = true;
  for (auto [islands, size] : {std::pair(HatchIslands::outer, 64.0), {HatchIslands::ignore, 100.0}}) {
    std::vector<HatchSegment> lines;
    fillWithLines(withText, islands, {level}, 1000, lines);
    EXPECT_NEAR(total(lines), size, 1e-9);
    EXPECT_NEAR(sizeOfFilledArea(withText, islands), size, 1e-9);
  }
}

TEST(HatchLines, EndOnArcs) {
  std::vector<HatchSegment> lines;
  const OdGePoint2d center(3, 4);
  ASSERT_TRUE(fillWithLines({circle(center, 5)}, HatchIslands::alternate,
                            {turnedAndScaled(0.3, 0.25), turnedAndScaled(2, 0.25)}, 10000, lines));
  ASSERT_GT(lines.size(), 70u);
  for (const HatchSegment& line : lines) {
    EXPECT_NEAR(line.from.distanceTo(center), 5, 1e-9);
    EXPECT_NEAR(line.to.distanceTo(center), 5, 1e-9);
  }
}

// Scan lines that run exactly through corners, along edges and along the top of an arc.
TEST(HatchLines, ThroughCorners) {
  HatchLoop diamond;
  for (OdGePoint2d p : {OdGePoint2d(0, -2), {2, 0}, {0, 2}, {-2, 0}}) diamond.addLine(p);
  for (const HatchLoop& loop : {diamond, square(-2, 2), circle({0, 0}, 2)}) {
    std::vector<HatchSegment> lines;
    ASSERT_TRUE(fillWithLines({loop}, HatchIslands::alternate, {HatchFamily{0, {0, 0}, {0, 1}, {}}}, 100, lines));
    for (const HatchSegment& line : lines) {
      EXPECT_LE(std::max(std::abs(line.from.x), std::abs(line.to.x)), 2 + 1e-9);
    }
    EXPECT_GE(lines.size(), 3u);
  }
}

TEST(HatchLines, DashesStartAtTheBase) {
  std::vector<HatchSegment> lines;
  const HatchFamily dashed{0, {1, 1}, {1, 2}, {2, -1, 0, -1}};
  ASSERT_TRUE(fillWithLines({square(0, 5)}, HatchIslands::alternate, {dashed}, 100, lines));
  std::string text;
  for (const HatchSegment& line : lines) {
    char piece[64];
    snprintf(piece, sizeof piece, "%g-%g@%g ", line.from.x, line.to.x, line.from.y);
    text += piece;
  }
  EXPECT_EQ(text, "0-0@1 1-3@1 4-4@1 1-1@3 2-4@3 5-5@3 ");
}

TEST(HatchLines, TooManyAreRefused) {
  std::vector<HatchSegment> lines;
  EXPECT_FALSE(fillWithLines({square(0, 10)}, HatchIslands::alternate, {turnedAndScaled(0, 1e-9)}, 1000, lines));
  EXPECT_LE(lines.size(), 1001u);
  const HatchFamily refused[] = {
      {0, {}, {0, 1}, {0, -1e-9}},  // dots without end
      {0, {}, {1e30, 1}, {1, -1}},  // dashes that begin out of reach
      {0, {0, 1e30}, {0, 1}, {}},   // lines too
  };
  for (const HatchFamily& family : refused) {
    fillWithLines({square(0, 10)}, HatchIslands::alternate, {family}, 1000, lines);  // ends, at least
  }
}

// By the even-odd rule, as pictures show it.
TEST(HatchLoops, TextsOnlyTakeAway) {
  std::vector<HatchLoop> loops{square(0, 10), square(4, 6), square(1, 3), square(9, 12), square(20, 21), square(5, 7)};
  for (size_t i = 2; i < loops.size(); ++i) loops[i].isText = true;
  const auto isFilled = [&](double x, double y) {
    bool filled = false;
    for (const OdGePoint2dArray& polygon : filledArea(loops, 0.01)) {
      for (size_t i = 0, k = polygon.size() - 1; i < polygon.size(); k = i++) {
        const OdGePoint2d a = polygon[i], b = polygon[k];
        filled ^= (a.y <= y) != (b.y <= y) && x < a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y);
      }
    }
    return filled;
  };
  EXPECT_TRUE(isFilled(0.5, 0.5) && isFilled(8.5, 8.5));
  for (double x : {2.0, 4.5, 5.5, 6.5, 9.5, 11.0, 20.5}) EXPECT_FALSE(isFilled(x, x + 0.1)) << x;
  EXPECT_NEAR(sizeOfFilledArea(loops, HatchIslands::alternate), 100 - 4 - 4 - 1 - 3, 1e-9);
}

TEST(HatchLoops, TextsOnEachOtherLeaveOneHole) {
  std::vector<HatchLoop> loops{square(0, 10)};
  for (int i = 0; i < 60; ++i) loops.push_back(i % 3 ? square(2, 5) : square(3, 6));
  for (size_t i = 1; i < loops.size(); ++i) loops[i].isText = true;
  EXPECT_NEAR(sizeOfFilledArea(loops, HatchIslands::alternate), 100 - 9 - 9 + 4, 1e-6);
  EXPECT_LT(filledArea(loops, 0.01).size(), 10u);
}

TEST(HatchLoops, IslandsMayTouchTheirSurroundings) {
  const std::vector<HatchLoop> loops{square(0, 10), square(0, 4), square(0, 2), square(6, 10), square(8, 10)};
  EXPECT_NEAR(sizeOfFilledArea(loops, HatchIslands::alternate), 100 - 16 + 4 - 16 + 4, 1e-9);
  EXPECT_NEAR(sizeOfFilledArea(loops, HatchIslands::outer), 100 - 16 - 16, 1e-9);
}

TEST(HatchLoops, ALoopThatIsThereTwiceBoundsNothing) {
  const std::vector<HatchLoop> loops =
      withoutTwins({square(0, 10), circle({5, 5}, 4), circle({5, 5}, 1), square(2, 3), circle({5, 5}, 4)});
  EXPECT_EQ(loops.size(), 3u);
  EXPECT_NEAR(sizeOfFilledArea(loops, HatchIslands::outer), 100 - OdaPI - 1, 1e-9);
}

TEST(HatchLoops, AreaAndBox) {
  EXPECT_NEAR(circle({7, -3}, 2).area(), 4 * OdaPI, 1e-9);
  EXPECT_NEAR(circle({7, -3}, 2).box().maxPoint.y, -1, 1e-9);
  EXPECT_NEAR(square(1, 4).area(), 9, 1e-12);
}

TEST(HatchPatterns, FilesAndNames) {
  auto patterns = readHatchPatterns(
      "; remark\n*TWO, Two lines\n45, 0,0, 0,1 ; first\n+90,1,2,.5,1,.25,-.25\n\n*BAD\n1,2\nx\n0,0,0,0,0\n");
  ASSERT_EQ(patterns.size(), 2u);
  EXPECT_EQ(patterns[0].description, L"Two lines");
  ASSERT_EQ(patterns[0].families->size(), 2u);
  EXPECT_TRUE(patterns[0].families->at(1).offset == OdGeVector2d(-1, 0.5));  // turned with the lines
  EXPECT_TRUE(patterns[1].families->empty());

  auto iron = findHatchPattern(L"ansi31", true), inches = findHatchPattern(L"ANSI31", false);
  ASSERT_TRUE(iron && inches);
  EXPECT_NEAR(iron->families->at(0).offset.length(), 25.4 * inches->families->at(0).offset.length(), 1e-5);
  EXPECT_EQ(findHatchPattern(L"ISO02W100", true)->name, L"ACAD_ISO02W100");
  EXPECT_FALSE(findHatchPattern(L"NO SUCH PATTERN", true));
}
