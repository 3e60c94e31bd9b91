/*
 * Runs solids and surfaces through the operations of a drawing: combining, slicing, selecting,
 * undo, cloning and saving as DXF. The tests put entities into the fixture's drawing, change them
 * through opened handles and then compare volumes, face looks or stored data, often after reading
 * a saved file into a second database. Entities are found again there by their handle, or as the
 * first one in model space. Tests that make another database the working one set the fixture's
 * drawing again before that database goes away.
 */
#include "core/write_file.h"
#include "solids/solid3d.h"

#include "core/path.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/id_mapping.h"
#include "database/styles/material.h"
#include "entities/line.h"
#include "geometry/linear3d.h"
#include "solids/surface.h"
#include "solids/surface_construction.h"
#include "tests/entities/drawing_test.h"

namespace {

struct Solids : DrawingTest {
  void SetUp() override { setWorkingDatabase(&drawing); }
  // The solid is moved before it joins the drawing, then opened again by its id. What comes back
  // is therefore a resident of the database, open for writing as long as the caller holds it.
  Opened<OdDb3dSolid> box(double x, double y, double z, const OdGeVector3d& at = {}) {
    auto solid = std::make_unique<OdDb3dSolid>();
    solid->createBox(x, y, z);
    solid->transformBy(OdGeMatrix3d::translation(at));
    return open<OdDb3dSolid>(add(std::move(solid)), OdDb::kForWrite);
  }
  // A body that can't be measured counts as 0, which no test here expects, so the failure shows up
  // in the comparison.
  double volume(const OdDb3dSolid& solid) {
    BodyMeasures measures;
    return solid.getMassProp(measures) == eOk ? measures.volume : 0;
  }
};

// The coding is its own inverse, since 159 - (159 - c) is c: 'p', 112, becomes '/', 47, and the
// other way round. It keeps the length of a word. Only single words are passed in, so spaces need
// no thought.
std::string coded(std::string word) {  // as files write the data of bodies
  for (char& c : word) c = char(159 - c);
  return word;
}

OdDbObjectId addMaterial(OdDbDatabase& to, const OdString& name) {
  return to.getMaterialDictionary(OdDb::kForWrite)->setAt(name, std::make_unique<OdDbMaterial>())->objectId();
}

TEST_F(Solids, MassPropertiesAreAboutTheWorld) {
  BodyMeasures m;
  const auto solid = box(2, 3, 4, {1, 1, 1});
  ASSERT_EQ(solid->getMassProp(m), eOk);
  EXPECT_NEAR(m.volume, 24, 1e-9);
  // A box has no products of inertia about its own centre, so what remains is the volume times two
  // coordinates of that centre: 24 * 1 * 1.
  for (double product : m.products) EXPECT_NEAR(product, 24, 1e-6);
  // About its own centre the box has 24 * (3 * 3 + 4 * 4) / 12 = 50. Moving the axis to the origin
  // adds 24 * (1 + 1) = 48.
  EXPECT_NEAR(m.moments[0], 50 + 48, 1e-6);
}

TEST_F(Solids, CombiningEmptiesTheOther) {
  const OdDbObjectId tool = box(1, 1, 4)->objectId();
  const auto solid = box(2, 2, 2);
  {
    // The tool is opened in a block of its own, so that its handle is gone before its id is asked
    // whether the object is erased.
    const auto other = open<OdDb3dSolid>(tool, OdDb::kForWrite);
    EXPECT_EQ(solid->booleanOper(OdDb::kBoolSubtract, *other), eOk);
  }
  // Of the tool's height of 4 only 2 lie within the box, so the cut takes 1 * 1 * 2 from 8.
  EXPECT_NEAR(volume(*solid), 6, 1e-9);
  EXPECT_TRUE(tool.isErased());

  const auto beside = box(2, 2, 2, {2, 0, 0}), apart = box(1, 1, 1, {9, 0, 0});
  // Starts as true, so that a call which leaves it alone can't pass for one that found no overlap.
  bool interfere = true;
  std::unique_ptr<OdDb3dSolid> common;
  EXPECT_EQ(beside->checkInterference(*box(2, 2, 2), true, interfere, common), eOk);
  EXPECT_FALSE(interfere) << "they only touch";
  // The solid reaches from x = 1 to x = 3, so a plane at x = 9 misses it.
  EXPECT_EQ(beside->getSlice(OdGePlane({9, 0, 0}, {1, 0, 0}), true, common), eNoIntersections);
  EXPECT_EQ(beside->booleanOper(OdDb::kBoolUnite, *apart), eOk);
  OdArray<std::unique_ptr<OdDb3dSolid>> pieces;
  EXPECT_EQ(beside->separateBody(pieces), eOk);
  // The union of two bodies that don't touch is one solid with two lumps. Separating it keeps one
  // lump in the solid itself and hands out the other, hence one piece and not two.
  EXPECT_EQ(pieces.length(), 1);
  std::unique_ptr<OdDbRegion> section;
  EXPECT_EQ(solid->getSection(OdGePlane::kXYPlane, section), eOk);
  double area = 0;
  ASSERT_TRUE(section && section->getArea(area) == eOk);
  // At z = 0 the cut goes through the square hole: 2 * 2 - 1 * 1.
  EXPECT_NEAR(area, 3, 1e-9);
}

// Other programs leave out a face at times: nobody knows what such a wall holds.
TEST_F(Solids, OpenOnesAreNeitherTakenInNorPassed) {
  const auto wall = box(2, 2, 2), beam = box(9, 1, 1);
  std::vector<BodyShape> faces;
  // Five of the six faces of the box are sewn together, which leaves a shell that encloses
  // nothing.
  for (int i = 0; i < 5; ++i) faces.push_back(modeller().faceOf(wall->shape(), i));
  wall->setShape(modeller().sew(faces));
  // Both roles are tried, as the one that is changed and as the one that is taken in. A refusal
  // must leave both as they were, which the shape of the wall and the volume of the beam show
  // afterwards.
  for (const auto operation : {OdDb::kBoolUnite, OdDb::kBoolSubtract, OdDb::kBoolIntersect}) {
    EXPECT_NE(beam->booleanOper(operation, *wall), eOk);
    EXPECT_NE(wall->booleanOper(operation, *beam), eOk);
  }
  EXPECT_TRUE(wall->shape());
  EXPECT_NEAR(volume(*beam), 9, 1e-9);
  bool interfere = false;
  std::unique_ptr<OdDb3dSolid> common;
  EXPECT_NE(beam->checkInterference(*wall, false, interfere, common), eOk);
}

TEST_F(Solids, PartsAreSelectedByTheirEdges) {
  const auto solid = box(2, 2, 2);
  OdArray<int> markers;
  // Subentities count from 1, so this is the first face. Its markers are those of its four edges,
  // and each edge leads on to itself and to the two faces that meet in it.
  EXPECT_EQ(solid->getGsMarkersAtSubentPath({solid->objectId(), OdDb::kFaceSubentType, 1}, markers), eOk);
  EXPECT_EQ(markers.length(), 4);
  for (int marker : markers) {
    OdArray<OdDbFullSubentPath> edges, faces;
    EXPECT_EQ(solid->getSubentPathsAtGsMarker(OdDb::kEdgeSubentType, marker, {}, {}, edges), eOk);
    EXPECT_EQ(solid->getSubentPathsAtGsMarker(OdDb::kFaceSubentType, marker, {}, {}, faces), eOk);
    EXPECT_EQ(edges.length(), 1);
    EXPECT_EQ(faces.length(), 2);
    EXPECT_TRUE(castTo<OdDbLine>(solid->subentPtr(edges[0]).get()));
    EXPECT_TRUE(castTo<OdDbRegion>(solid->subentPtr(faces[0]).get()));
  }
  OdDbEntityArray pieces;
  EXPECT_EQ(solid->explode(pieces), eOk);
  EXPECT_EQ(pieces.length(), 6);
}

TEST_F(Solids, FilesOfEachVersionHoldThem) {
  { box(2, 3, 4, {1, 2, 3}); }
  for (OdDb::DwgVersion version : {OdDb::k2000, OdDb::k2010, OdDb::k2018}) {
    const OdString path = visiblePath(testing::TempDir() + "solids.dxf");
    ASSERT_EQ(drawing.dxfOut(path, 16, version), eOk);
    // The path of the script is relative, so the test has to run in the directory that contains
    // tests.
    EXPECT_EQ(std::system(("tests/database/audit.py " + nativePath(path)).c_str()), 0) << version;
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(path), eOk);
    int count = 0;
    for (OdDbObjectId id : open<OdDbBlockTableRecord>(back.getModelSpaceId())->newIterator()) {
      const auto solid = open<OdDb3dSolid>(id);
      ASSERT_TRUE(solid) << version;
      EXPECT_NEAR(volume(*solid), 24, 1e-6) << version;
      ++count;
    }
    EXPECT_EQ(count, 1);
  }
}

// The side at +X is red, of a material, and keeps that on its way through operations, files and other drawings.
TEST_F(Solids, FacesKeepTheirLooks) {
  const OdDbObjectId ownMaterial = addMaterial(drawing, L"Brick");
  // The position is needed besides the direction: after the cut below, the wall of the hole at x =
  // -0.5 faces +X, too. If no face fits, the default look comes back, which differs from the
  // painted one.
  const auto sideOf = [](const OdDb3dSolid& solid, double x) {
    for (const BodyParts::Face& face : modeller().parts(solid.shape()).faces) {
      if (face.isPlanar && face.plane.normal().x > 0.9 && std::abs(face.plane.pointOnPlane().x - x) < 1e-6) {
        return face.look;
      }
    }
    return PartAppearance();
  };
  const auto solid = box(2, 2, 2);
  for (int i = 1; i <= 6; ++i) {
    // Subentities count from 1, the list of parts from 0. The face is looked up afresh in each
    // pass, as setting a look goes through the solid that owns the shape.
    const BodyParts::Face& face = modeller().parts(solid->shape()).faces[size_t(i) - 1];
    if (face.plane.normal().x < 0.9) continue;
    ASSERT_EQ(solid->setSubentColor({OdDb::kFaceSubentType, i}, OdCmEntityColor::fromIndex(1)), eOk);
    ASSERT_EQ(solid->setSubentMaterial({OdDb::kFaceSubentType, i}, ownMaterial), eOk);
  }
  const PartAppearance look = sideOf(*solid, 1);
  EXPECT_EQ(look.color.colorIndex(), 1);
  // A look names its material by the number of its handle, not by an object id. Such a number has
  // a meaning only within one database.
  EXPECT_EQ(look.material, uint64_t(ownMaterial.handle()));

  solid->booleanOper(OdDb::kBoolSubtract, *box(1, 1, 4));
  // The added box spans x = -2 to -1 and meets the solid on the side opposite the painted one, so
  // the face at x = 1 stays in place through both operations.
  solid->booleanOper(OdDb::kBoolUnite, *box(1, 2, 2, {-1.5, 0, 0}));
  EXPECT_EQ(sideOf(*solid, 1), look);
  solid->transformBy(OdGeMatrix3d::translation({5, 0, 0}));
  EXPECT_EQ(sideOf(*solid, 6), look);
  std::unique_ptr<OdDb3dSolid> rest;
  // The plane crosses the painted side, so whichever half the solid keeps has a part of that side
  // at x = 6.
  ASSERT_EQ(solid->getSlice(OdGePlane({0, 0, 0.5}, {0, 0, 1}), false, rest), eOk);
  EXPECT_EQ(sideOf(*solid, 6), look);

  for (OdDb::DwgVersion version : {OdDb::k2000, OdDb::k2018}) {
    const OdString path = visiblePath(testing::TempDir() + "painted.dxf");
    ASSERT_EQ(drawing.dxfOut(path, 16, version), eOk);
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(path), eOk);
    EXPECT_EQ(sideOf(*open<OdDb3dSolid>(back.getOdDbObjectId(solid->objectId().handle())), 6), look) << version;
  }

  OdDbDatabase other;
  addMaterial(other, L"Slate");
  OdDbIdMapping mapping;
  ASSERT_EQ(other.wblockCloneObjects({solid->objectId()}, other.getModelSpaceId(), mapping), eOk);
  const auto copy = open<OdDb3dSolid>(mapping.find(solid->objectId()));
  // Cloning has to bring Brick along and make the copied faces name the handle it has in the new
  // database, not the one it had in the old.
  const OdDbObjectId theirs = other.getMaterialDictionary()->getAt(L"Brick");
  ASSERT_TRUE(copy && theirs);
  const OdString path = visiblePath(testing::TempDir() + "given.dxf");  // before anybody looks at it
  ASSERT_EQ(other.dxfOut(path, 16, OdDb::k2000), eOk);
  EXPECT_EQ(sideOf(*copy, 6).material, uint64_t(theirs.handle()));
  OdDbDatabase given(false);
  ASSERT_EQ(given.dxfIn(path), eOk);
  EXPECT_EQ(sideOf(*open<OdDb3dSolid>(given.getOdDbObjectId(copy->objectId().handle())), 6).material,
            uint64_t(theirs.handle()));
}

// Others may name what their file doesn't have: the user's next block would go along with the part.
TEST_F(Solids, OnlyMaterialsAreMaterialsOfFaces) {
  const auto solid = box(2, 2, 2);
  OdDb3dSolid bite;  // such a body also brings along its exact form
  bite.createSphere(1);
  bite.transformBy(OdGeMatrix3d::translation({1, 1, 1}));
  solid->booleanOper(OdDb::kBoolSubtract, bite);
  // Gives a look to the first face only, without asking whether the handle belongs to anything.
  // That is how the test gets names into the body which setSubentMaterial might not take.
  const auto name = [&](uint64_t handle) {
    solid->setShape(modeller().withLooks(solid->shape(), std::vector{PartAppearance{.material = handle}}, {}));
  };
  // Lies beyond the next handle to be given out, so no object has it yet. With a seed of 100 the
  // name is 150, and after reading, the seed has to be above 150, or a new object would one day
  // become the material.
  const uint64_t named = uint64_t(drawing.handseed()) + 50;
  name(named);
  const OdString path = visiblePath(testing::TempDir() + "named.dxf");
  const auto expectBack = [&](uint64_t material, const char* what) {
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(path), eOk);
    const auto same = open<OdDb3dSolid>(back.getOdDbObjectId(solid->objectId().handle()));
    EXPECT_EQ(modeller().parts(same->shape()).faces[0].look.material, material) << what;
    EXPECT_GT(uint64_t(back.handseed()), material) << what;
  };
  // The order matters: the text form is written last, and the replacement below works on the file
  // that this loop leaves behind.
  for (OdDb::DwgVersion version : {OdDb::k2018, OdDb::k2000}) {
    ASSERT_EQ(drawing.dxfOut(path, 16, version), eOk);
    expectBack(named, version == OdDb::k2018 ? "binary" : "text");
  }
  std::string text;
  ASSERT_TRUE(readFile(path, text));
  // The loop ends because the new word doesn't contain the old one. Both have 8 letters, so the
  // lengths in the file stay right.
  for (size_t at; (at = text.find(coded("material"))) != text.npos;) text.replace(at, 8, coded("whatever"));
  ASSERT_TRUE(writeFile(path, text));
  expectBack(0, "only the exact form names it");

  // This handle does belong to something, but to a line. Cloning must neither take the line along
  // as if it were a material nor keep its number in the copy.
  const OdDbObjectId line = add(std::make_unique<OdDbLine>(OdGePoint3d(), OdGePoint3d(1, 0, 0)));
  name(uint64_t(line.handle()));
  OdDbDatabase other;
  OdDbIdMapping mapping;
  ASSERT_EQ(other.wblockCloneObjects({solid->objectId()}, other.getModelSpaceId(), mapping), eOk);
  EXPECT_TRUE(mapping.find(line).isNull());
  const auto copy = open<OdDb3dSolid>(mapping.find(solid->objectId()));
  EXPECT_EQ(modeller().parts(copy->shape()).faces[0].look.material, 0u);
}

// Other programs keep more in the data of a body than this one knows.
TEST_F(Solids, MovedBodiesKeepTheirData) {
  const OdString path = fromUtf8(testing::TempDir()) + L"moved.dxf";
  // Has a side effect the test relies on: the drawing stays saved at path, and the dxfIn calls
  // below read that file. The point records are compared as text, in their order, so even a change
  // in the last digit counts.
  const auto pointsIn = [&](OdDbDatabase& saved) {  // of the bodies, as they are stored
    std::string text, line;
    EXPECT_EQ(saved.dxfOut(path, 16, OdDb::k2000), eOk);
    EXPECT_TRUE(readFile(path, text));
    std::vector<std::string> points;
    for (std::istringstream lines(text); std::getline(lines, line);)
      if (line.starts_with(coded("point"))) points.push_back(line);
    return points;
  };
  const auto firstIn = [](const OdDbDatabase& from) {
    return open<OdDbBlockTableRecord>(from.getModelSpaceId())->newIterator().objectId();
  };
  auto wedge = std::make_unique<OdDb3dSolid>();
  wedge->setShape(modeller().wedge(2, 3, 4));
  add(std::move(wedge));
  const std::vector<std::string> points = pointsIn(drawing);
  // One for each corner of the wedge.
  EXPECT_EQ(points.size(), 6);

  const OdGeMatrix3d turned = OdGeMatrix3d::rotation(1, {1, 2, 3}), larger = OdGeMatrix3d::scaling(2, {5, 0, 0});
  BodyMeasures wanted;
  OdDbDatabase moved(false);
  ASSERT_EQ(moved.dxfIn(path), eOk);
  setWorkingDatabase(&moved);
  // The steps add up, as each pass goes on with the solid the last one left. The scaling makes the
  // volume 8 times as large, and the last turn acts on a body that is already turned and scaled.
  for (const OdGeMatrix3d& matrix : {turned, larger, turned}) {  // also a body that was moved before
    {
      // The block closes the solid before the drawing is saved.
      const auto solid = open<OdDb3dSolid>(firstIn(moved), OdDb::kForWrite);
      ASSERT_EQ(solid->transformBy(matrix), eOk);
      ASSERT_EQ(solid->getMassProp(wanted), eOk);
    }
    // The stored points are still those of the unmoved wedge, so the file has to hold the movement
    // beside them. Reading it back and measuring shows that it does.
    EXPECT_EQ(pointsIn(moved), points);
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(path), eOk);
    BodyMeasures found;
    ASSERT_EQ(open<OdDb3dSolid>(firstIn(back))->getMassProp(found), eOk);
    EXPECT_NEAR(found.volume, wanted.volume, 1e-6);
    EXPECT_NEAR(found.centroid.distanceTo(wanted.centroid), 0, 1e-9);
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(found.moments[i], wanted.moments[i], 1e-5);
  }
  // The database named moved ends with this test and must not remain the working one.
  setWorkingDatabase(&drawing);
}

TEST_F(Solids, UndoBringsBackTheBody) {
  OdDbObjectId id;
  // Two steps, so that undoing one takes back the sphere but not the solid itself. The id is kept
  // outside, since the handle ends with the step.
  step([&] { id = box(2, 2, 2)->objectId(); });
  step([&] { open<OdDb3dSolid>(id, OdDb::kForWrite)->createSphere(1); });
  drawing.undoSteps(1);
  EXPECT_NEAR(volume(*open<OdDb3dSolid>(id)), 8, 1e-9);
}

// How other programs made a surface is kept, and understood, until the surface changes.
TEST_F(Solids, SurfacesOfOtherProgramsKeepTheirMaking) {
  const std::vector<BodyCurve> profile{std::make_shared<OdGeLineSeg3d>(OdGePoint3d(), OdGePoint3d(4, 0, 0))};
  auto made = std::make_unique<OdDbSurface>();
  made->setShape(modeller().extrude(modeller().wire(profile), {0, 0, 5}, 0));
  const OdResBufList groups{
      {100, L"AcDbSurface"},   {71, 6}, {72, 6}, {100, L"AcDbExtrudedSurface"}, {10, OdGePoint3d(0, 0, 5)}, {42, 0.0},
      {100, L"AcDbOfficeData"}};
  made->proxyContent().dxfName = L"EXTRUDEDSURFACE";
  // The groups describe the same extrusion as the shape does: the point of group 10 is the
  // direction, 5 along Z.
  made->proxyContent().groups = groups;
  add(std::move(made));
  for (OdDb::DwgVersion version : {OdDb::k2010, OdDb::k2018}) {
    const OdString path = fromUtf8(testing::TempDir()) + L"surface.dxf";
    ASSERT_EQ(drawing.dxfOut(path, 16, version), eOk);
    OdDbDatabase back(false);
    ASSERT_EQ(back.dxfIn(path), eOk);
    const OdDbObjectId id = open<OdDbBlockTableRecord>(back.getModelSpaceId())->newIterator().objectId();
    const auto surface = open<OdDbSurface>(id, OdDb::kForWrite);
    ASSERT_TRUE(surface);
    EXPECT_EQ(dxfNameOf(*surface), L"EXTRUDEDSURFACE");
    EXPECT_EQ(surface->proxyContent().groups, groups);
    ASSERT_TRUE(constructionOf(*surface));
    EXPECT_NEAR(constructionOf(*surface)->along.length(), 5, 1e-9);
    setWorkingDatabase(&back);
    surface->transformBy(OdGeMatrix3d::rotation(OdaPI / 2, OdGeVector3d::kXAxis));
    // The foreign record no longer fits the turned shape, so the surface goes by its plain name.
    // Its construction is still known and turns along: (0, 0, 5) becomes (0, -5, 0).
    EXPECT_EQ(dxfNameOf(*surface), L"SURFACE");
    ASSERT_TRUE(constructionOf(*surface));
    EXPECT_NEAR(constructionOf(*surface)->along.y, -5, 1e-9);
    // Comes before the end of the pass, where back is destroyed.
    setWorkingDatabase(&drawing);
  }
}

}  // namespace
