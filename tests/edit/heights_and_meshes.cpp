// What needs objects that no command makes yet: meshes, and heights of all kinds.
#include "app/command.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "edit/elevation.h"
#include "edit/exported_elevation.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/selection.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "entities/polyline3d.h"
#include "entities/ray.h"
#include "solids/polygon_mesh.h"
#include "tests/editor/command_line.h"
#include "tests/entities/sketch.h"

// Adds objects directly to the drawing and then runs editing commands on them with typed answers.
class EditedObjects : public CommandLine {
 protected:
  template <class T, class... A>
  OdDbObjectId add(A&&... arguments) {
    return lmutads::postToDb(std::make_unique<T>(std::forward<A>(arguments)...));
  }
  void run(const char* command, const wchar_t* answers) {
    type(answers);
    findRegistered<Maker<RxCommand>>(command)()->execute();
  }
};

TEST_F(EditedObjects, TakeANewHeight) {
  const OdDbObjectId level = add<OdDbLine>(OdGePoint3d(0, 0, 1), OdGePoint3d(5, 0, 1)),
                     rising = add<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(5, 0, 5)),
                     circle = add<OdDbCircle>(OdGePoint3d(0, 0, 2), OdGeVector3d::kZAxis, 1),
                     ray = add<OdDbRay>(OdGePoint3d(0, 0, 2), OdGeVector3d::kZAxis);
  HeightChanges heights;
  const auto raise = [&](OdDbObjectId id, bool byForce = false) {
    // The object is opened for this one call, so it is closed again before its sketch is taken.
    return heights.setElevation(*open<OdDbEntity>(id, OdDb::kForWrite), 3, byForce);
  };
  EXPECT_TRUE(raise(level) && raise(circle));
  // Neither lies at a single height: the line climbs and the ray points straight up. Without force
  // they are refused and stay as they are.
  EXPECT_FALSE(raise(rising) || raise(ray));
  EXPECT_EQ(sketch(open<OdDbEntity>(level).get()), "line 0,0,3 5,0,3");
  EXPECT_EQ(sketch(open<OdDbEntity>(rising).get()), "line 0,0 5,0,5");
  // Force puts both ends at the new height, so the line loses its slope.
  EXPECT_TRUE(raise(rising, true));
  EXPECT_EQ(sketch(open<OdDbEntity>(rising).get()), "line 0,0,3 5,0,3");
}

// Other modules flatten a selection; what stands upright leaves it.
TEST_F(EditedObjects, AreFlattenedForOtherModules) {
  const OdDbObjectId path = add<OdDb3dPolyline>(OdDb::k3dSimplePoly, OdGePoint3dArray{{0, 0, 0}, {5, 0, 5}, {5, 5, 9}}),
                     upright = add<OdDbCircle>(OdGePoint3d(0, 0, 2), OdGeVector3d::kXAxis, 1);
  SelectionSet set(OdDbObjectIdArray{path, upright});
  // The count covers the objects changed, and the set itself is shortened to them. The circle
  // facing along X cannot be flattened.
  EXPECT_EQ(procForChangez(set, 7), 1u);
  EXPECT_EQ(set.length(), 1);
  OdGePoint3dArray points;
  open<OdDb3dPolyline>(path)->getGripPoints(points);
  EXPECT_EQ(sketch(points), sketch(OdGePoint3dArray{{0, 0, 7}, {5, 0, 7}, {5, 5, 7}}));
}

TEST_F(EditedObjects, HaveGridsThatAreWalkedOver) {
  auto made = std::make_unique<OdDbPolygonMesh>();
  made->setMSize(4);
  made->setNSize(4);
  for (int i = 0; i < 16; ++i) {
    // Integer division gives the row and the remainder the place in it. The vertex 1,1 is
    // therefore number 1 * 4 + 1 = 5, at 10,10 before it is moved.
    made->appendVertex(std::make_unique<OdDbPolygonMeshVertex>(OdGePoint3d(i / 4 * 10, i % 4 * 10, 0)));
  }
  const OdDbObjectId id = lmutads::postToDb(std::move(made));
  // One to the right, one row up: the vertex 1,1.
  run("CKvPeditCmd", L"0,5\nEdit Right Up Move 11,12,5 eXit Mclose Smooth X\n");
  auto mesh = open<OdDbPolygonMesh>(id);
  OdGePoint3dArray points;
  mesh->getGripPoints(points);
  EXPECT_EQ(sketch(points[5]), "11,12,5") << utf8(shown);
  // Closing in one direction must leave the other open.
  EXPECT_TRUE(mesh->isMClosed() && !mesh->isNClosed());
  EXPECT_EQ(mesh->polyMeshType(), OdDb::kCubicSurfaceMesh);
}

TEST_F(EditedObjects, AreMarkedWithBlocksAlongTheCurve) {
  auto block = std::make_unique<OdDbBlockTableRecord>();
  block->setName(L"Tick");
  auto stored = curDatabase()->getBlockTable(OdDb::kForWrite)->add(std::move(block));
  stored->appendOdDbEntity(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(1, 0, 0)));
  // The definition is closed first, as the command has to open it to insert the block.
  stored.close();
  add<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(0, 12, 0));
  // No block is called None, so the name is asked for again. The empty answer accepts turning the
  // blocks along the curve, and 3 is the number of parts.
  run("CKvDivideCmd", L"0,6\nBlock\nNone\nTick\n\n3\n");
  EXPECT_TRUE(wasShown(L"None"));
  std::string places;
  auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId());
  for (OdDbObjectId id : space->newIterator()) {
    auto reference = open<OdDbBlockReference>(id);
    // The divided line is in the same space and gives null here.
    if (reference) places += sketch(reference->position()) + " turned " + std::to_string(reference->rotation()) + "; ";
  }
  EXPECT_EQ(places, "0,4 turned 1.570796; 0,8 turned 1.570796; ") << utf8(shown);
}
