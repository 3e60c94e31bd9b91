// Everything that happened to a drawing, in order, with the way back. Undo, transactions and their notifications all
// run on it. For the sources of this folder.
#pragma once
#include <climits>
#include <deque>
#include <unordered_map>
#include <variant>

#include "core/memory_left.h"
#include "database/slot.h"

class ChangeLog {
 public:
  explicit ChangeLog(OdDbDatabase* database, bool enabled) : database_(database), enabled_(enabled) {}
  ~ChangeLog() { clear(); }
  ChangeLog(const ChangeLog&) = delete;

  // ---- What happens ----
  bool isRecording() const { return (enabled_ || transactions_ || depth_) && !disabled_; }
  bool isKept(const OdDbStub* slot) const { return slot->keptAt == time_; }
  void keepState(OdDbStub* slot);                         // before the first change after a boundary
  void keptNow(OdDbStub* slot) { slot->keptAt = time_; }  // no copy needed: another entry takes it all back
  void appended(OdDbStub* slot);
  void erasing(OdDbStub* slot);  // before the flag changes, either way
  void changed(OdDbStub* slot, std::unique_ptr<LoggedChange> change);
  // An object that left its slot. It lives as long as undo may want it and somebody has it open.
  void retire(OdDbStub* slot, std::unique_ptr<OdDbObject> object);

  // ---- Steps ----
  void beginStep(const wchar_t* name);
  void endStep();
  int undoSteps(int count);
  int redoSteps(int count);
  // The step that goes on is none while it has changed nothing.
  OdString undoName() const { return stepCount() ? steps_[size_t(stepCount()) - 1].name : OdString(); }
  OdString redoName() const { return canRedo() ? undone_.back().step.name : OdString(); }
  int stepCount() const;
  void joinSteps(int from, const wchar_t* name);
  void keepSteps(int count);
  int keptSteps() const { return keptSteps_; }

  void mark(const wchar_t* name);
  void group(bool begin);
  bool isGroupOpen() const { return groupOpen_; }
  void undoToMark();
  int marks() const { return int(marks_.size()); }
  // What the slot held when this step began, or the last one within it ended; null when that is not known, or nothing
  // has changed it since.
  const OdDbObject* beforeStep(const OdDbStub* slot);
  std::vector<OdDbStub*> changedInStep() const;  // since then, or made; some several times
  // Handles only grow: whatever has a higher one came into being in the step that is going on.
  bool isOfThisStep(const OdDbStub* slot) const {
    return !firstHandles_.empty() && slot->handle >= firstHandles_.back();
  }

  // ---- Transactions ----
  size_t startTransaction();  // gives its place in the log
  void endTransaction();
  void abortTransaction(size_t start);

  void disable(bool disable) {  // Unrecorded does it for a scope
    disabled_ += disable ? 1 : -1;
    boundary();  // what changed unrecorded is not kept
  }
  void look(bool begin) { looks_ += begin ? 1 : -1; }            // LookElsewhere does it for a scope
  void meanwhile(bool begin) { usersSteps_ += begin ? 1 : -1; }  // see beginMeanwhile
  void clear();
  void beginAnew() { clear(), enabled_ = true; }  // it comes to a window, whatever it was made for
  // The drawing is the same whenever this is: undo and redo lead back to it.
  uint64_t place() {
    boundary();
    return lastEntry();
  }
  void dropIfLast(uint64_t from, uint64_t to) {  // what was recorded between two places, unless more has been since
    if (lastEntry() != to) return;
    while (!entries_.empty() && entries_.back().number > from) entries_.pop_back();
  }
  void noteWhole();
  void backToWhole();
  void takeBackUnfinished(uint64_t from);
  // Objects that undo and redo have brought back since the last call, with the number of their folder.
  using BroughtBack = std::unordered_map<const OdDbStub*, int>;
  BroughtBack takeBroughtBack() { return std::exchange(broughtBack_, {}); }

 private:
  struct Entry {
    using State = std::unique_ptr<OdDbObject>;  // as the object was
    using Other = std::unique_ptr<LoggedChange>;
    OdDbStub* slot;
    std::variant<OdDbStub::Flags, State, Other> change;  // kUnappended and kErased are flags that turned over
    uint64_t number = 0;
    bool isLook = false;  // at another sheet or viewport, or something that follows by itself
    int usersSteps = 0;   // that went on
    int folder = 0;       // of those where the drawing lay: from there the paths lead that the object holds
    const void* place() const;
    bool isAppended() const;
  };
  struct Step {
    OdString name;
    size_t begin;  // in entries_
  };
  struct UndoneStep {
    Step step;
    std::vector<Entry> entries;  // last change first
  };
  struct Touched {
    OdDbStub* slot;
    bool wasThere, wasErased;
  };

  size_t wholeCount() const { return takesBackTo_ ? *takesBackTo_ : countTo(whole_); }
  size_t countTo(uint64_t place) const;
  uint64_t lastEntry() const { return entries_.empty() ? dropped_ : entries_.back().number; }
  bool canRedo() const;
  int takeBackLooks();  // gives how many steps these were
  void push(Entry entry);
  void boundary() { ++time_, before_.clear(), beforeRead_ = 0; }
  std::optional<Step> setOwnStepAside();
  bool isSameView(const Entry& entry) const;
  void forgetPassingChanges();
  void dropOldest(size_t count);
  void dropEmptySteps();
  void dropOldSteps();
  void swap(Entry& entry);
  void tellStepEnded() const;
  void touch(OdDbStub* slot, bool changed);
  void tellTouched();
  void forget(std::vector<Entry> undone);
  void dropUndone();
  void takeBack(size_t to, std::vector<Entry>* undone);
  void takeBackOwn(size_t to);
  bool hangsTogether(size_t from) const;
  void freeRetired();

  OdDbDatabase* database_;
  bool enabled_;
  int keptSteps_ = INT_MAX;
  int disabled_ = 0, transactions_ = 0, depth_ = 0, looks_ = 0, usersSteps_ = 0;
  bool joins_ = false;  // the outermost step goes on with the one before it
  bool groupOpen_ = false;
  uint32_t time_ = 1;
  std::deque<Entry> entries_;
  uint64_t last_ = 0, dropped_ = 0;    // numbers of the entry made last, and of the last one too old to be kept
  uint64_t whole_ = 0;                 // that of the last one when the program waited for its user
  std::optional<size_t> takesBackTo_;  // as long as it does
  WantedMemory wanted_{0.25};          // since then, for kept states; what follows a change takes some, too
  std::unordered_map<const OdDbStub*, const OdDbObject*> before_;  // see beforeStep; made from the first entries
  size_t beforeRead_ = 0, stepBegin_ = 0;                          // so many, from there on
  std::vector<Step> steps_;
  std::vector<size_t> marks_;
  std::vector<uint64_t> firstHandles_;  // that were free when each step began that goes on
  std::vector<size_t> outerMarks_;      // how many marks there were when each inner step began
  std::vector<UndoneStep> undone_;
  uint64_t undoneTo_ = 0;  // the last entry that was left
  std::vector<Touched> touched_;
  BroughtBack broughtBack_;
  std::vector<std::pair<OdDbStub*, std::unique_ptr<OdDbObject>>> retired_;
};
