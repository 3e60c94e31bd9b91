// Unsaved work is copied whatever objects do when they are written.
#include "database/files/saved_apart.h"

#include <gtest/gtest.h>
#include <signal.h>

#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "core/path.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/draw_order.h"
#include "database/drawing_file.h"
#include "database/filer.h"
#include "database/styles/layer_record.h"
#include "database/styles/material.h"
#include "entities/point.h"
#include "runner/little_memory.h"
#include "services/audit.h"

namespace {

// Tells Odd how to fail while it is written. Being global, it starts as kNone and must be set back
// after use, or the next drawing that a test prepares could not be saved.
enum class Fault { kNone, kCrash, kNeverEnds, kGrows } fault;
double first = 0, last = 0;  // objects that have it, by their places

// A point that can be written like any other until a fault is set and its x lies from first to
// last, both included.
class Odd : public OdDbPoint {
  ODRX_CLASS(Odd, OdDbPoint)
 public:
  using OdDbPoint::OdDbPoint;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override {
    if (position().x < first || position().x > last) return OdDbPoint::dxfOutFields(filer);
    // This ends the whole process, so the test itself survives only if saveApart() does the
    // writing in another one. The loops below never return by themselves either, as pause() comes
    // back after a handled signal and is called again.
    if (fault == Fault::kCrash) raise(SIGABRT);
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

// Gives the x of each entity in the order of the model space, which the expected lists rely on.
// Everything in there has to be a point.
std::vector<double> placesIn(const OdDbDatabase& drawing) {
  std::vector<double> places;
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(drawing.getModelSpaceId())->newIterator())
    places.push_back(open<OdDbPoint>(id)->position().x);
  return places;
}

// What a copy holds when the objects from 2 to the last one fail so. All but 5 and 6 have come from a file.
std::vector<double> placesAfter(Fault how, double lastOdd, bool isAllChanged = false) {
  // The process id keeps tests that run at the same time from using one file.
  const OdString path = joinPath(temporaryFolder(), formatText(L"apart%d.dwg", int(getpid())));
  OdDbDatabase made, drawing(false), copy(false);
  add<OdDbPoint>(made, 1), add<Odd>(made, 2), add<Odd>(made, 3), add<OdDbPoint>(made, 4);
  // No fault is set yet, so the odd objects get into the file like the others.
  EXPECT_TRUE(made.saveAs(path, false, OdDb::k2018) == eOk && readDrawingFile(drawing, path) == eOk);
  drawing.clearUndo();
  add<Odd>(drawing, 5), add<OdDbPoint>(drawing, 6);
  // Setting a colour makes the objects from the file count as changed by the user, though their
  // places stay the same.
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(drawing.getModelSpaceId())->newIterator())
    if (isAllChanged) open<OdDbEntity>(id, OdDb::kForWrite)->setColorIndex(1);
  // Only now may objects fail, as the file they come from has been written and read.
  fault = how, first = 2, last = lastOdd;
  // Runs once for each attempt, so what failed earlier has to be left out before saving starts
  // again.
  SavedApart saved{[&](const SavingAttempt&) {
    leaveOutWhatFailed(drawing);
    // 64 << 20 is 64 MiB, and kGrows asks for 8 MiB more in every round, so about eight rounds use
    // that up.
    const LittleMemory memory(64 << 20);
    return drawing.saveAs(path, false, OdDb::k2018) == eOk;
  }};
  saveApart(1, {&saved, 1});
  fault = Fault::kNone;
  EXPECT_TRUE(saved.state == SavedApart::kDone && readDrawingFile(copy, path) == eOk);
  // Whatever was left out of the copy, the drawing in this process must still have all six.
  EXPECT_EQ(placesIn(drawing).size(), 6u);
  removeFile(path);
  return placesIn(copy);
}

}  // namespace

// What came from files goes first, where it can be told what fails only that.
TEST(SavedApart, DoesWithoutWhatCannotBeWritten) {
  // Only 2 and 3 fail, but 1 and 4 go with them, since everything unchanged from the file is given
  // up at once.
  EXPECT_EQ(placesAfter(Fault::kCrash, 3), std::vector<double>({5, 6}));
  // With all of them changed, nothing can be given up that way, and just the two that fail are
  // missing.
  EXPECT_EQ(placesAfter(Fault::kCrash, 3, true), std::vector<double>({1, 4, 5, 6}));
  // Here 5 fails too, which is the user's own, so giving up what came from the file isn't enough
  // and 5 has to go by itself.
  EXPECT_EQ(placesAfter(Fault::kCrash, 5), std::vector<double>({6}));
  EXPECT_EQ(placesAfter(Fault::kGrows, 3), std::vector<double>({5, 6}));
}
TEST(SlowSavedApart, DoesWithoutWhatNeverEnds) {
  EXPECT_EQ(placesAfter(Fault::kNeverEnds, 5), std::vector<double>({6}));
}

// Where nothing less helps.
TEST(SavedApart, KeepsTheUsersOwnWithoutAllElse) {
  const OdString path = joinPath(temporaryFolder(), formatText(L"apart%d.dwg", int(getpid())));
  OdDbDatabase made, drawing(false), copy(false);
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setName(L"HIS");
  made.getLayerTable(OdDb::kForWrite)->add(std::move(layer));
  add<OdDbPoint>(made, 1);
  ASSERT_TRUE(made.saveAs(path, false, OdDb::k2018) == eOk && readDrawingFile(drawing, path) == eOk);
  add<OdDbPoint>(drawing, 2);
  // Both points are changed, also the one from the file. That only 2 is in the copy shows that a
  // change doesn't make an object the user's own here.
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(drawing.getModelSpaceId())->newIterator())
    open<OdDbEntity>(id, OdDb::kForWrite)->setLayer(L"HIS");
  SavedApart saved{[&](const SavingAttempt&) {
    leaveOutWhatFailed(drawing);
    return drawing.saveAs(path, false, OdDb::k2018) == eOk;
  }};
  // Nothing fails in this test, so the attempt is set to this stage by hand.
  saved.attempt.kept = SavingAttempt::kOwnAlone;
  saveApart(9, {&saved, 1});
  EXPECT_TRUE(saved.state == SavedApart::kDone && readDrawingFile(copy, path) == eOk);
  EXPECT_EQ(placesIn(copy), std::vector<double>({2}));
  // The layer came from the file as well, but the kept point needs it.
  for (OdDbObjectId id : open<OdDbBlockTableRecord>(copy.getModelSpaceId())->newIterator())
    EXPECT_EQ(open<OdDbEntity>(id)->layer(), L"HIS");
  removeFile(path);
}

// Nobody could work on with a copy without it.
TEST(SavedApart, KeepsWhatTheUsersWorkNeeds) {
  const OdString path = joinPath(temporaryFolder(), formatText(L"apart%d.dwg", int(getpid())));
  OdDbDatabase made, drawing(false), copy(false);
  const auto makeMaterial = [&](const wchar_t* name) {
    open<OdDbDictionary>(made.getMaterialDictionaryId(), OdDb::kForWrite)
        ->setAt(name, std::make_unique<OdDbMaterial>());
  };
  // Only Oak will be used, so Steel shows whether unneeded materials are left out.
  makeMaterial(L"Oak"), makeMaterial(L"Steel");
  const OdDbObjectId door = findOrMakeBlock(
      L"Door", &made, [](OdDbBlockTableRecord& block) { block.appendOdDbEntity(std::make_unique<OdDbPoint>()); });
  auto insertion = std::make_unique<OdDbBlockReference>(OdGePoint3d(), door);
  auto value = std::make_unique<OdDbAttribute>(OdGePoint3d(), L"7", L"NUMBER");
  value->setHeight(1);
  insertion->appendAttribute(std::move(value));
  open<OdDbBlockTableRecord>(made.getModelSpaceId(), OdDb::kForWrite)->appendOdDbEntity(std::move(insertion));
  add<OdDbPoint>(made, 1);
  ASSERT_TRUE(made.saveAs(path, false, OdDb::k2018) == eOk && readDrawingFile(drawing, path) == eOk);
  const auto entities = [](const OdDbDatabase& in) { return entitiesInDrawOrder(in.getModelSpaceId()); };
  add<OdDbPoint>(drawing, 2);
  // The insertion is at 0, the point from the file at 1 and the new point at 2.
  EXPECT_EQ(open<OdDbEntity>(entities(drawing)[2], OdDb::kForWrite)->setMaterial(L"Oak"), eOk);
  // Only the attribute is changed, not the insertion that owns it. The copy must keep the
  // insertion all the same, or the new text would have no place.
  const OdDbObjectId number = open<OdDbBlockReference>(entities(drawing)[0])->attributes().at(0)->objectId();
  open<OdDbAttribute>(number, OdDb::kForWrite)->setTextString(L"8");
  SavedApart saved{[&](const SavingAttempt&) {
    leaveOutWhatFailed(drawing);
    return drawing.saveAs(path, false, OdDb::k2018) == eOk;
  }};
  saved.attempt.kept = SavingAttempt::kChanged;
  saveApart(9, {&saved, 1});
  ASSERT_TRUE(saved.state == SavedApart::kDone && readDrawingFile(copy, path) == eOk);
  // The insertion and the new point remain, while the unchanged point at 1 is gone. The materials
  // and block looked at below are unchanged too, and stay only if something kept refers to them.
  ASSERT_EQ(entities(copy).size(), 2u);
  EXPECT_EQ(open<OdDbBlockReference>(entities(copy)[0])->attributes().at(0)->textString(), L"8");
  EXPECT_EQ(open<OdDbBlockTableRecord>(copy.getBlockTable()->getAt(L"Door"))->entityCount(), 1);
  EXPECT_EQ(open<OdDbEntity>(entities(copy)[1])->material(), L"Oak");
  EXPECT_FALSE(open<OdDbDictionary>(copy.getMaterialDictionaryId())->has(L"Steel"));
  // An object left out while another still refers to it would show up here.
  EXPECT_EQ(audit(copy, false, [](const OdString&) {}).errors, 0);
  removeFile(path);
}

// The user's own drawing doesn't wait for another one.
TEST(SavedApart, SavesAllAtOnce) {
  int pipe[2];
  ASSERT_EQ(::pipe(pipe), 0);
  char given;
  // The first job waits until the second has written a byte into the pipe. If they ran one after
  // the other in this order, the first would never get it. The empty string does have one byte to
  // write, its closing zero.
  SavedApart all[]{{[&](const SavingAttempt&) { return read(pipe[0], &given, 1) == 1; }},
                   {[&](const SavingAttempt&) { return write(pipe[1], "", 1) == 1; }}};
  saveApart(9, all);
  for (const SavedApart& one : all) EXPECT_TRUE(one.state == SavedApart::kDone && one.attempt.isPrepared);
  close(pipe[0]), close(pipe[1]);
}

TEST(SavedApart, GoesOnWhileTheSessionEnds) {
  // raise() returns only if the signal didn't end the process, so the job succeeds just when both
  // are withstood. isWhole() then shows that nothing had to be left out for it.
  SavedApart one{[](const SavingAttempt&) { return raise(SIGTERM) == 0 && raise(SIGHUP) == 0; }};
  saveApart(9, {&one, 1});
  EXPECT_TRUE(one.state == SavedApart::kDone && one.attempt.isWhole());
}
