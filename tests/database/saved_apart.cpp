// Unsaved work is copied whatever objects do when they are written.
#include "database/files/saved_apart.h"

#include <gtest/gtest.h>
#include <signal.h>

#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/drawing_file.h"
#include "database/filer.h"
#include "entities/point.h"
#include "runner/little_memory.h"

namespace {

enum class Fault { kNone, kCrash, kNeverEnds, kGrows } fault;

class Odd : public OdDbPoint {
  ODRX_CLASS(Odd, OdDbPoint)
 public:
  using OdDbPoint::OdDbPoint;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override {
    if (fault == Fault::kCrash) raise(SIGKILL);
    while (fault == Fault::kNeverEnds) pause();
    while (fault == Fault::kGrows) filer.wrString(1, OdString(1 << 20, L'x'));
    return OdDbPoint::dxfOutFields(filer);
  }
};
ODRX_DEFINE(Odd, OdDbPoint, L"ODD")

template <class Kind>
void add(OdDbDatabase& drawing, double x) {
  open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite)
      ->appendOdDbEntity(std::make_unique<Kind>(OdGePoint3d(x, 0, 0)));
}

std::vector<double> placesIn(const OdDbDatabase& drawing) {
  std::vector<double> places;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(drawing.getModelSpaceId())->newIterator())
    places.push_back(open<OdDbPoint>(id)->position().x);
  return places;
}

}  // namespace

// What was in the file goes first, then all of the kind. The drawing itself loses nothing.
TEST(SavedApart, DoesWithoutWhatCannotBeWritten) {
  const OdString path = joinPath(temporaryFolder(), formatText(L"apart%d.dwg", int(getpid())));
  for (Fault how : {Fault::kCrash, Fault::kNeverEnds, Fault::kGrows}) {
    for (bool isOwnOdd : {false, true}) {
      OdDbDatabase drawing;
      add<OdDbPoint>(drawing, 1), add<Odd>(drawing, 2);
      drawing.clearUndo();
      add<OdDbPoint>(drawing, 3);
      if (isOwnOdd) add<Odd>(drawing, 4);
      fault = how;
      SavingAttempt attempt;
      const bool isSaved = saveApart(1, attempt, [&] {
        const LittleMemory memory(200 << 20);
        return drawing.saveAs(path, false, OdDb::k2018) == eOk;
      });
      fault = Fault::kNone;
      ASSERT_TRUE(isSaved) << int(how);
      EXPECT_EQ(attempt.leftOut, (std::map<const OdRxClass*, bool>{{Odd::desc(), isOwnOdd}}));
      OdDbDatabase copy;
      ASSERT_EQ(readDrawingFile(copy, path), eOk);
      EXPECT_EQ(placesIn(copy), std::vector<double>({1, 3}));
      EXPECT_EQ(placesIn(drawing).size(), isOwnOdd ? 4u : 3u);
    }
  }
  removeFile(path);
}
