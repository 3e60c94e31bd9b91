// Undo, redo, transactions and notifications: one log.
#include <gtest/gtest.h>

#include "core/memory_budget.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/reactors.h"
#include "database/styles/annotation_scale.h"
#include "database/styles/layer_record.h"
#include "database/transactions.h"
#include "database/undoable_state.h"
#include "database/unrecorded.h"
#include "runner/memory_limit.h"
#include "tests/database/dot.h"

using Places = std::vector<double>;

// Keeps a step of the undo log open as long as the object lives: the constructor begins it under
// the name, the destructor ends it, also when a failing call throws out of the scope. Only a
// reference to the drawing is held, so the drawing has to outlive the step.
struct Step {
  Step(OdDbDatabase& drawing, const wchar_t* name) : drawing(drawing) { drawing.beginStep(name); }
  ~Step() { drawing.endStep(); }
  OdDbDatabase& drawing;
};

// Everything that a command may change, by whatever route.
static void changeEverything(OdDbDatabase& drawing, OdDbObjectId moved, OdDbObjectId gone) {
  moveDot(moved, 10);
  open<Dot>(gone, OdDb::kForWrite)->erase();
  addDot(drawing, 30);
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setName(L"New");
  drawing.setClayer(drawing.getLayerTable(OdDb::kForWrite)->add(std::move(layer))->objectId());
  // Layer zero is reached by its id, so the new name makes a lookup of "0" fail, which describe
  // reports as "0 missing".
  open<OdDbLayerTableRecord>(drawing.getLayerZeroId(), OdDb::kForWrite)->setName(L"Zero");
  auto root = drawing.getNamedObjectsDictionary(OdDb::kForWrite);
  // KEPT is there already with another text, while ADDED is a new key. Undo has to bring back the
  // old text in the one case and take away the key in the other.
  root->setAt(L"KEPT", std::make_unique<OdDbXrecord>())->setFromRbChain({{1, L"new"}});
  root->setAt(L"ADDED", std::make_unique<OdDbXrecord>());
  drawing.setLtscale(7);
  drawing.setHeaderVar(L"DIMTXT", {RTREAL, 9.0});
  auto dot = open<Dot>(moved, OdDb::kForWrite);
  dot->addPersistentReactor(root->objectId());
  dot->createExtensionDictionary();
  registerApplication(&drawing, L"APP");
  dot->setXData({{1001, L"APP"}, {1070, 1}});
  // A second move, while the dot is still open for writing through the pointer above. Undo must
  // lead back to the place before the first move, which is 1 in the tests here, and not stop at
  // 10.
  moveDot(moved, 11);
}

// Puts what changeEverything touches into one line, so that a single comparison covers dots,
// layers, dictionary, header variables and what hangs on the dot. KEPT must exist and hold at
// least one item, as its first one is read. The dot passed in has to be the moved one, not the
// erased one.
static OdString describe(const OdDbDatabase& drawing, OdDbObjectId dot) {
  OdString text;
  for (double x : dotsOf(drawing)) text += formatText(L"%g ", x);
  for (OdDbObjectId id : drawing.getLayerTable()->newIterator()) {
    text += open<OdDbLayerTableRecord>(id)->getName() + L" ";
  }
  text += drawing.getLayerTable()->has(L"0") ? L"0 found, " : L"0 missing, ";
  auto root = drawing.getNamedObjectsDictionary();
  text += root->has(L"ADDED") ? L"added, " : L"";
  text += root->getAt<OdDbXrecord>(L"KEPT", OdDb::kForRead)->rbChain().at(0).text();
  OdResBuf size;
  drawing.headerVar(L"DIMTXT", size);
  auto opened = open<Dot>(dot);
  return text + formatText(L" %s %g %g %d %d %d", open<OdDbLayerTableRecord>(drawing.clayer())->getName(),
                           drawing.ltscale(), size.real(), opened->persistentReactors().size(),
                           !opened->extensionDictionary().isNull(), opened->xData().size());
}

TEST(Undo, TakesBackEverythingAndRedoBringsItAgain) {
  OdDbDatabase drawing;
  drawing.getNamedObjectsDictionary(OdDb::kForWrite)
      ->setAt(L"KEPT", std::make_unique<OdDbXrecord>())
      ->setFromRbChain({{1, L"old"}});
  const OdDbObjectId a = addDot(drawing, 1), b = addDot(drawing, 2);
  // Forgets how the drawing was prepared, so that CHANGE is the only step in the log. The counts
  // below rest on this.
  drawing.clearUndo();
  const OdString before = describe(drawing, a);
  {
    Step step(drawing, L"CHANGE");
    changeEverything(drawing, a, b);
  }
  const OdString after = describe(drawing, a);
  // Dot a went from 1 over 10 to 11, b is erased, 30 is new. After the layers and the dictionary
  // come the current layer New, LTSCALE 7, DIMTXT 9, one reactor, 1 for the extension dictionary
  // and two items of extended data.
  EXPECT_EQ(after, L"11 30 Zero New 0 missing, added, new New 7 9 1 1 2");
  EXPECT_EQ(drawing.undoName(), L"CHANGE");
  // Twice, since undo has to leave behind what redo needs, and redo what the next undo needs.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(drawing.undoSteps(1), 1);
    EXPECT_EQ(describe(drawing, a), before);
    EXPECT_EQ(drawing.redoSteps(5), 1);
    EXPECT_EQ(describe(drawing, a), after);
  }
  // Asking for more steps than there are takes back those there are and returns their number. The
  // dots are then at 1 and 2 again, and OTHER moves the first one to 5.
  EXPECT_EQ(drawing.undoSteps(9), 1);
  {
    Step step(drawing, L"OTHER");
    moveDot(a, 5);
  }
  EXPECT_EQ(drawing.redoSteps(1), 0);  // what was undone is gone for good
  EXPECT_EQ(dotsOf(drawing), (Places{5, 2}));
}

TEST(Undo, WhatIsStuckHalfWayIsFoundWhole) {
  // A log entry that can be made to fail on demand, to stop an undo in the middle of a step.
  struct Stuck : LoggedChange {
    bool isStuck = false;
    void swap() override {
      if (isStuck) throw OdError(eInvalidInput);
    }
  };
  OdDbDatabase drawing;
  const OdDbObjectId a = addDot(drawing, 1), b = addDot(drawing, 2);
  drawing.clearUndo();
  auto made = std::make_unique<Stuck>();
  // The log takes over the entry further down. This plain pointer stays to switch the failure on
  // and off, and is good only while the log keeps the entry.
  Stuck* change = made.get();
  {
    Step step(drawing, L"LONG");
    moveDot(a, 10);
    // Marks the state 10 and 2. The revert below takes back the moves to 11 and 12 made after it,
    // but not the move to 10 before it.
    markConsistent(drawing);
    moveDot(a, 11);
    moveDot(b, 12);
    revertToConsistent(drawing);
    EXPECT_EQ(dotsOf(drawing), (Places{10, 2}));
    addUndoEntry(drawing, std::move(made));
    moveDot(b, 20);
  }
  change->isStuck = true;
  // Undo runs from the newest entry to the oldest: b goes from 20 back to 2, then the stuck entry
  // throws before a is reached. So a is still at 10.
  EXPECT_THROW(drawing.undoSteps(1), OdError);
  EXPECT_EQ(dotsOf(drawing), (Places{10, 2}));
  change->isStuck = false;
  // With the entry working again, this finishes the undo that broke off. It goes to the start of
  // the step, 1 and 2, and not just to the mark set at 10 inside it.
  revertToConsistent(drawing);
  EXPECT_EQ(dotsOf(drawing), (Places{1, 2}));
}

TEST(Undo, StepsOfTheCommandThatUndoesAndOnesWithoutChangeDontCount) {
  OdDbDatabase drawing;
  OdDbObjectId dot;
  {
    Step step(drawing, L"POINT");
    dot = addDot(drawing, 1);
  }
  {
    Step step(drawing, L"MOVE");
    moveDot(dot, 2);
  }
  { Step step(drawing, L"LIST"); }
  {
    Step step(drawing, L"PREVIEW");
    const OdDbObjectId passing = addDot(drawing, 9);
    moveDot(passing, 8);
    open<Dot>(passing, OdDb::kForWrite)->erase();
  }
  {
    // The undo runs inside a step of its own, as when a command calls it. That step has no changes
    // yet, so the count applies to the steps before it.
    Step step(drawing, L"U");
    EXPECT_EQ(drawing.undoSteps(1), 1);
  }
  EXPECT_EQ(dotsOf(drawing), Places{1});
  {
    // Beginning a step must not discard what can be redone; only a new change does that.
    Step step(drawing, L"REDO");
    EXPECT_EQ(drawing.redoSteps(1), 1);
  }
  EXPECT_EQ(dotsOf(drawing), Places{2});
  {
    Step step(drawing, nullptr);  // joins the one before
    moveDot(dot, 3);
  }
  // The unnamed step belongs to MOVE, so one undo takes back both moves: from 3 over 2 to 1.
  EXPECT_EQ(drawing.undoSteps(1), 1);
  EXPECT_EQ(dotsOf(drawing), Places{1});
}

TEST(Undo, OfTheRunningCommandLeavesItsLaterChangesAStepOfTheirOwn) {
  OdDbDatabase drawing;
  for (double x : {1, 2}) {
    Step step(drawing, L"POINT");
    addDot(drawing, x);
    if (x == 2) {
      // Inside the second step this takes back only the dot 2 just added. The dot 3 that follows
      // must then be undoable by itself, without the first POINT going along.
      EXPECT_EQ(drawing.undoSteps(1), 1);
      addDot(drawing, 3);
    }
  }
  EXPECT_EQ(dotsOf(drawing), (Places{1, 3}));
  EXPECT_EQ(drawing.undoSteps(1), 1);
  EXPECT_EQ(dotsOf(drawing), Places{1});
}

TEST(Undo, MarksInsideACommand) {
  OdDbDatabase drawing;
  {
    Step step(drawing, L"LINE");
    // While this is on, the marks that follow only divide the command for undo() and don't become
    // steps of their own.
    drawing.blockUndoRecording(true);
    drawing.startUndoRecord(L"LINE");
    for (double x : {1, 2, 3}) {
      drawing.startUndoRecord();
      addDot(drawing, x);
    }
    // Each call goes back to the latest mark left: the first takes away dot 3, the second dot 2.
    drawing.undo();
    drawing.undo();
    EXPECT_EQ(dotsOf(drawing), Places{1});
    {
      // A command called from within the first one. Its mark ends with it, so the next undo() of
      // the outer command takes away 4 together with 1.
      Step inner(drawing, L"_COPY");
      drawing.startUndoRecord(L"COPY");
      addDot(drawing, 4);
    }
    drawing.undo();  // to its own mark, before the first dot
    EXPECT_EQ(dotsOf(drawing), Places{});
    drawing.startUndoRecord();
    addDot(drawing, 5);
    drawing.blockUndoRecording(false);
  }
  EXPECT_EQ(dotsOf(drawing), Places{5});
  // In spite of the marks and the undos in between, the whole command counts as one step.
  EXPECT_EQ(drawing.undoSteps(1), 1);
  EXPECT_EQ(dotsOf(drawing), Places{});
}

TEST(Undo, OfACommandLeavesWhatTheUserDidMeanwhile) {
  OdDbDatabase drawing;
  const OdDbObjectId a = addDot(drawing, 1), b = addDot(drawing, 2);
  drawing.clearUndo();
  // Plays a user who acts while the command is still running. The changes of act are set apart
  // from those of the command, although they sit in a step nested in its step.
  const auto meanwhile = [&](const auto& act) {
    beginUserChanges(drawing);
    Step step(drawing, L"LAYER");
    act();
    endUserChanges(drawing);
  };
  {
    Step step(drawing, L"COPY");
    drawing.startUndoRecord();
    addDot(drawing, 3);
    meanwhile([&] {
      moveDot(b, 20);
      addDot(drawing, 4);
    });
    moveDot(a, 10);
    // Takes back dot 3 and the move of a to 10, which are the command's. The move of b to 20 and
    // dot 4 lie between them in the log, but are the user's and stay.
    drawing.undo();
    EXPECT_EQ(dotsOf(drawing), (Places{1, 20, 4}));
    drawing.startUndoRecord();
    const OdDbObjectId needed = addDot(drawing, 5);
    meanwhile([&] { open<Dot>(b, OdDb::kForWrite)->createExtensionDictionary(); });
    meanwhile([&] {
      open<OdDbDictionary>(open<Dot>(b)->extensionDictionary(), OdDb::kForWrite)
          ->setAt(L"DOT", std::make_unique<OdDbXrecord>())
          ->setFromRbChain({idGroup(340, needed)});
    });
    drawing.undo();  // it would lead nowhere
    EXPECT_EQ(dotsOf(drawing), (Places{1, 20, 4, 5}));
  }
  for (int i = 0; i < 2; ++i) {
    // Undoing the finished step is another matter: it takes back the user's changes too, and redo
    // brings both back.
    drawing.undoSteps(1);
    EXPECT_EQ(dotsOf(drawing), (Places{1, 2}));
    drawing.redoSteps(1);
    EXPECT_EQ(dotsOf(drawing), (Places{1, 20, 4, 5}));
  }
}

TEST(Undo, WithoutStepsMarksAndGroupsAreSteps) {
  OdDbDatabase drawing;
  drawing.startUndoRecord(L"A");
  addDot(drawing, 1);
  drawing.startUndoRecord(L"B");
  // Since mark B nothing has changed, so dot 1 must stay. B and C remain without changes and don't
  // count as steps, which is why undoSteps(5) below finds only A.
  drawing.undo();  // nothing happened since
  drawing.startUndoRecord(L"C");
  drawing.blockUndoRecording(true);
  drawing.startUndoRecord(L"GROUP");
  addDot(drawing, 2);
  drawing.startUndoRecord();
  addDot(drawing, 3);
  drawing.blockUndoRecording(false);
  // Between the two blocking calls the marks form one group under the name of the first, so dots 2
  // and 3 go together.
  EXPECT_EQ(drawing.undoName(), L"GROUP");
  EXPECT_EQ(drawing.undoSteps(1), 1);
  EXPECT_EQ(dotsOf(drawing), Places{1});
  EXPECT_EQ(drawing.undoSteps(5), 1);
  EXPECT_EQ(dotsOf(drawing), Places{});
}

TEST(Transactions, AbortTakesBackWhatOthersChangedAndWhatIsStillOpen) {
  OdDbDatabase drawing(true, true);
  drawing.getNamedObjectsDictionary(OdDb::kForWrite)
      ->setAt(L"KEPT", std::make_unique<OdDbXrecord>())
      ->setFromRbChain({{1, L"old"}});
  const OdDbObjectId a = addDot(drawing, 1), b = addDot(drawing, 2);
  const OdString before = describe(drawing, a);
  // Opened before the transactions begin and kept open to the end, so that a rollback has to reach
  // an object that somebody else is holding.
  auto open_ = open<Dot>(b, OdDb::kForWrite);
  {
    Transaction outer(&drawing);
    outer.open<Dot>(a, OdDb::kForWrite)->moveTo(8);
    {
      // Left without end(), which makes the destructor abort it. The outer transaction keeps its
      // own earlier move to 8.
      Transaction inner(&drawing);
      changeEverything(drawing, a, b);
    }
    EXPECT_EQ(dotsOf(drawing), (Places{8, 2}));
    open_->moveTo(9);
    Transaction ended(&drawing);
    addDot(drawing, 3);
    // Ending a nested transaction only hands its changes to the outer one. As that one is aborted,
    // dot 3 goes as well.
    ended.end();
  }
  EXPECT_EQ(describe(drawing, a), before);
  // The held pointer itself must show the restored value, not only a newly opened one.
  EXPECT_EQ(open_->x, 2);
  {
    Transaction transaction(&drawing);
    moveDot(a, 4);
    transaction.end();
  }
  EXPECT_EQ(dotsOf(drawing), (Places{4, 2}));
}

TEST(Undo, CopyingIntoAStoredObjectIsAChange) {
  OdDbDatabase drawing;
  const OdDbObjectId id = addDot(drawing, 1);
  {
    Step step(drawing, L"JIG");
    EXPECT_EQ(open<Dot>(id, OdDb::kForWrite)->copyFrom(std::make_unique<Dot>(2).get()), eOk);
    // The object is open for reading only, so this has to throw and leave 2 in place.
    EXPECT_THROW(open<Dot>(id)->copyFrom(std::make_unique<Dot>(3).get()), OdError);
  }
  EXPECT_EQ(placeOf(id), 2);
  drawing.undoSteps(1);
  EXPECT_EQ(placeOf(id), 1);
}

TEST(Undo, ReplacedObjectsComeBack) {
  OdDbDatabase drawing;
  const OdDbObjectId id = addDot(drawing, 1), other = addDot(drawing, 2);
  open<Dot>(id, OdDb::kForWrite)->addPersistentReactor(other);
  {
    Step step(drawing, L"TRIM");
    auto dot = open<Dot>(id, OdDb::kForWrite);
    auto replacement = std::make_unique<Dot>(5);
    // The replacement takes over the id, and with it the place in the drawing and the reactors.
    // The old dot is left without an id, and the status tells the caller that it is to be deleted.
    EXPECT_EQ(dot->handOverTo(std::move(replacement)), eObjectToBeDeleted);
    EXPECT_FALSE(replacement);
    EXPECT_TRUE(dot->objectId().isNull());
    EXPECT_EQ(dot->x, 1);  // still there for whoever has it open
    // Erasing the old dot must succeed without touching the replacement, which now answers to the
    // id.
    EXPECT_EQ(dot->erase(), eOk);
  }
  EXPECT_EQ(dotsOf(drawing), (Places{5, 2}));
  EXPECT_TRUE(open<Dot>(id)->hasPersistentReactor(other));
  drawing.undoSteps(1);
  EXPECT_EQ(dotsOf(drawing), (Places{1, 2}));
  EXPECT_TRUE(open<Dot>(id)->hasPersistentReactor(other));
  drawing.redoSteps(1);
  EXPECT_EQ(placeOf(id), 5);
}

// ---- Notifications ----

class Listener : public OdDbDatabaseReactor, public OdDbObjectReactor {
 public:
  void objectAppended(const OdDbDatabase*, const OdDbObject* o) override { add(L"+", o); }
  void objectUnAppended(const OdDbDatabase*, const OdDbObject* o) override { add(L"un+", o); }
  void objectReAppended(const OdDbDatabase*, const OdDbObject* o) override { add(L"re+", o); }
  void objectModified(const OdDbDatabase*, const OdDbObject* o) override { add(L"~", o); }
  void objectErased(const OdDbDatabase*, const OdDbObject* o, bool erased) override { add(erased ? L"-" : L"un-", o); }
  // Opens a bracket that headerSysVarChanged closes, so a full change of LTSCALE reads
  // "(LTSCALELTSCALE) ", and a closing part alone shows that no warning came before.
  void headerSysVarWillChange(const OdDbDatabase*, const OdString& name) override { heard += L"(" + name; }
  void headerSysVarChanged(const OdDbDatabase*, const OdString& name) override { heard += name + L") "; }
  void openedForModify(const OdDbObject* o) override { add(L"opened ", o); }
  void modified(const OdDbObject* o) override { add(L"modified ", o); }
  // Returns what was heard and empties it, so each expectation sees only the events since the one
  // before.
  OdString said() { return std::exchange(heard, {}); }

 private:
  // Writes down dots only, with their place at the time of the call. The number therefore tells
  // whether a notification came before or after the change.
  void add(const wchar_t* what, const OdDbObject* object) {
    if (auto* dot = Dot::cast(object)) heard += formatText(L"%s%g ", what, dot->x);
  }
  OdString heard;
};

// Ctrl+S while a command asks: its layers are unlocked only for itself.
TEST(Undo, FilesLackWhatACommandChangesWhileItAsks) {
  OdDbDatabase drawing;
  const OdDbObjectId layer = drawing.getLayerZeroId(), dot = addDot(drawing, 1);
  // Opening an erased dot gives null, so this is true only if the layer is unlocked and the dot is
  // there.
  const auto isPlain = [&] { return !open<OdDbLayerTableRecord>(layer)->isLocked() && open<Dot>(dot); };
  {
    const TemporaryChange asking(&drawing, [&](bool isOn) {
      open<OdDbLayerTableRecord>(layer, OdDb::kForWrite)->setIsLocked(isOn);
      // The call that switches the change off finds the dot erased, and has to be allowed to open
      // it to bring it back.
      open<Dot>(dot, OdDb::kForWrite, kOpenErased)->erase(isOn);
    });
    EXPECT_FALSE(isPlain());
    {
      const WithoutTemporaryChanges writing;
      EXPECT_TRUE(isPlain());
    }
    EXPECT_FALSE(isPlain());
  }
  EXPECT_TRUE(isPlain());
}

TEST(Undo, BringsBackWhatChangesWhileACommandAsks) {
  OdDbDatabase drawing;
  const auto layer = [&](OdDb::OpenMode mode) { return open<OdDbLayerTableRecord>(drawing.getLayerZeroId(), mode); };
  const auto hide = [&](bool isOn) { layer(OdDb::kForWrite)->setIsOff(isOn); };
  {
    Step step(drawing, L"GIVEN UP");
    // Declared after the step and so destroyed before it: the layer is switched on again while the
    // step is still open, and the step ends without a change.
    const TemporaryChange asking(&drawing, hide);
  }
  EXPECT_EQ(drawing.undoSteps(1), 0);
  {
    Step step(drawing, L"CHANGED");
    const TemporaryChange asking(&drawing, hide);
    layer(OdDb::kForWrite)->setIsLocked(true);
  }
  EXPECT_TRUE(layer(OdDb::kForRead)->isLocked());
  EXPECT_EQ(drawing.undoSteps(1), 1);
  // The lock was set while the layer was temporarily off. Undo must remove the lock without
  // bringing back that passing state.
  EXPECT_FALSE(layer(OdDb::kForRead)->isLocked() || layer(OdDb::kForRead)->isOff());
}

TEST(Reactors, HearOfEachChangeOnceAndOfUndo) {
  Listener listener;  // hears of the end of the drawing too
  OdDbDatabase drawing;
  drawing.addReactor(&listener);
  OdDbObjectId id;
  {
    Step step(drawing, L"POINT");
    id = addDot(drawing, 1);
  }
  EXPECT_EQ(listener.said(), L"+1 ");
  {
    Step step(drawing, L"MOVE");
    auto dot = open<Dot>(id, OdDb::kForWrite);
    dot->addReactor(&listener);
    dot->moveTo(2);
    dot->moveTo(3);
    // Two moves, but one notice, given before the first of them: the dot is still at 1.
    EXPECT_EQ(listener.said(), L"opened 1 ");
    open<Dot>(id, OdDb::kForWrite);  // nothing changed through this one
    // The notice of the change waits for this close, so both moves are reported once, with the
    // final place 3.
    dot.close();
    EXPECT_EQ(listener.said(), L"modified 3 ~3 ");
    open<Dot>(id, OdDb::kForWrite)->erase();
    drawing.setLtscale(2);
  }
  EXPECT_EQ(listener.said(), L"-3 (LTSCALELTSCALE) ");
  drawing.undoSteps(1);
  // Undo reports the newest change first and gives no warning before the variable changes. The dot
  // comes back already at 1, as its moves belong to the same step.
  EXPECT_EQ(listener.said(), L"LTSCALE) un-1 ");
  drawing.undoSteps(1);
  EXPECT_EQ(listener.said(), L"un+1 ");
  drawing.redoSteps(2);
  // The dot is reported as appended again at 3, although it was first appended at 1: the notices
  // come after both steps are redone.
  EXPECT_EQ(listener.said(), L"LTSCALE) re+3 -3 ");
  drawing.removeReactor(&listener);
}

TEST(Reactors, PersistentOnesAreNotCalledWhileTheyAreBeingCalled) {
  OdDbDatabase drawing;
  class Chain : public Dot {
   public:
    OdDbObjectId next;
    int calls = 0;

   protected:
    void erased(const OdDbObject*, bool) override {
      ++calls;
      // Erasing b while the notice about a is still running would call this method again. That
      // second call is left out, so calls stays at 1, but b is erased all the same.
      if (auto dot = open<Dot>(next, OdDb::kForWrite)) dot->erase();  // watched by this one too
    }
  };
  const OdDbObjectId a = addDot(drawing, 1), b = addDot(drawing, 2);
  auto space = open<OdDbBlockTableRecord>(drawing.getModelSpaceId(), OdDb::kForWrite);
  auto chain = space->appendOdDbEntity(std::make_unique<Chain>());
  chain->next = b;
  for (OdDbObjectId id : {a, b}) open<Dot>(id, OdDb::kForWrite)->addPersistentReactor(chain->objectId());
  open<Dot>(a, OdDb::kForWrite)->erase();
  EXPECT_TRUE(b.isErased());
  EXPECT_EQ(chain->calls, 1);
}

TEST(Reactors, OneThatFailsIsToldAndStopsNothing) {
  struct Failing : OdDbObjectReactor {
    void modified(const OdDbObject*) override { throw OdError(eInvalidIndex); }
  } failing;
  // Static, so that the lambda can use it without a capture, even if something is printed after
  // the test has returned.
  static OdString told;
  printText = [](const wchar_t* text) { told += text; };
  OdDbDatabase drawing;
  const OdDbObjectId id = addDot(drawing, 1);
  open<Dot>(id)->addReactor(&failing);
  // The reactor throws during this call, but the exception must end up as printed text and not
  // reach the caller.
  moveDot(id, 2);
  EXPECT_NE(told.find(L"error 28"), told.npos);
  open<Dot>(id)->removeReactor(&failing);
  moveDot(id, 3);
  EXPECT_EQ(placeOf(id), 3);
}

TEST(Reactors, ThousandsOnOneObjectStayFast) {
  OdDbDatabase drawing;
  auto style = open<Dot>(addDot(drawing, 0), OdDb::kForWrite);
  std::vector<OdDbObjectId> ids;
  for (int i = 0; i < 20000; ++i) ids.push_back(addDot(drawing, i));
  // A search through the list for each addition would take about 20000 * 20000 / 2 = 200 million
  // comparisons, and as many again for the removals.
  for (OdDbObjectId id : ids) style->addPersistentReactor(id);
  // Adding an id that is there already must not make a second entry.
  style->addPersistentReactor(ids[7]);
  EXPECT_EQ(style->persistentReactors().size(), ids.size());
  for (OdDbObjectId id : ids) style->removePersistentReactor(id);
  EXPECT_TRUE(style->persistentReactors().empty());
}

// Else the system would end the program.
TEST(Undo, ChangesEndWhileThereIsMemoryLeftAndAreTakenBack) {
  OdDbDatabase drawing;
  OdDbObjectIdArray dots;
  for (int i = 0; i < 100000; ++i) dots.append(addDot(drawing, i));
  const Places before = dotsOf(drawing);
  const Step step(drawing, L"MOVE");
  const uint64_t start = undoPosition(drawing);
  const MemoryLimit memory(200'000'000);
  const auto moveAll = [&] {
    // Up to 99 rounds of 100000 moves, 9.9 million in all, so that the growing log meets the limit
    // before the loop is done.
    for (int i = 1; i < 100; ++i, drawing.startUndoRecord())
      for (OdDbObjectId dot : dots) moveDot(dot, -i);
  };
  EXPECT_THROW(moveAll(), std::bad_alloc);
  // The exception has to come while there is still room, because taking the changes back needs
  // memory itself.
  EXPECT_GT(availableMemory(), 20'000'000);
  // Goes back to the position taken before the first move, although the step is still open.
  revertIncomplete(drawing, start);
  EXPECT_EQ(dotsOf(drawing), before);
}
