/*
 * Replaces some commands by ones that add a fixed line, so that each run puts a known object into
 * model space. The mirroring part under test is created with the fixture and adds images of what
 * chosen commands draw. The starting points of all lines, in the order they were added, then show
 * which objects got an image and where.
 */
#include "draw/mirror_drawing.h"

#include "app/module_part.h"
#include "database/block_record.h"
#include "editor/current_space.h"
#include "entities/line.h"
#include "tests/editor/command_line.h"

namespace {

struct MirrorDrawing : CommandLine {
  std::unique_ptr<ModulePart> part = findRegistered<Maker<ModulePart>>("MirrorDrawing")();
  OdDbObjectId drawn;

  MirrorDrawing() {
    command(L"LINE", 0, [this] {
      drawn = lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(0, 1, 0), OdGePoint3d(10, 2, 0)));
    });
    command(L"POLYGON", 0,
            [] { lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(0, 5, 0), OdGePoint3d(10, 5, 0))); });
  }
  // The starting points of all lines.
  OdString starts() const {
    OdString told;
    for (OdDbObjectId id : open<OdDbBlockTableRecord>(curDatabase()->getModelSpaceId())->newIterator()) {
      const OdGePoint3d start = open<OdDbLine>(id)->startPoint();
      told += formatText(L"%g,%g ", start.x, start.y);
    }
    return told;
  }
  void run(const wchar_t* name) {
    type(name);
    type(L"\n");
    runAll();
  }
};

TEST_F(MirrorDrawing, DrawsTheImageOfWhatChosenCommandsDraw) {
  run(L"LINE");
  EXPECT_EQ(starts(), L"0,1 ");
  setMirrorDrawing(true);
  run(L"LINE");
  run(L"POLYGON");
  // The first LINE came before mirroring was switched on. The second has its image across the X
  // axis, and POLYGON is not among the commands chosen at first.
  EXPECT_EQ(starts(), L"0,1 0,1 0,-1 0,5 ");
  setMirroredCommands(kMirrorPolygon);
  setMirrorPlane({OdGePoint3d(20, 0, 0), OdGeVector3d::kXAxis});
  run(L"LINE");
  run(L"POLYGON");
  // The plane at x = 20 takes the start 0,5 to 40,5, while LINE is no longer chosen.
  EXPECT_EQ(starts(), L"0,1 0,1 0,-1 0,5 0,1 0,5 40,5 ");
  setMirrorDrawing(false);
  run(L"POLYGON");
  EXPECT_EQ(starts(), L"0,1 0,1 0,-1 0,5 0,1 0,5 40,5 0,5 ");
}

TEST_F(MirrorDrawing, FollowsWhatIsChangedAndErasedOnTheWay) {
  setMirrorDrawing(true);
  command(L"CIRCLE", 0, [] {
    const auto line = [] { return std::make_unique<OdDbLine>(OdGePoint3d(0, 1, 0), OdGePoint3d(10, 2, 0)); };
    const OdDbObjectId kept = lmutads::postToDb(line()), undone = lmutads::postToDb(line());
    open<OdDbLine>(kept, OdDb::kForWrite)->setStartPoint({3, 4, 0});
    open<OdDbLine>(undone, OdDb::kForWrite)->erase();
  });
  run(L"CIRCLE");
  // The image 3,-4 belongs to the changed start, not to 0,1, and the erased line has none. So the
  // final state is what gets mirrored.
  EXPECT_EQ(starts(), L"3,4 3,-4 ");
}

}  // namespace
