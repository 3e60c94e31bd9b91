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
double first = 0, last = 0;  // objects that have it, by their places

class Odd : public OdDbPoint {
  ODRX_CLASS(Odd, OdDbPoint)
 public:
  using OdDbPoint::OdDbPoint;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override {
    if (position().x < first || position().x > last) return OdDbPoint::dxfOutFields(filer);
    if (fault == Fault::kCrash) raise(SIGKILL);
    while (fault == Fault::kNeverEnds) pause();
    while (fault == Fault::kGrows) filer.wrBytes(310, std::vector<uint8_t>(8 << 20));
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

// What a copy holds when the objects from 2 to the last one fail so. All but 5 and 6 have come from a file.
std::vector<double> placesAfter(Fault how, double lastOdd, bool isAllChanged = false) {
  const OdString path = joinPath(temporaryFolder(), formatText(L"apart%d.dwg", int(getpid())));
  OdDbDatabase made, drawing(false), copy(false);
  add<OdDbPoint>(made, 1), add<Odd>(made, 2), add<Odd>(made, 3), add<OdDbPoint>(made, 4);
  EXPECT_TRUE(made.saveAs(path, false, OdDb::k2018) == eOk && readDrawingFile(drawing, path) == eOk);
  drawing.clearUndo();
  add<Odd>(drawing, 5), add<OdDbPoint>(drawing, 6);
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(drawing.getModelSpaceId())->newIterator())
    if (isAllChanged) open<OdDbEntity>(id, OdDb::kForWrite)->setColorIndex(1);
  fault = how, first = 2, last = lastOdd;
  SavingAttempt attempt;
  const bool isSaved = saveApart(1, attempt, [&] {
    const LittleMemory memory(64 << 20);
    return drawing.saveAs(path, false, OdDb::k2018) == eOk;
  });
  fault = Fault::kNone;
  EXPECT_TRUE(isSaved && readDrawingFile(copy, path) == eOk);
  EXPECT_EQ(placesIn(drawing).size(), 6u);
  removeFile(path);
  return placesIn(copy);
}

}  // namespace

// First one object, then those from the file, then all of the kind.
TEST(SavedApart, DoesWithoutWhatCannotBeWritten) {
  EXPECT_EQ(placesAfter(Fault::kCrash, 2), std::vector<double>({1, 3, 4, 5, 6}));
  EXPECT_EQ(placesAfter(Fault::kCrash, 3), std::vector<double>({1, 4, 5, 6}));
  EXPECT_EQ(placesAfter(Fault::kCrash, 3, true), std::vector<double>({1, 4, 5, 6}));
  EXPECT_EQ(placesAfter(Fault::kCrash, 5), std::vector<double>({1, 4, 6}));
  EXPECT_EQ(placesAfter(Fault::kGrows, 3), std::vector<double>({1, 4, 5, 6}));
}
TEST(SlowSavedApart, DoesWithoutWhatNeverEnds) {
  EXPECT_EQ(placesAfter(Fault::kNeverEnds, 5), std::vector<double>({1, 4, 6}));
}

TEST(SavedApart, GoesOnWhileTheSessionEnds) {
  SavingAttempt attempt;
  EXPECT_TRUE(saveApart(9, attempt, [] { return raise(SIGTERM) == 0 && raise(SIGHUP) == 0; }));
  EXPECT_TRUE(attempt.isWhole());
}
