// The commands that change objects take those that were selected before, without asking; locked ones are left out.
#include "app/command.h"
#include "database/block_record.h"
#include "database/styles/layer_record.h"
#include "editor/current_space.h"
#include "editor/selection.h"
#include "entities/line.h"
#include "tests/editor/command_line.h"
#include "tests/entities/sketch.h"

class PickedFirst : public CommandLine {
 protected:
  OdDbObjectId addLine(double y, const wchar_t* layer = L"0") {
    return lmutads::postToDb(std::make_unique<OdDbLine>(OdGePoint3d(1, y, 0), OdGePoint3d(3, y, 0)), layer);
  }
  std::string drawing() {
    std::string all;
    auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId());
    for (OdDbObjectId id : space->newIterator()) all += (all.empty() ? "" : " | ") + sketch(open<OdDbEntity>(id).get());
    return all;
  }
};

TEST_F(PickedFirst, IsWhatCommandsChange) {
  auto locked = std::make_unique<OdDbLayerTableRecord>();
  locked->setName(L"Fixed");
  locked->setIsLocked(true);
  curDatabase()->getLayerTable(OdDb::kForWrite)->add(std::move(locked));
  // Each result is what becomes of the selected line from 1,0 to 3,0. Copying and the array keep
  // it: R 1 2 5 gives one row of two columns, 5 apart, so a line from 6,0 to 8,0 is added. The Y
  // after the mirror axis removes the source.
  const struct {
    const char* name;
    const wchar_t* answers;
    const char* result;
  } cases[] = {
      {"CKvMoveCmd", L"0,0 5,0\n", " | line 6,0 8,0"},
      {"CKvCopyCmd", L"0,0 5,0\n\n", " | line 1,0 3,0 | line 6,0 8,0"},
      {"CKvRotateCmd", L"0,0 180\n", " | line -1,0 -3,0"},
      {"CKvScaleCmd", L"0,0 2\n", " | line 2,0 6,0"},
      {"CKvFreeScaleCmd", L"0,0 2 1\n", " | line 2,0 6,0"},
      {"CKvMirrorCmd", L"0,0 0,1 Y\n", " | line -1,0 -3,0"},
      {"kvrxStretchCmd", L"0,0 5,0\n", " | line 6,0 8,0"},
      {"CKvAlignCmd", L"0,0 5,0\n\n", " | line 6,0 8,0"},
      {"CKvSubArrayCmd", L"R 1 2 5\n", " | line 1,0 3,0 | line 6,0 8,0"},
      {"CEraseCmd", L"", ""},
  };
  for (const auto& test : cases) {
    // The line at 9 is selected but locked, and the one at 7 is free but not selected, so neither
    // may change. They are added before the third because the expected text follows the order of
    // adding.
    const OdDbObjectId fixed = addLine(9, L"Fixed");
    addLine(7);
    kvedSSSetFirst(OdDbObjectIdArray{fixed, addLine(0)});
    // Drops what earlier steps showed, so that the check for the prompt below is about this
    // command alone.
    shown.clear();
    type(test.answers);
    findRegistered<Maker<RxCommand>>(test.name)()->execute();
    EXPECT_EQ(drawing(), std::string("line 1,9 3,9 | line 1,7 3,7") + test.result) << test.name;
    EXPECT_FALSE(wasShown(L"Select objects")) << test.name;
    auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId());
    // The locked line has to go too, which takes the flag; left behind, it would turn up in the
    // drawing of the next case.
    for (OdDbObjectId id : space->newIterator()) open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer)->erase();
  }
}
