/*
 * Checks the entities made from boundaries: around picked points, around an existing hatch and
 * from a plain list of objects. The fixture draws into the current space and lets the builder
 * gather loops at a pick, from which the same loops can be turned into polylines or regions
 * several times. Results are compared as short texts of class and area, so one string shows the
 * number, kind, order and size of what was made.
 */
#include "boundary/boundary_objects.h"

#include "annotation/hatch.h"
#include "entities/ellipse.h"
#include "entities/text.h"
#include "solids/region.h"
#include "tests/boundary/picking.h"

namespace {

struct BoundaryObjects : Picking {
  // "class area" of each object.
  static std::string told(const OdDbObjectIdArray& ids) {
    std::string text;
    for (OdDbObjectId id : ids) {
      double area = 0;
      if (auto curve = open<OdDbCurve>(id)) curve->getArea(area);
      if (auto region = open<OdDbRegion>(id)) region->getArea(area);
      // An object that is neither a curve nor a region keeps the area 0. Four digits turn 78.5398
      // into 78.54.
      char part[60];
      std::snprintf(part, sizeof part, "%s%s %.4g", text.empty() ? "" : ", ", utf8(id.objectClass()->dxfName()).c_str(),
                    area);
      text += part;
    }
    return text;
  }
  std::string boundaries(bool asPolylines, bool light = true, bool texts = false) {
    return told(builder.createBoundaryObjects(up, 0, asPolylines, light, texts));
  }
  OdDbObjectId hatchOf(int type, const OdGePoint2dArray& points, const OdGeDoubleArray& bulges) {
    auto hatch = std::make_unique<OdDbHatch>();
    hatch->appendLoop(type, points, bulges);
    return appendEntityToCurrentSpace(std::move(hatch));
  }
};

}  // namespace

TEST_F(BoundaryObjects, RunAlongTheLoopsThatShow) {
  line(0, 10, 40, 10);
  line(0, 30, 40, 30);
  line(10, 0, 10, 40);
  line(30, 0, 30, 40);  // they cross
  circle(20, 20, 5);
  draw<OdDbText>(OdGePoint3d(12, 12, 0), L"x", OdDbObjectId(), 1);
  pick(12, 20);
  // The crossing lines enclose 20 by 20, and their overhanging ends do not count. The circle is an
  // island with its own boundary of 25 pi; it is not taken off the 400.
  EXPECT_EQ(boundaries(true), "LWPOLYLINE 400, LWPOLYLINE 78.54");
  EXPECT_EQ(boundaries(false), "REGION 400, REGION 78.54");
  EXPECT_EQ(boundaries(true, false), "POLYLINE 400, POLYLINE 78.54");
  // The third object is for the text, which counts only if asked for.
  EXPECT_EQ(builder.createBoundaryObjects(up, 0, true, true, true).length(), 3);
  EXPECT_TRUE(builder.loopsAreLinesAndArcs());
  // This takes back the pick, and its loops with it.
  builder.undoLastAdd();
  EXPECT_EQ(boundaries(true), "");
}

TEST_F(BoundaryObjects, ThatAreNoPolylinesAreTold) {
  draw<OdDbEllipse>(OdGePoint3d(50, 50, 0), up, OdGeVector3d(20, 0, 0), 0.5);
  pick(50, 50);
  EXPECT_FALSE(builder.loopsAreLinesAndArcs());
  EXPECT_EQ(boundaries(true), "");
  // Half axes of 20 and 10 give 200 pi. A region can follow the ellipse, whereas the polyline call
  // makes nothing.
  EXPECT_EQ(boundaries(false), "REGION 628.3");
}

TEST_F(BoundaryObjects, AroundAHatch) {
  // A bulge of 1 is a half circle, so two points make a disc of radius 1 around (1,0).
  const OdDbObjectId disc = hatchOf(OdDbHatch::kExternal, {{0, 0}, {2, 0}}, {1, 1});
  for (bool circles : {false, true}) {
    OdDbObjectIdArray made;
    ASSERT_TRUE(builder.recreateBoundaryAsPolylines(disc, made, true, circles));
    EXPECT_EQ(told(made), circles ? "CIRCLE 3.142" : "LWPOLYLINE 3.142");
    OdDbObjectIdArray followed;
    auto hatch = open<OdDbHatch>(disc);
    hatch->getAssocObjIds(followed);
    // On the second round the hatch must follow the circle alone and no longer the polyline made
    // before.
    EXPECT_TRUE(hatch->associative() && followed == made);
  }
  ASSERT_TRUE(builder.recreateBoundaryAsRegion(disc, true));
  OdDbObjectIdArray followed;
  open<OdDbHatch>(disc)->getAssocObjIds(followed);
  EXPECT_EQ(told(followed), "REGION 3.142");
}

TEST_F(BoundaryObjects, ForOtherModules) {
  const OdDbObjectIdArray ids{rectangle(10, 10, 10, 10), rectangle(15, 15, 10, 10), rectangle(40, 10, 5, 5),
                              circle(12, 12, 1)};
  auto made = createBoundaryFun(ids, true, false);
  ASSERT_EQ(made.size(), 2u);  // the first two squares have one outline
  double area = 0;
  castTo<OdDbCurve>(made[0].entity.get())->getArea(area);
  // Two squares of 100 share 5 by 5, so 175 remain. The circle lies within the first square and is
  // not among the sources of the outline.
  EXPECT_DOUBLE_EQ(area, 175);
  EXPECT_EQ(made[0].sources, (OdDbObjectIdArray{ids[0], ids[1]}));
  EXPECT_EQ(createBoundaryFun(ids, false, true).size(), 3u);
  EXPECT_TRUE(createBoundaryFun({}, true, true).empty());
}
