/*
 * Checks how hatch loops are compared and how their curves are sorted into edge types. The two
 * helpers build loops from one curve or one text, as the comparison looks at different things for
 * each. The loops own what they hold, so the helpers hand over copies or new objects.
 */
#include <gtest/gtest.h>

#include <numbers>

#include "boundary/loop.h"
#include "database/database.h"
#include "entities/text.h"
#include "geometry/arc2d.h"
#include "geometry/linear2d.h"

namespace {

constexpr double pi = std::numbers::pi;

// The curve is copied, so a temporary one can be passed.
HatchLoopInfo loopOf(const OdGeCurve2d& curve) {
  HatchLoopInfo::Curves curves;
  curves.push_back(curve.copy());
  return {0, std::move(curves), {}};
}

HatchLoopInfo loopOf(OdDbObjectId id, const wchar_t* text) {
  return {8, std::make_unique<KeptTextBox>(id, std::make_unique<OdDbText>(OdGePoint3d(), text, OdDbObjectId(), 1))};
}

}  // namespace

TEST(HatchLoopRecord, ComparesArcsByTheirAngles) {
  const struct {
    double start, end, otherStart, otherEnd;
    bool same;
  } cases[] = {
      {-pi / 2, 0, 3 * pi / 2, 2 * pi, true},
      {0, 1, 2 * pi, 2 * pi + 1, false},  // both lie in 0 to 2 pi already
      {0, 1, 0, 1.1, false},
  };
  for (const auto& c : cases) {
    // The first case is one arc described twice, a full turn apart: -pi/2 to 0 equals 3 pi/2 to 2
    // pi.
    const HatchLoopInfo a = loopOf(OdGeCircArc2d({1, 2}, 3, c.start, c.end));
    const HatchLoopInfo b = loopOf(OdGeCircArc2d({1, 2}, 3, c.otherStart, c.otherEnd));
    EXPECT_EQ(isSameHatchLoop(a, &b), c.same) << c.start << " " << c.otherStart;
    EXPECT_TRUE(isSameHatchLoop(a, &a));
    EXPECT_FALSE(isSameHatchLoop(a, nullptr));
  }
}

TEST(HatchLoopRecord, ComparesTextsByObjectAndBox) {
  OdDbDatabase drawing;
  const OdDbObjectId one = drawing.getModelSpaceId(), other = drawing.getPaperSpaceId();  // any two objects
  // Each loop differs from the first in one respect at most: the longer text has a wider box, and
  // the last one has another object.
  const HatchLoopInfo a = loopOf(one, L"text"), same = loopOf(one, L"text"), longer = loopOf(one, L"longer text"),
                      elsewhere = loopOf(other, L"text");
  EXPECT_TRUE(isSameHatchLoop(a, &same));
  EXPECT_FALSE(isSameHatchLoop(a, &longer));
  EXPECT_FALSE(isSameHatchLoop(a, &elsewhere));
}

TEST(HatchLoopRecord, FindsShownLoopsLikeOne) {
  HatchLoopList loops;
  for (int i = 0; i < 4; ++i) {
    // The whole-number division gives 0, 0, 0, 1, so the first three loops are alike and the last
    // is not.
    loops.push_back(
        std::make_unique<HatchLoopInfo>(1, OdGePoint2dArray{{0, 0}, {double(i / 3), 1}}, OdGeDoubleArray{}));
  }
  loops[1]->isShown = false;
  OdArray<int> positions;
  // The loop that is searched for counts as well; the hidden one at 1 does not.
  EXPECT_EQ(collectSameShownLoops(loops, *loops[0], positions), 2);
  EXPECT_EQ(positions, (OdArray<int>{0, 2}));
}

TEST(HatchLoopRecord, TypesEdgesUpToTheFirstUnfitCurve) {
  HatchLoopInfo::Curves curves;
  curves.push_back(OdGeLineSeg2d({0, 0}, {1, 0}).copy());
  curves.push_back(OdGeCircArc2d({0, 0}, 1).copy());
  OdArray<int> types;
  EXPECT_TRUE(edgeTypesOfCurves(curves, types));
  curves.push_back(OdGeLine2d().copy());
  curves.push_back(OdGeLineSeg2d({0, 0}, {1, 0}).copy());
  // An endless line cannot be an edge, so the segment after it is not reached. The list from the
  // first call is replaced, else it would be 1, 2, 1, 2.
  EXPECT_FALSE(edgeTypesOfCurves(curves, types));
  EXPECT_EQ(types, (OdArray<int>{1, 2}));
}
