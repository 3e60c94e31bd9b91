// Finding entities by place, and meeting them under the cursor.
#include "entities/spatial_index.h"

#include <gtest/gtest.h>

#include "database/block_record.h"
#include "database/database.h"
#include "entities/circle.h"
#include "entities/hit.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "entities/xline.h"

namespace {
struct SpatialIndex : testing::Test {
  OdDbDatabase drawing;
  // Initialized from the drawing, which therefore has to be declared before it.
  OdDbObjectId space = drawing.getModelSpaceId();
  OdGsView view;
  SpatialIndex() { view.setView({0, 0, 1}, {0, 0, 0}, {0, 1, 0}, 102.4, 76.8); }  // a tenth of a unit is a pixel

  template <class T, class... A>
  OdDbObjectId add(A&&... arguments) {
    auto block = open<OdDbBlockTableRecord>(space, OdDb::kForWrite);
    return block->appendOdDbEntity(std::make_unique<T>(std::forward<A>(arguments)...))->objectId();
  }
  OdDbObjectId line(double x, double y) { return add<OdDbLine>(OdGePoint3d(x, y, 0), OdGePoint3d(x + 1, y + 1, 0)); }
  // Collects ids through visit, the search in the index. The set makes the order of visiting
  // irrelevant, and returning true lets the visit go on to the next entity.
  std::set<OdDbObjectId> at(double x0, double y0, double x1, double y1) {
    std::set<OdDbObjectId> found;
    visit(space, ViewPrism::window(view, {x0, y0, 0}, {x1, y1, 0}), [&](OdDbObjectId id) {
      found.insert(id);
      return true;
    });
    return found;
  }
  // Tests the true shape of one entity without the index. With crossing a touch is enough; without
  // it the whole entity has to lie in the window.
  bool meets(OdDbObjectId id, double x0, double y0, double x1, double y1, bool crossing) {
    Hit found;
    return hit(open<OdDbEntity>(id).get(), view, ViewPrism::window(view, {x0, y0, 0}, {x1, y1, 0}), crossing, found);
  }
};
using Ids = std::set<OdDbObjectId>;

// While it waits for its font the window is drawn.
class Slow : public OdDbLine {
  ODRX_CLASS(Slow, OdDbLine)
 public:
  using OdDbLine::OdDbLine;
  // Called while the index of the block is being built, it asks for that same index and for the
  // block's extents. Both have to cope with being entered again before the first call is done.
  OdResult getGeomExtents(OdGeExtents3d& extents) const override {
    EXPECT_TRUE(prepareIndex(ownerId()));
    extentsOf(ownerId());
    return OdDbLine::getGeomExtents(extents);
  }
};
ODRX_DEFINE(Slow, OdDbLine, L"SLOW")
}  // namespace

TEST_F(SpatialIndex, HoldsAllThoughOthersAskMeanwhile) {
  // The slow one stands between two plain lines, so an entity that comes after the nested request
  // is checked too.
  const OdDbObjectId a = line(0, 0), slow = add<Slow>(OdGePoint3d(0, 1, 0), OdGePoint3d(1, 1, 0)), b = line(1, 0);
  EXPECT_EQ(at(-1, -1, 2, 2), (Ids{a, slow, b}));
}

TEST_F(SpatialIndex, FollowsTheDrawing) {
  // The xline has no finite extents, so it can't be filed by a box like the others and must still
  // turn up in both windows below, which it crosses.
  const OdDbObjectId a = line(0, 0), b = line(10, 0), endless = add<OdDbXline>(OdGePoint3d(), OdGeVector3d(1, 0, 0));
  EXPECT_EQ(at(-1, -1, 2, 2), (Ids{a, endless}));
  // One step with each kind of change: b moves from 10,0 to 0,0, a is erased and c is new. Undo
  // and redo have to reach the index just as direct edits do.
  drawing.beginStep(L"TEST");
  open<OdDbLine>(b, OdDb::kForWrite)->transformBy(OdGeMatrix3d::translation({-10, 0, 0}));
  open<OdDbLine>(a, OdDb::kForWrite)->erase();
  const OdDbObjectId c = line(0, 0);
  drawing.endStep();
  EXPECT_EQ(at(-1, -1, 2, 2), (Ids{b, c, endless}));
  // Nothing may be found any more at the place that b has left.
  EXPECT_EQ(at(9, -1, 12, 2), (Ids{endless}));
  drawing.undoSteps(1);
  EXPECT_EQ(at(-1, -1, 2, 2), (Ids{a, endless}));
  drawing.redoSteps(1);
  EXPECT_EQ(at(-1, -1, 2, 2), (Ids{b, c, endless}));
}

// Against a plain search, while entities come, move and go.
TEST_F(SpatialIndex, FindsWhatASearchFinds) {
  std::vector<std::pair<OdDbObjectId, OdGePoint2d>> all;
  uint32_t seed = 1;
  // The 32-bit overflow is intended: it acts as the modulus of the generator. Dividing by 2 to the
  // 32nd gives a value from 0 up to but not including range, and the fixed seed makes each run the
  // same.
  auto random = [&](double range) { return (seed = seed * 1664525 + 1013904223) / 4294967296.0 * range; };
  for (int i = 0; i < 3000; ++i) {
    if (i % 3 == 2) {
      // Each third round moves an entity instead of adding one. Rounds 0 and 1 add, so the list is
      // never empty here, and the index stays below its size.
      auto& [id, corner] = all[size_t(random(double(all.size())))];
      const OdGePoint2d to(random(100), random(100));
      open<OdDbLine>(id, OdDb::kForWrite)->transformBy(OdGeMatrix3d::translation(OdGeVector3d(to - corner)));
      corner = to;
    } else {
      const OdGePoint2d corner(random(100), random(100));
      all.push_back({line(corner.x, corner.y), corner});
    }
    // Only each hundredth round compares, after a mixture of additions and moves.
    if (i % 100) continue;
    const double x = random(90), y = random(90), size = random(10);
    Ids expected;
    for (auto [id, p] : all) {
      // The expectation uses the box of the line, from p to p + 1 in both directions, with
      // touching edges counted. The diagonal itself may miss the window, for visit goes by boxes.
      if (p.x <= x + size && p.x + 1 >= x && p.y <= y + size && p.y + 1 >= y) expected.insert(id);
    }
    ASSERT_EQ(at(x, y, x + size, y + size), expected) << i;
  }
}

TEST_F(SpatialIndex, FindsWhatLiesBesideSomethingImmense) {
  // Next to 1e20 a double can't tell 0 from 1, so an index that sorts or divides by such extents
  // could lose the small line. The immense one itself passes at about y = x + 10, outside the
  // window, and is found by its box.
  const OdDbObjectId immense = add<OdDbLine>(OdGePoint3d(-30, -20, 0), OdGePoint3d(1e20, 1e20, 0));
  const OdDbObjectId a = line(0, 0);
  EXPECT_EQ(at(-1, -1, 2, 2), (Ids{immense, a}));
}

TEST_F(SpatialIndex, WindowsAndCrossings) {
  const OdDbObjectId circle = add<OdDbCircle>(OdGePoint3d(0, 0, 0), OdGeVector3d(0, 0, 1), 5.0);
  // Corners of the window, then whether the circle is expected when crossing and when it has to be
  // inside. In the last row the nearest corner, 4,4, is 5.66 from the center and so outside the
  // radius of 5.
  const std::tuple<double, double, double, double, bool, bool> windows[] = {
      {-6, -6, 6, 6, true, true},    // around it
      {4, -1, 6, 1, true, false},    // over its edge
      {-1, -1, 1, 1, false, false},  // in its empty middle
      {4, 4, 6, 6, false, false},    // in the corner of its box
  };
  for (auto [x0, y0, x1, y1, crossing, inside] : windows) {
    EXPECT_EQ(meets(circle, x0, y0, x1, y1, true), crossing) << x0;
    EXPECT_EQ(meets(circle, x0, y0, x1, y1, false), inside) << x0;
  }
  Hit found;
  // The first path runs from x = -9 to -4 and cuts the circle at -5. The second stays within it
  // and never meets the curve.
  const OdGePoint3d through[] = {{-9, 0, 0}, {-4, 0, 0}}, within[] = {{-1, 0, 0}, {1, 1, 0}};
  EXPECT_TRUE(hit(open<OdDbEntity>(circle).get(), view, ViewPrism::over(view, through, true), true, found));
  EXPECT_FALSE(hit(open<OdDbEntity>(circle).get(), view, ViewPrism::over(view, within, true), true, found));
}

TEST_F(SpatialIndex, FindsWhatAClippingPlaneCuts) {
  const OdDbObjectId upright = add<OdDbLine>(OdGePoint3d(0, 0, -100), OdGePoint3d(0, 0, 100));
  // Seen at 45 degrees the ends appear about 70.7 from the middle, but half of the view is only
  // 51.2 wide. The upper end also lies in front of the clipping plane, so the line must be found
  // by the part between.
  view.setView({1, 0, 1}, {0, 0, 0}, {0, 1, 0}, 102.4, 76.8);  // from aside: the ends lie out of sight
  view.frontClip = 10;
  EXPECT_EQ(at(-1, -1, 1, 1), Ids{upright});
}

TEST_F(SpatialIndex, NearestEntityAndItsSegment) {
  auto polyline = std::make_unique<OdDbPolyline>();
  for (OdGePoint2d p : {OdGePoint2d(0, 0), {10, 0}, {10, 10}}) polyline->addVertexAt(polyline->numVerts(), p);
  OdDbObjectId id =
      open<OdDbBlockTableRecord>(space, OdDb::kForWrite)->appendOdDbEntity(std::move(polyline))->objectId();
  const OdDbObjectId other = add<OdDbLine>(OdGePoint3d(10.4, 0, 0), OdGePoint3d(10.4, 10, 0));
  Hit found;
  // The aperture is 0.1 from the polyline at x = 10 and 0.3 from the line at 10.4, so the polyline
  // wins. From 10.3 the distances are 0.3 and 0.1, and the line does.
  EXPECT_EQ(entityAt(space, view, ViewPrism::aperture(view, {10.1, 5, 0}, 5), found), id);
  // Segments count from 1: the second runs from 10,0 to 10,10.
  EXPECT_EQ(found.marker, 2);
  EXPECT_TRUE(found.point.isEqualTo({10, 5, 0}, OdGeTol(1e-9)));
  EXPECT_EQ(entityAt(space, view, ViewPrism::aperture(view, {10.3, 5, 0}, 5), found), other);
  EXPECT_TRUE(entityAt(space, view, ViewPrism::aperture(view, {5, 5, 0}, 5), found).isNull());
}
