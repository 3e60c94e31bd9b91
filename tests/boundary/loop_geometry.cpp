/*
 * Checks the conversions between the plane curves of a loop and the drawing: edges chained to a
 * polyline or turned into single entities, loops written to a hatch and read back, and texts
 * tested against a loop. curvesOf and loopOf put the loops together by hand, so no test has to
 * find a loop first. The fixture opens a document for each test, because some of them append
 * entities to its current space and compare ids.
 */
#include "boundary/loop_geometry.h"

#include <gtest/gtest.h>

#include "annotation/hatch.h"
#include "app/command_services.h"
#include "boundary/picked_loops.h"
#include "database/database.h"
#include "editor/document.h"
#include "entities/ellipse.h"
#include "entities/polyline.h"
#include "entities/text.h"
#include "geometry/arc2d.h"
#include "geometry/ellipse2d.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"
#include "solids/region.h"

namespace {

const OdGeVector3d up(0, 0, 1);
using Curves = HatchLoopInfo::Curves;

// Copies each curve, so the arguments may be temporaries. The fold over the comma keeps their
// order, which becomes the order of the edges.
template <class... Curve>
Curves curvesOf(const Curve&... curve) {
  Curves curves;
  (curves.append(curve.copy()), ...);
  return curves;
}
OdGeLineSeg2d segment(double x1, double y1, double x2, double y2) { return {{x1, y1}, {x2, y2}}; }
HatchLoopInfo loopOf(int type, Curves curves) {
  OdArray<int> types;
  // Reads the curves, so it has to run before they are moved into the result.
  edgeTypesOfCurves(curves, types);
  return {type, std::move(curves), types};
}

struct LoopGeometry : testing::Test {
  LoopGeometry() { kvDocManagerPtr()->open(std::make_unique<OdDbDatabase>(), L"Test"); }
  ~LoopGeometry() override { kvDocManagerPtr()->close(kvDocManagerPtr()->curDocument()); }
};

}  // namespace

// Edges have to be turned round where they don't follow on: the first case runs from (4, 0) to (0,
// 0) and then starts at (4, 0) again. The reversed arc starts at (0, 0), just like its chord. A
// circle becomes two half circles, an ellipse has no polyline form, and a circle beside a line is
// no single chain.
TEST_F(LoopGeometry, ChainsEdgesToPolylines) {
  const struct {
    const char* what;
    Curves curves;
    int vertices;  // 0: no polyline
    // 0 stands for an open polyline as well as for none, since only a closed one is measured.
    double area;
  } cases[] = {
      {"in mixed directions",
       curvesOf(segment(4, 0, 0, 0), segment(4, 0, 4, 3), segment(0, 3, 4, 3), segment(0, 3, 0, 0)), 4, 12},
      {"with an arc, the wrong way round",
       curvesOf(segment(0, 0, 2, 0), OdGeCircArc2d({1, 0}, 1, 0, OdaPI).reverseParam()), 2, OdaPI / 2},
      {"a circle", curvesOf(OdGeCircArc2d({1, 1}, 2)), 2, 4 * OdaPI},
      {"a single line", curvesOf(segment(0, 0, 4, 0)), 2, 0},
      {"an ellipse", curvesOf(OdGeEllipArc2d({0, 0}, {1, 0}, {0, 1}, 2, 1)), 0, 0},
      {"a circle beside a line", curvesOf(OdGeCircArc2d({1, 1}, 2), segment(0, 0, 4, 0)), 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto polyline = buildPolylineFromCurves2d(c.curves, up, 5);
    ASSERT_EQ(polyline ? polyline->numVerts() : 0, c.vertices);
    double area = 0;
    if (polyline && polyline->isClosed()) polyline->getArea(area);
    EXPECT_NEAR(area, c.area, 1e-9);
    // 5 is the elevation passed in; without a polyline this check passes by itself.
    EXPECT_EQ(polyline ? polyline->elevation() : 5, 5);
  }
}

TEST_F(LoopGeometry, EdgesBecomeEntitiesOfThePlane) {
  const OdGeVector3d normal = OdGeVector3d(1, -2, 3).normal();
  // Works from right to left: first 7 along the plane's own z axis, then the turn into the world.
  // The other way round, the shift would follow the world's z axis.
  const OdGeMatrix3d toWorld = OdGeMatrix3d::planeToWorld(normal) * OdGeMatrix3d::translation({0, 0, 7});
  // An arc run backwards. The elliptical arc below is clockwise too, as its second axis (1, 0)
  // lies to the right of its first, (0, 1).
  OdGeCircArc2d clockwise({1, 2}, 3, 0.5, 2);
  clockwise.reverseParam();
  const Curves curves = curvesOf(
      segment(0, 0, 4, 1), clockwise, OdGeCircArc2d({1, 2}, 3), OdGeEllipArc2d({1, 1}, {0, 1}, {1, 0}, 4, 2, 0.3, 4),
      OdGeNurbCurve2d(2, OdGeKnotVector({0, 0, 0, 1, 1, 1}), OdGePoint2dArray{{0, 0}, {2, 5}, {4, 0}}));
  for (const auto& curve : curves) {
    const auto entity = curve2dToDbCurve(*curve, normal, 7);
    ASSERT_TRUE(entity);
    OdGePoint2dArray points;
    // Five points of each curve, lifted into the world, have to lie on the entity. This shows that
    // the entity covers the curve, not that both end at the same points.
    curve->getSamplePoints(5, points);
    for (OdGePoint2d p : points) {
      OdGePoint3d nearest;
      EXPECT_EQ(entity->getClosestPointTo(toWorld * OdGePoint3d(p), nearest), eOk);
      EXPECT_TRUE(nearest.isEqualTo(toWorld * OdGePoint3d(p), OdGeTol(1e-8))) << int(curve->type());
    }
  }
}

TEST_F(LoopGeometry, HatchesGiveTheirLoopsBack) {
  OdDbHatch hatch;
  hatch.setAssociative(true);
  // Stays without vertices, since only its id is used.
  const OdDbObjectId wall = appendEntityToCurrentSpace(std::make_unique<OdDbPolyline>());
  HatchLoopInfo room = loopOf(OdDbHatch::kExternal | OdDbHatch::kDerived,
                              curvesOf(segment(0, 0, 4, 0), segment(4, 0, 4, 3), segment(4, 3, 0, 0)));
  room.seedPoint = {3, 1};
  room.boundaryIds = {wall};
  HatchLoopInfo pond = loopOf(OdDbHatch::kOutermost, curvesOf(OdGeEllipArc2d({3, 1}, {1, 0}, {0, 1}, 0.5, 0.2)));
  HatchLoopInfo stroke = loopOf(OdDbHatch::kDefault, curvesOf(segment(0, 0, 1, 1)));
  stroke.isClosed = false;
  for (const HatchLoopInfo* loop : {&pond, &stroke}) EXPECT_TRUE(appendLoopToHatch(*loop, hatch));
  KeepBoundary keep = KeepBoundary::kExisting;
  OdDbObjectIdArray ids;
  // Index 0 puts the room before the two loops already there, so the order is room, pond, stroke.
  // With kExisting the ids of the loop itself come back.
  EXPECT_TRUE(appendLoopToHatch(room, hatch, nullptr, 0, keep, ids));
  EXPECT_EQ(ids, OdDbObjectIdArray{wall});

  const auto first = hatchLoopToInfo(hatch, 0), second = hatchLoopToInfo(hatch, 1), third = hatchLoopToInfo(hatch, 2);
  EXPECT_EQ(first->loopType, OdDbHatch::kExternal | OdDbHatch::kDerived | OdDbHatch::kPolyline);
  // Three edges give four vertices, as the first one is repeated at the end.
  EXPECT_EQ(first->vertices.length(), 4);
  EXPECT_TRUE(first->seedPoint == OdGePoint2d(3, 1));
  EXPECT_EQ(first->boundaryIds, OdDbObjectIdArray{wall});
  EXPECT_TRUE(sameEdgeCurves(second->curves, pond.curves));
  EXPECT_FALSE(third->isClosed);
  // An index past the last loop gives null.
  EXPECT_EQ(hatchLoopToInfo(hatch, 3), nullptr);
  removeAllHatchLoops(hatch);
  EXPECT_EQ(hatch.numLoops() + hatch.numSeedPoints(), 0);
}

// The hatch follows a new polyline, a region where there can't be one, or nothing.
TEST_F(LoopGeometry, NewBoundariesAreKept) {
  CKvHatchLoopBuilder builder(false);
  const int derived = OdDbHatch::kExternal | OdDbHatch::kDerived;
  HatchLoopInfo square = loopOf(derived, curvesOf(segment(0, 0, 4, 0), segment(4, 0, 4, 3), segment(4, 3, 0, 0)));
  HatchLoopInfo oval = loopOf(derived, curvesOf(OdGeEllipArc2d({0, 0}, {1, 0}, {0, 1}, 2, 1)));
  HatchLoopInfo unseen = loopOf(derived, curvesOf(OdGeEllipArc2d({0, 0}, {1, 0}, {0, 1}, 2, 1)));
  // Only the oval gets display entities. The unseen loop has the same curves without them, and
  // that alone decides between a region and nothing.
  oval.displayIds = builder.createLoopBoundaryEntities(oval, up, 0, false);
  OdDbHatch hatch;
  hatch.setAssociative(true);
  // Goes into appendLoopToHatch and comes back changed: where the wanted kind can't be made, it
  // drops to what was possible and stays there for the next loop. The steps therefore build on
  // each other, and their order matters.
  KeepBoundary keep = KeepBoundary::kNewPolyline;
  const struct {
    const HatchLoopInfo& loop;
    const OdRxClass* made;
    KeepBoundary next;
  } steps[] = {{square, OdDbPolyline::desc(), KeepBoundary::kNewPolyline},
               {oval, OdDbRegion::desc(), KeepBoundary::kNewRegion},
               {unseen, nullptr, KeepBoundary::kExisting}};
  for (const auto& step : steps) {
    OdDbObjectIdArray ids, followed;
    // -1 adds the loop at the end, where numLoops() - 1 finds it below.
    EXPECT_TRUE(appendLoopToHatch(step.loop, hatch, &builder, -1, keep, ids));
    EXPECT_EQ(ids.isEmpty() ? nullptr : ids[0].objectClass(), step.made);
    hatch.getAssocObjIdsAt(hatch.numLoops() - 1, followed);
    EXPECT_EQ(followed, ids);
    EXPECT_EQ(int(keep), int(step.next));
  }
}

TEST_F(LoopGeometry, TextsLieInALoopWithAnyPart) {
  const KeptTextBox text({}, std::make_unique<OdDbText>(OdGePoint3d(0, 0, 0), L"A long text", OdDbObjectId(), 1));
  auto box = [](double x1, double y1, double x2, double y2) {
    return curvesOf(segment(x1, y1, x2, y1), segment(x2, y1, x2, y2), segment(x2, y2, x1, y2), segment(x1, y2, x1, y1));
  };
  EXPECT_EQ(textBoundaryEdges(text, up).length(), 4);
  EXPECT_TRUE(textInsideLoop(text, up, box(-5, -5, 50, 5)));
  EXPECT_TRUE(textInsideLoop(text, up, box(-5, -5, 1, 5))) << "its beginning";
  // The box holds neither end of the text, so a test of the text's corners alone would miss it.
  EXPECT_TRUE(textInsideLoop(text, up, box(2, -5, 3, 5))) << "its middle";
  // Starts at y = 2, above a text of height 1 that stands on y = 0.
  EXPECT_FALSE(textInsideLoop(text, up, box(0, 2, 50, 5)));
}
