// Polylines whose vertices are objects of the drawing.
#include "database/id_mapping.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "geometry/curve3d.h"
#include "tests/entities/drawing_test.h"

namespace {
using StoredPolylines = DrawingTest;

const OdGePoint3dArray bend{{0, 0, 0}, {4, 0, 0}, {4, 4, 0}};
}  // namespace

TEST_F(StoredPolylines, VerticesAreObjectsOfTheirOwn) {
  const OdDbObjectId id = add(std::make_unique<OdDb2dPolyline>(OdDb::k2dSimplePoly, bend));
  auto polyline = open<OdDb2dPolyline>(id, OdDb::kForWrite);
  const OdArray<OdDb2dVertex*> vertices = polyline->vertices();
  ASSERT_EQ(vertices.size(), 3u);
  // The owner of a vertex is its polyline, but the block it lies in is that of the polyline.
  EXPECT_EQ(vertices[1]->ownerId(), id);
  EXPECT_EQ(vertices[1]->blockId(), drawing.getModelSpaceId());
  polyline->setColorIndex(3);
  // A property set on the polyline reaches the vertices as well, through the pointers fetched
  // before the change.
  EXPECT_EQ(vertices[1]->colorIndex(), 3);
  // The clone isn't in a drawing and still has to carry its vertices.
  EXPECT_EQ(sketch(cloneOf(*polyline).get()), "poly2d 0,0 4,0 4,4");
}

TEST_F(StoredPolylines, EachStepIsUndone) {
  OdDbObjectId id;
  step([&] { id = add(std::make_unique<OdDb3dPolyline>(OdDb::k3dSimplePoly, bend)); });
  const std::string original = show(id);
  // Each row is a change and the text expected after it, counted from the original shape and not
  // from the row before.
  const std::pair<std::function<void()>, std::string> steps[] = {
      {[&] {
         open<OdDb3dPolyline>(id, OdDb::kForWrite)
             ->appendVertex(std::make_unique<OdDb3dPolylineVertex>(OdGePoint3d(0, 9, 9)));
       },
       "poly3d 0,0 4,0 4,4 0,9,9"},
      {[&] {
         auto polyline = open<OdDb3dPolyline>(id, OdDb::kForWrite);
         // Takes out 4,0, so closing joins the remaining two points.
         polyline->removeVertex(polyline->vertices()[1]);
         polyline->makeClosed();
       },
       "poly3d 0,0 4,4 closed"},
      {[&] {
         open<OdDb3dPolyline>(id, OdDb::kForWrite)->transformBy(OdGeMatrix3d::translation({1, 0, 0}));
       },
       "poly3d 1,0 5,0 5,4"},
      {[&] {  // what a jig does at its end: all of another polyline comes over
         // Four vertices replace three, so undo has to remove an object as well as restore the old
         // points.
         const OdDb3dPolyline other(OdDb::k3dSimplePoly, {{7, 7, 7}, {8, 8, 8}, {9, 9, 9}, {1, 1, 1}});
         open<OdDb3dPolyline>(id, OdDb::kForWrite)->copyFrom(&other);
       },
       "poly3d 7,7,7 8,8,8 9,9,9 1,1,1"},
  };
  for (const auto& [change, expected] : steps) {
    step(change);
    EXPECT_EQ(show(id), expected);
    drawing.undoSteps(1);
    EXPECT_EQ(show(id), original);
    drawing.redoSteps(1);
    EXPECT_EQ(show(id), expected);
    // The second undo brings back the original, from which the next row starts.
    drawing.undoSteps(1);
  }
}

TEST_F(StoredPolylines, ChangesKindAndBack) {
  auto bow = std::make_unique<OdDbPolyline>();
  bow->addVertexAt(0, {0, 0}, 1, 0.5, 0.5);
  bow->addVertexAt(1, {2, 0});
  bow->setElevation(7);
  const OdDbObjectId id = add(std::move(bow));
  const std::string original = show(id);
  // Counted before the first conversion, while the polyline is still a single object without
  // stored vertices.
  const int objects = drawing.approxNumObjects();
  step([&] { EXPECT_EQ(convertTo2dPolyline(id), eOk); });
  // The object is replaced under the same id, so whatever refers to the polyline stays valid.
  EXPECT_EQ(id.objectClass(), OdDb2dPolyline::desc());
  EXPECT_EQ(open<OdDb2dPolyline>(id)->vertices().size(), 2u);
  step([&] { EXPECT_EQ(convertToLightweight(id), eOk); });
  EXPECT_EQ(show(id), original);
  EXPECT_EQ(drawing.approxNumObjects(), objects);  // no vertex is left behind
  // Undoing the way back has to bring the erased vertices to life again, not only the polyline.
  drawing.undoSteps(1);
  EXPECT_EQ(open<OdDb2dPolyline>(id)->vertices().size(), 2u);
}

TEST_F(StoredPolylines, CopiesBringTheirVertices) {
  const OdDbObjectId id = add(std::make_unique<OdDb2dPolyline>(OdDb::k2dCubicPoly, bend));
  OdDbDatabase other;
  // Each copy needs its own map, since both start from the same source id.
  OdDbIdMapping within, across;
  ASSERT_EQ(drawing.deepCloneObjects({id}, drawing.getModelSpaceId(), within), eOk);
  ASSERT_EQ(other.wblockCloneObjects({id}, other.getModelSpaceId(), across), eOk);
  for (const OdDbObjectId copy : {within.find(id), across.find(id)}) {
    auto polyline = open<OdDb2dPolyline>(copy);
    ASSERT_TRUE(polyline);
    EXPECT_EQ(sketch(polyline.get()), show(id));
    // A vertex that still named the original as its owner would belong to the wrong polyline, or
    // to one in another drawing.
    for (const OdDb2dVertex* vertex : polyline->vertices()) EXPECT_EQ(vertex->ownerId(), copy);
  }
  open<OdDbEntity>(id, OdDb::kForWrite)->erase();
  // The original is erased by now, but the copy keeps its own 3 control points and the 17 vertices
  // of the curve drawn from them.
  EXPECT_EQ(open<OdDb2dPolyline>(within.find(id))->vertices().size(), 3u + 17);
}

TEST_F(StoredPolylines, FitAndStraighten) {
  const OdDbObjectId id = add(std::make_unique<OdDb2dPolyline>(OdDb::k2dSimplePoly, bend));
  auto polyline = open<OdDb2dPolyline>(id, OdDb::kForWrite);
  const std::string original = sketch(polyline.get());

  polyline->curveFit();
  // A fitted curve passes through the given points, unlike the spline form further down.
  for (const OdGePoint3d& vertex : bend) EXPECT_TRUE(polyline->getGeCurve()->isOn(vertex));
  const auto shape = polyline->shape();
  // Each of the two segments becomes a pair of arcs with a new vertex between them: 3 + 2 = 5.
  ASSERT_EQ(shape.vertices.size(), 5u);
  // No corner is left: each arc goes on in the direction in which the one before it ends.
  for (int vertex = 1; vertex < 4; ++vertex) {
    OdGeVector3d before, behind;
    // The direction just before the vertex belongs to the arc that ends there, the one at the
    // vertex to the arc that starts.
    polyline->getFirstDeriv(vertex - 1e-7, before);
    polyline->getFirstDeriv(vertex, behind);
    EXPECT_LT(before.angleTo(behind), 1e-5);
  }
  // The cubic form leaves the middle point aside but still has to begin and end at the outer ones.
  polyline->convertToPolyType(OdDb::k2dCubicPoly);
  OdGePoint3d start, end;
  polyline->getStartPoint(start);
  polyline->getEndPoint(end);
  EXPECT_EQ(start, bend.first());
  EXPECT_EQ(end, bend.last());
  // Has to drop the vertices that both forms added, so that the text is that of the three original
  // points.
  EXPECT_EQ(polyline->straighten(), eOk);
  EXPECT_EQ(sketch(polyline.get()), original);
}
