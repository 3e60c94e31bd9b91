// The commands U, UNDO, REDO and MREDO.
#include <climits>

#include "core/translation.h"
#include "database/database.h"
#include "database/undoable_state.h"
#include "database/unrecorded.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/refusal.h"
#include "editor/views.h"
#include "host_commands.h"

namespace {

// Positions in the undo history, as numbers of steps: of marks, of the open group, and before each U or UNDO that REDO
// can revert. Marks that were undone are restored together with the steps before them.
struct Places {
  std::vector<int> marks, marksAhead;
  std::optional<int> group;
  std::vector<int> undone;
  uint64_t undoneTo = 0;  // undoPosition() after the last undo; a view that was changed since isn't redone
};

class PlacesOfDrawings final : public KvApDocManagerReactor {
 public:
  PlacesOfDrawings() { kvDocManagerPtr()->addReactor(this); }
  Places& current() { return places_[kvDocManagerPtr()->curDocument()]; }

 private:
  void documentToBeDestroyed(KvApDocument* document) override { places_.erase(document); }
  std::map<KvApDocument*, Places> places_;
};

Places& places() {
  static PlacesOfDrawings& all = *new PlacesOfDrawings;
  return all.current();
}

void undo(int count) {
  OdDbDatabase* drawing = curDatabase();
  Places& places = ::places();
  if (drawing->redoName().empty()) {
    places.undone.clear();
    places.marksAhead.clear();
    places.undoneTo = UINT64_MAX;
  }
  bool isNoted = false;
  for (int done = 0; done < count; ++done) {
    if (places.group && drawing->stepCount() <= *places.group) {
      return kvutPrintf(Text{0, L"\nThe group begins here. UNDO End closes it."});
    }
    const OdString name = drawing->undoName();
    const int steps = drawing->stepCount();
    if (!drawing->undoSteps(1)) {
      return kvutPrintf(done ? Text{0, L"\nEverything has been undone."} : Text{0, L"\nThere is nothing to undo."});
    }
    kvutPrintf(L"\n%s", name.upper());
    if (const uint64_t now = undoPosition(*drawing); now < places.undoneTo) {
      if (!std::exchange(isNoted, true)) places.undone.push_back(steps);
      places.undoneTo = now;
    }
    while (!places.marks.empty() && places.marks.back() > drawing->stepCount()) {
      places.marksAhead.push_back(places.marks.back());
      places.marks.pop_back();
    }
    if (!places.marks.empty() && places.marks.back() == drawing->stepCount()) kvutPrintf(Text{0, L"\nMark reached."});
  }
}

void backToMark() {
  Places& places = ::places();
  const int group = places.group.value_or(0);
  if (!places.marks.empty() && places.marks.back() >= group) {
    const int mark = places.marks.back();
    places.marks.pop_back();
    undo(curDatabase()->stepCount() - mark);
    return places.marksAhead.push_back(mark);
  }
  kvedInitGet(0, L"Yes No");
  OdString answer;
  const HostStatus status = kvedGetKword(Text{0, L"\nThere is no mark. Undo everything? [Yes/No] <No>: "}, answer);
  if (status == RTNORM && answer == L"Yes") undo(curDatabase()->stepCount() - group);
}

void endGroup() {
  Places& places = ::places();
  if (!places.group) return void(refuse(Text{0, L"\nNo group is open."}));
  const int before = curDatabase()->stepCount();
  curDatabase()->joinSteps(*places.group, L"GROUP");
  for (std::vector<int>* ahead : {&places.undone, &places.marksAhead})
    for (int& steps : *ahead) steps -= before - curDatabase()->stepCount();
  std::erase_if(places.marks, [&](int mark) { return mark > *places.group; });
  places.group.reset();
}

void beginGroup() {
  if (places().group) endGroup();
  places().group = curDatabase()->stepCount();
}

void askWhetherMacrosAreOneStep() {
  kvedInitGet(0, L"ON OFF");
  OdString answer;
  if (kvedGetKword(Text{0, L"\nTake back a macro as one step? [ON/OFF] <ON>: "}, answer) == RTCAN) return;
  joinStepsOfMacros(answer != L"OFF");
}

void askHowManyAreKept() {
  kvedInitGet(0, L"All None One");
  OdString answer;
  if (kvedGetKword(Text{0, L"\nCommands that can be undone [All/None/One] <All>: "}, answer) == RTCAN) return;
  curDatabase()->keepSteps(answer == L"None" ? 0 : answer == L"One" ? 1 : INT_MAX);
  places() = {};
}

bool isOff() { return !curDatabase()->keptSteps(); }

void u() {
  if (isOff()) return kvutPrintf(Text{0, L"\nUndo is turned off. UNDO turns it on."});
  undo(1);
}

void undoCommand() {
  if (isOff()) return askHowManyAreKept();
  int count = 1;
  kvedInitGet(kNoZero | kNoNegative, L"Auto Control BEgin End Mark Back");
  switch (kvedGetInt(Text{0, L"\nNumber of commands to undo, or [Auto/Control/BEgin/End/Mark/Back] <1>: "}, count)) {
    case RTNORM:
    case RTNONE:
      return undo(count);
    case RTKWORD:
      break;
    default:
      return;
  }
  const OdString option = chosenKeyword();
  if (option == L"Auto") askWhetherMacrosAreOneStep();
  if (option == L"Control") askHowManyAreKept();
  if (option == L"BEgin") beginGroup();
  if (option == L"End") endGroup();
  if (option == L"Mark") places().marks.push_back(curDatabase()->stepCount());
  if (option == L"Back") backToMark();
}

void redo(int count) {
  Places& places = ::places();
  for (int done = 0; done < count; ++done) {
    const OdString name = curDatabase()->redoName();
    const int steps = curDatabase()->stepCount();
    const OdDbObjectId viewport = curDatabase()->activeViewportId();
    const ViewState view = currentView();
    if (!curDatabase()->redoSteps(1)) {
      if (!done) kvutPrintf(Text{0, L"\nThere is nothing to redo."});
      return;
    }
    places.undoneTo = undoPosition(*curDatabase());
    // Redoing has reverted changes of the view since the undo. The user still wants to see the same place.
    if (curDatabase()->stepCount() <= steps && curDatabase()->activeViewportId() == viewport) {
      const Unrecorded looking(curDatabase());
      setCurrentView(view);
    }
    kvutPrintf(L"\n%s", name.upper());
    while (!places.marksAhead.empty() && places.marksAhead.back() <= curDatabase()->stepCount()) {
      const int mark = places.marksAhead.back();
      places.marksAhead.pop_back();
      if (places.marks.empty() || places.marks.back() < mark) places.marks.push_back(mark);
    }
  }
}

// Redoes everything that one U or UNDO has undone.
void redoLast() {
  redo(1);
  std::vector<int>& undone = places().undone;
  const int now = curDatabase()->stepCount();
  std::erase_if(undone, [&](int steps) { return steps < now; });
  if (!undone.empty() && !curDatabase()->redoName().empty()) redo(undone.back() - now);
}

void mredo() {
  int count = 1;
  kvedInitGet(kNoZero | kNoNegative, L"All Last");
  const HostStatus status = kvedGetInt(Text{0, L"\nNumber of commands to redo, or [All/Last] <1>: "}, count);
  if (status == RTCAN) return;
  const OdString option = chosenKeyword();
  if (option == L"Last")
    redoLast();
  else
    redo(option == L"All" ? INT_MAX : count);
}

}  // namespace

void addUndoCommands() {
  addHostCommand(L"U", u, kOutsideUndoSteps | kNotInsideOthers);
  addHostCommand(L"UNDO", undoCommand, kOutsideUndoSteps | kNotInsideOthers);
  addHostCommand(L"REDO", redoLast, kOutsideUndoSteps | kNotInsideOthers);
  addHostCommand(L"MREDO", mredo, kOutsideUndoSteps | kNotInsideOthers);
}
