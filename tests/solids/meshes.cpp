/*
 * Tests meshes by what they explode into, how far they extend and how they look. A small hill of 4
 * × 4 points serves for closing, smoothing and undo, since its heights and face counts are easily
 * worked out by hand. The last test draws several kinds of meshes and a solid before and after a
 * change, to catch pictures that reuse outdated faces.
 */
#include "entities/face.h"
#include "entities/picture.h"
#include "geometry/curve3d.h"
#include "solids/polyface_mesh.h"
#include "solids/polygon_mesh.h"
#include "solids/solid3d.h"
#include "solids/sub_d_mesh.h"
#include "tests/entities/drawing_test.h"

namespace {
using Meshes = DrawingTest;

// 4 × 4 points one unit apart, those in the middle raised to 3.
std::unique_ptr<OdDbPolygonMesh> hill() {
  auto mesh = std::make_unique<OdDbPolygonMesh>();
  mesh->setMSize(4);
  mesh->setNSize(4);
  for (int i = 0; i < 16; ++i) {
    const int x = i / 4, y = i % 4;
    // The remainder by 3 is 0 at 0 and 3, the rim, so that just the four points with x and y of 1
    // or 2 are raised.
    const bool inside = x % 3 && y % 3;
    mesh->appendVertex(std::make_unique<OdDbPolygonMeshVertex>(OdGePoint3d(x, y, inside ? 3 : 0)));
  }
  return mesh;
}

OdGeExtents3d box(const OdDbEntity& entity) {
  OdGeExtents3d extents;
  EXPECT_EQ(entity.getGeomExtents(extents), eOk);
  return extents;
}

size_t pieces(const OdDbEntity& entity) {
  OdDbEntityArray faces;
  entity.explode(faces);
  return faces.size();
}
}  // namespace

TEST_F(Meshes, AGridIsClosedAndSmoothed) {
  auto mesh = hill();
  // Four points in a row span 3 faces, or 4 once the row is closed: 3 · 3, then 3 · 4, then 4 · 4.
  EXPECT_EQ(pieces(*mesh), 9u);
  mesh->makeNClosed();
  EXPECT_EQ(pieces(*mesh), 12u);
  mesh->makeMClosed();
  EXPECT_EQ(pieces(*mesh), 16u);
  mesh->makeMOpen();
  mesh->makeNOpen();

  // A Bezier patch touches its corners; its middle is a weighted mean: 3 · (3/8 + 3/8)².
  ASSERT_EQ(mesh->convertToPolyMeshType(OdDb::kBezierSurfaceMesh), eOk);
  EXPECT_EQ(pieces(*mesh), 18u * 18u);
  // At the middle of a cubic the four weights are 1/8, 3/8, 3/8 and 1/8. Only the inner two meet
  // raised points, in both directions, which gives 3 · 0.75 · 0.75 = 1.6875.
  EXPECT_NEAR(box(*mesh).maxPoint.z, 3 * 0.75 * 0.75, 1e-9);
  EXPECT_NEAR(box(*mesh).maxPoint.x, 3, 1e-9);
  ASSERT_EQ(mesh->straighten(), eOk);
  // Smoothing keeps the 16 points that it started from, so straightening brings back the full
  // height of 3.
  EXPECT_EQ(mesh->vertices().size(), 16u);
  EXPECT_EQ(box(*mesh).maxPoint.z, 3);
}

TEST_F(Meshes, ChangesOfAStoredOneAreUndone) {
  OdDbObjectId id;
  step([&] { id = add(hill()); });
  const auto height = [&] { return box(*open<OdDbPolygonMesh>(id)).maxPoint.z; };
  // Each change is a step of its own. Undoing two of the three takes back the move and the
  // smoothing but leaves the mesh itself in the drawing.
  step([&] { open<OdDbPolygonMesh>(id, OdDb::kForWrite)->convertToPolyMeshType(OdDb::kCubicSurfaceMesh); });
  step([&] { open<OdDbPolygonMesh>(id, OdDb::kForWrite)->transformBy(OdGeMatrix3d::translation({0, 0, 5})); });
  const double smooth = height();
  // With four points each way, the cubic surface has the same middle as a Bezier patch, 1.6875,
  // here raised by 5.
  EXPECT_NEAR(smooth, 5 + 3 * 0.75 * 0.75, 1e-9);
  drawing.undoSteps(2);
  EXPECT_EQ(height(), 3);
  EXPECT_EQ(pieces(*open<OdDbPolygonMesh>(id)), 9u);
  drawing.redoSteps(2);
  EXPECT_EQ(height(), smooth);
}

TEST_F(Meshes, FacesShareVertices) {
  OdDbPolyFaceMesh mesh;
  for (OdGePoint3d p : {OdGePoint3d(0, 0, 0), {2, 0, 0}, {2, 2, 0}, {0, 2, 1}})
    mesh.appendVertex(std::make_unique<OdDbPolyFaceMeshVertex>(p));
  // Vertices count from 1, and a minus sign hides the edge that starts at that vertex.
  mesh.appendFaceRecord(std::make_unique<OdDbFaceRecord>(1, 2, -3));  // the edge from 3 to 1 is invisible
  mesh.appendFaceRecord(std::make_unique<OdDbFaceRecord>(-1, 3, 4));
  mesh.appendFaceRecord(std::make_unique<OdDbFaceRecord>(1, 2, 9));  // a vertex that is not there
  OdArray<std::unique_ptr<OdGeCurve3d>> edges;
  mesh.addBoundaries(edges, false);
  // What remains are 1-2, 2-3, 3-4 and 4-1; both faces hide the edge between 1 and 3.
  EXPECT_EQ(edges.size(), 4u);  // the one from 1 to 2 counts once
  OdDbEntityArray faces;
  ASSERT_EQ(mesh.explode(faces), eOk);
  const auto* first = castTo<OdDbFace>(faces[0].get());
  ASSERT_TRUE(first);
  EXPECT_TRUE(first->isEdgeVisibleAt(0) && first->isEdgeVisibleAt(1));
  // The triangle fills the four places of a face, so its closing edge from 3 to 1 is the last one,
  // at 3 and not at 2.
  EXPECT_FALSE(first->isEdgeVisibleAt(3));
}

// Pictures keep much of what they found out about faces.
TEST_F(Meshes, PicturesForgetFacesThatHaveChanged) {
  using Made = std::unique_ptr<OdDbEntity>;
  const auto ball = [](int level) {
    auto mesh = std::make_unique<OdDbSubDMesh>();
    mesh->setSphere(2, 8, 6, level);
    return mesh;
  };
  const std::function<Made()> kinds[] = {[&]() -> Made { return hill(); }, [&]() -> Made { return ball(0); },
                                         [&]() -> Made { return ball(2); },
                                         [&]() -> Made {
                                           auto solid = std::make_unique<OdDb3dSolid>();
                                           solid->createFrustum(3, 1, 1, 1);
                                           return solid;
                                         }};
  for (const OdGsView::RenderMode mode : {OdGsView::kHiddenLine, OdGsView::kGouraudShadedWithWireframe}) {
    const auto picture = [&](const Made& entity) {
      OdGsView view;
      view.setView({5, -8, 6}, {1, 1, 1}, OdGeVector3d::kZAxis, 10, 10);
      view.setMode(mode);
      return drawPicture(view, {entity.get()}, 100, 100, 0xFF000000).argb;
    };
    for (const auto& make : kinds) {
      // One entity is drawn before the change, its twin is not. Afterwards both must give the same
      // pixels; a difference would mean that something found out earlier was used again.
      const Made shown = make(), fresh = make();
      const auto before = picture(shown);
      for (const Made& one : {std::ref(shown), std::ref(fresh)})
        one->transformBy(OdGeMatrix3d::rotation(1, {1, 1, 0}) * OdGeMatrix3d::scaling(1.3));
      EXPECT_NE(picture(shown), before);
      EXPECT_EQ(picture(shown), picture(fresh));
    }
  }
}
