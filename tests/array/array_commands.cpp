/*
 * Runs the array commands with typed answers and compares the objects they leave in the current
 * space. A command is found by its registered name, made by the factory stored there and executed
 * directly; its answers have to be typed before, as it reads them while it runs. Later tests look
 * at groups, a locked layer, an earlier selection and the service that follows the selected array.
 * Variables changed for a test are held by temporaries, which put them back.
 */
#include "app/command.h"
#include "blocks/associative_array.h"
#include "database/block_record.h"
#include "database/dictionary.h"
#include "database/group.h"
#include "database/styles/layer_record.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/groups.h"
#include "editor/selection.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "services/array_editing.h"
#include "services/palette_set.h"
#include "tests/editor/command_line.h"
#include "tests/entities/sketch.h"

class ArrayCommand : public CommandLine {
 protected:
  // A path, then a line as the source. The copies that an array leaves, back in the coordinates of the UCS.
  std::string copiesOf(const char* command, const wchar_t* answers, const OdGeMatrix3d& ucs) {
    kvedSetCurrentUCS(ucs);
    auto path = std::make_unique<OdDbPolyline>();
    for (const OdGePoint2d p : {OdGePoint2d(0, 0), OdGePoint2d(10, 0), OdGePoint2d(10, 10)}) {
      path->addVertexAt(path->numVerts(), p);
    }
    auto source = std::make_unique<OdDbLine>(OdGePoint3d(1, 2, 0), OdGePoint3d(3, 3, 0));
    path->transformBy(ucs);
    source->transformBy(ucs);
    // The order matters: the path is posted last, so "L" means the path. "ALL R L" selects both
    // and removes the path again, which leaves the line as the source, and a later "L" in the
    // answers picks the path.
    const OdDbObjectIdArray given{lmutads::postToDb(std::move(source)), lmutads::postToDb(std::move(path))};
    type(OdString(L"ALL R L\n\n") + answers + L"\n");
    findRegistered<Maker<RxCommand>>(command)()->execute();
    std::string all;
    auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId());
    for (OdDbObjectId id : space->newIterator()) {
      auto entity = open<OdDbEntity>(id, OdDb::kForWrite);
      // Brings the objects back from the UCS, so results from different systems can be compared as
      // text.
      entity->transformBy(ucs.inverse());
      if (!given.contains(id)) all += (all.empty() ? "" : " | ") + sketch(entity.get());
      // The given objects are erased along with the copies, so the next run starts in an empty
      // space.
      entity->erase();
    }
    return all;
  }
};

// What is made in a tilted UCS is what is made in the world, moved there.
TEST_F(ArrayCommand, MakesTheSameInEveryUcs) {
  // Without associativity the copies are plain entities in the space, where they can be read one
  // by one. Kept sources can be told from copies by their ids.
  const TemporaryVariable plainCopies(L"ARRAYASSOCIATIVITY", 0), keepsSources(L"DELOBJ", 0);
  // z is at right angles to x because it is a cross product with it, and z times x gives the y
  // that completes a right-handed system.
  const OdGeVector3d x = OdGeVector3d(1, 2, 0.5).normal(), z = x.crossProduct({0, 1, 3}).normal();
  const OdGeMatrix3d tilted = OdGeMatrix3d::coordSystem({10, -20, 30}, x, z.crossProduct(x), z);
  // A null in the last member means that the world's result is not written out and serves just as
  // the measure for the tilted one. In the first case the row distance -4 with a rise of 1 takes
  // 1,2 to 1,-2,1. Three items on the path of length 20 stand at its start, corner and end, and
  // the line turns with the path: 1,2 becomes 8,1 at the corner 10,0.
  struct {
    const char* command;
    const wchar_t* answers;
    const char* copies;  // where they are easy to tell
  } const cases[] = {
      {"CKvArrayRectCmd", L"COL 2 5\nR 2 -4 1\n",
       "line 1,2 3,3 | line 6,2 8,3 | line 1,-2,1 3,-1,1 | line 6,-2,1 8,-1,1"},
      {"CKvArrayRectCmd", L"COL 1 5\nR 1 4 0\nL 2 7\n", "line 1,2 3,3 | line 1,2,7 3,3,7"},
      {"CKvArrayRectCmd", L"COU 2 2\nS U 0,0 3,5\n", nullptr},
      {"CKvArrayPolarCmd", L"0,0\nI 2\n", "line 1,2 3,3 | line -1,-2 -3,-3"},
      {"CKvArrayPolarCmd", L"5,5\nI 3\nF -90\nROW 2 3 1\nROT N\n", nullptr},
      {"CKvArrayPolarCmd", L"A 0,0,1 5,5,2\nI 3\nL 2 4\n", nullptr},
      {"CKvArraypathCmd", L"L\nI 3\n", "line 1,2 3,3 | line 8,1 7,3 | line 8,11 7,13"},
      {"CKvArraypathCmd", L"L\nI 3\nT 0,0 1,1\nR 2 1 0\n", nullptr},
      {"CKvArraypathCmd", L"L\nI 3\nT N\nZ N\nB 3,3\nL 2 2\n", nullptr},
      {"CKvArraypathCmd", L"L\nM M\nI 7 2\nA N\n", "line 1,2 3,3 | line 8,2 10,3"},
  };
  for (const auto& c : cases) {
    const std::string inWorld = copiesOf(c.command, c.answers, {});
    // Two empty results would be equal as well, so a command that made nothing has to fail here.
    EXPECT_NE(inWorld, "") << utf8(c.answers);
    EXPECT_EQ(inWorld, c.copies ? c.copies : inWorld) << utf8(c.answers);
    EXPECT_EQ(copiesOf(c.command, c.answers, tilted), inWorld) << utf8(c.answers);
  }
}

TEST_F(ArrayCommand, GroupsTheCopiesOfWholeGroups) {
  OdDbObjectIdArray ids;
  for (int i = 0; i < 3; ++i) {
    ids.append(lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(0, i, 0), OdGePoint3d(5, i, 0))));
  }
  lmutads::createGroups(L"Whole", {ids[0], ids[2]}, curDatabase());
  ids.append(lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(0, 50, 0), OdGePoint3d(5, 50, 0))));
  lmutads::createGroups(L"Half", {ids[1], ids[3]}, curDatabase());
  // With PICKSTYLE 0 picking a line does not bring in the rest of its group, otherwise "Half"
  // would be selected whole too.
  const TemporaryVariable plainCopies(L"ARRAYASSOCIATIVITY", 0), picksOne(L"PICKSTYLE", 0);
  type(L"0,0 0,1 0,2\n\nR COL 2 10\nR 1 1 0\n\n");
  findRegistered<Maker<RxCommand>>("CKvNewArrayCmd")()->execute();
  std::string all;
  for (const auto& [name, id] : curDatabase()->getGroupDictionary()->entries()) {
    // Groups without a name of their own start with an asterisk; this passes over the two made
    // above.
    if (name[0] != L'*') continue;
    for (OdDbObjectId member : open<OdDbGroup>(id)->allEntityIds()) all += sketch(open<OdDbEntity>(member).get()) + " ";
    all += "| ";
  }
  EXPECT_EQ(all, "line 10,0 15,0 line 10,2 15,2 | ");  // the first item is the original, in its own
}

TEST_F(ArrayCommand, NeedsAnUnlockedCurrentLayer) {
  lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(5, 0, 0)));
  open<OdDbLayerTableRecord>(curDatabase()->clayer(), OdDb::kForWrite)->setIsLocked(true);
  for (const char* name : {"CKvNewArrayCmd", "CKvArrayRectCmd", "CKvArrayPolarCmd", "CKvArraypathCmd"}) {
    // Clears the earlier output, so the message must come from this very command.
    shown.clear();
    findRegistered<Maker<RxCommand>>(name)()->execute();
    EXPECT_TRUE(wasShown(L"not possible while the current layer is locked")) << name;
  }
}

TEST_F(ArrayCommand, TakesWhatWasSelectedBefore) {
  kvedSSSetFirst(
      OdDbObjectIdArray{lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(5, 0, 0)))});
  // The answers begin with the kind of array: the lines for selecting objects are missing, and the
  // command must not ask for them.
  type(L"PO 20,0\n\n");
  findRegistered<Maker<RxCommand>>("CKvNewArrayCmd")()->execute();
  EXPECT_FALSE(wasShown(L"Select objects"));
  SelectionSet last;
  // The array was added last, so "L" finds it.
  kvedSSGet(L"L", last);
  EXPECT_TRUE(OdDbAssocArrayActionBody::isAssociativeArray(open<OdDbEntity>(last[0].id).get()));
  EXPECT_TRUE(kvedSSGetFirst().isEmpty()) << "only ARRAYEDIT leaves an array selected";
}

TEST_F(ArrayCommand, TheEditingServiceKnowsTheOneSelectedObject) {
  const OdDbObjectIdArray ids{
      lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(0, 0, 0), OdGePoint3d(5, 0, 0))),
      lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(0, 9, 0), OdGePoint3d(5, 9, 0)))};
  auto follower = findRegistered<Maker<CKvRxObjectSet>>("CKvArrayObjSet")();
  // The follower just notes that the selection changed; the service learns of it when the pending
  // updates are processed.
  const auto select = [&](const OdDbObjectIdArray& selected) {
    kvedSSSetFirst(selected);
    follower->pickfirstModified();
    follower->processPendingUpdates();
    return CLmArrayEditing::current(true)->selectedArray();
  };
  EXPECT_EQ(select({ids[0]}), ids[0]);
  // Both lines report a change, but one of them is selected, so the service counts 1.
  for (OdDbObjectId changed : ids) follower->objectModified(nullptr, open<OdDbEntity>(changed).get());
  follower->processPendingUpdates();
  EXPECT_EQ(CLmArrayEditing::current(true)->changes(), 1);
  // With two objects selected there is no single one to edit, and the id is null.
  EXPECT_EQ(select(ids), OdDbObjectId());
}
