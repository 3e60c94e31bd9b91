// The undo log of a drawing: a list of all changes, each of which can be reverted. Undo, redo, transactions and their
// notifications are built on it. Internal to this folder.
#pragma once
#include <climits>
#include <deque>
#include <span>
#include <unordered_map>
#include <variant>

#include "core/memory_budget.h"
#include "database/slot.h"

class ChangeLog {
 public:
  explicit ChangeLog(OdDbDatabase* database, bool enabled) : database_(database), enabled_(enabled) {}
  ~ChangeLog() { clear(); }
  ChangeLog(const ChangeLog&) = delete;

  // ---- Recording ----
  bool isRecording() const { return (enabled_ || transactions_ || depth_) && !disabled_; }
  bool isKept(const OdDbStub* slot) const { return slot->keptAt == time_; }
  void keepState(OdDbStub* slot);                         // called before the first change after a boundary
  void keptNow(OdDbStub* slot) { slot->keptAt = time_; }  // no copy needed: another entry restores the object
  void appended(OdDbStub* slot);
  void erasing(OdDbStub* slot);    // called before the erased flag is set or cleared
  void changed(OdDbStub* slot, std::unique_ptr<LoggedChange> change);
  void replace(OdDbStub* slot, std::unique_ptr<LoggedChange> change);  // also makes the change
  // Takes an object that was replaced in its slot. It is deleted once neither undo nor an open handle refers to it.
  void retire(OdDbStub* slot, std::unique_ptr<OdDbObject> object);

  // ---- Undo steps ----
  void beginStep(const wchar_t* name);
  void endStep();
  int undoSteps(int count);
  int redoSteps(int count);
  // The current step doesn't count until it has changed something.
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
  // State of the object before the current step, or before its last nested step ended. Null if it is unknown or the
  // object is unchanged since.
  const OdDbObject* beforeStep(const OdDbStub* slot);
  // Includes new, erased and restored objects; may contain duplicates.
  std::vector<OdDbStub*> changedInStep() const;
  // See undoable_state.h.
  size_t hashOfChangesSince(uint64_t place, bool (*counts)(const OdDbObject*)) const;
  // Handles only increase, so every object with a higher one was created in the current step.
  bool isOfThisStep(const OdDbStub* slot) const {
    return !firstHandles_.empty() && slot->handle >= firstHandles_.back();
  }

  // ---- Transactions ----
  size_t startTransaction();  // returns its start position in the log
  void endTransaction();
  void abortTransaction(size_t start);

  void disable(bool disable) {  // use the RAII guard Unrecorded
    disabled_ += disable ? 1 : -1;
    boundary();  // states saved before are outdated once unrecorded changes follow
  }
  void switchView(bool begin) { viewSwitches_ += begin ? 1 : -1; }       // use the RAII guard ViewSwitch
  void userChanges(bool begin) { userChangesDepth_ += begin ? 1 : -1; }  // see beginUserChanges
  void clear();
  // Clears the log and enables undo: the drawing is about to be shown in a window.
  void restart() {
    clear();
    enabled_ = true;
  }
  // Identifies a state of the drawing: equal values mean equal contents, also after undo and redo.
  uint64_t place() {
    boundary();
    return lastEntry();
  }
  // Sets kAsInFile for all objects after reading a drawing, except for those that can't be found in the file again:
  // their handles start at `firstNewHandle`, since the file has none for them. `except`: handles of objects that were
  // already changed or erased in a recovered drawing.
  void markAsInFile(uint64_t firstNewHandle, std::span<const uint64_t> except = {});
  // Sets kAsInFile again for objects that automatic changes have left with the same contents as in the file.
  void findAsInFile();
  void followFile(bool begin) { followsFile_ += begin ? 1 : -1; }  // use the RAII guard FollowsFromFile
  void dropIfLast(uint64_t from, uint64_t to) {  // discards the entries between two places, unless others followed
    if (lastEntry() != to) return;
    while (!entries_.empty() && entries_.back().number > from) entries_.pop_back();
  }
  void markConsistent();
  void revertToConsistent();
  void revertIncomplete(uint64_t from);
  // Objects that undo and redo restored since the last call, with the index of the folder for their relative paths.
  using BroughtBack = std::unordered_map<const OdDbStub*, int>;
  BroughtBack takeBroughtBack() { return std::exchange(broughtBack_, {}); }

 private:
  struct Entry {
    using State = std::unique_ptr<OdDbObject>;  // copy of the object's former state
    using Other = std::unique_ptr<LoggedChange>;
    OdDbStub* slot;
    std::variant<OdDbStub::Flags, State, Other> change;  // for Flags: kUnappended or kErased, which was toggled
    uint64_t number = 0;
    bool isViewChange =
        false;  // only switches the layout, view or viewport, or is an automatic update; doesn't prevent redo
    int userChangesDepth = 0;  // nesting depth of beginUserChanges()
    int folder = 0;            // index of the drawing's folder at that time: relative paths in the object start there
    bool wasAsInFile = false;  // before the change
    const void* place() const;
    bool isAppended() const;
  };
  struct Step {
    OdString name;
    size_t begin;  // index into entries_
  };
  struct UndoneStep {
    Step step;
    std::vector<Entry> entries;  // last change first
  };
  struct Touched {
    OdDbStub* slot;
    bool wasThere, wasErased;
  };

  size_t consistentCount() const { return revertsTo_ ? *revertsTo_ : countTo(consistent_); }
  size_t countTo(uint64_t place) const;
  uint64_t lastEntry() const { return entries_.empty() ? dropped_ : entries_.back().number; }
  bool canRedo() const;
  void revertViewChanges();
  void push(Entry entry);
  void leaveFile(OdDbStub* slot);  // called before a change: clears the object's flag kAsInFile
  void boundary() {
    ++time_;
    before_.clear();
    beforeRead_ = 0;
  }
  std::optional<Step> setOwnStepAside();
  bool isSameView(const Entry& entry) const;
  void dropRestoredValues();
  void dropOldest(size_t count);
  void dropEmptySteps();
  void dropOldSteps();
  void swap(Entry& entry);
  void notifyStepEnded() const;
  void touch(OdDbStub* slot, bool changed);
  void notifyTouched();
  void forget(std::vector<Entry> undone);
  void dropUndone();
  void revertTo(size_t to, std::vector<Entry>* undone);
  void revertOwnChanges(size_t to);
  bool userChangesDependOn(size_t from) const;
  void freeRetired();

  OdDbDatabase* database_;
  bool enabled_;
  int keptSteps_ = INT_MAX;
  int followsFile_ = 0;
  int disabled_ = 0, transactions_ = 0, depth_ = 0, viewSwitches_ = 0, userChangesDepth_ = 0;
  bool joins_ = false;  // the outermost step is merged into the previous one
  bool groupOpen_ = false;
  uint32_t time_ = 1;
  std::deque<Entry> entries_;
  uint64_t last_ = 0, dropped_ = 0;  // numbers of the newest entry and of the newest discarded one
  uint64_t consistent_ = 0;          // newest entry when the program last waited for user input
  std::optional<size_t> revertsTo_;  // position that revertTo() is reverting to, while it runs
  // Limits the memory for saved states since then; updating dependent objects needs some, too.
  MemoryBudget wanted_{0.25};
  // Cache of beforeStep(), filled from the first entries of the step.
  std::unordered_map<const OdDbStub*, const OdDbObject*> before_;
  // Number of entries that before_ covers, and index of the first one.
  size_t beforeRead_ = 0, stepBegin_ = 0;
  std::vector<Step> steps_;
  std::vector<size_t> marks_;
  std::vector<uint64_t> firstHandles_;  // next free handle at the beginning of each open step
  std::vector<size_t> outerMarks_;      // number of marks at the beginning of each nested step
  std::vector<UndoneStep> undone_;
  uint64_t undoneTo_ = 0;  // number of the last entry that wasn't undone
  std::vector<Touched> touched_;
  BroughtBack broughtBack_;
  std::vector<std::pair<OdDbStub*, std::unique_ptr<OdDbObject>>> retired_;
  std::unordered_map<OdDbStub*, size_t> hashesInFile_;  // contents of objects before their first automatic change
};
