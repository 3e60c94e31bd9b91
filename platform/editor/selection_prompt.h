// Implementation of kvedSSGet: a single selection process with its mode, prompts and filter.
#pragma once
#include "editor/object_filter.h"
#include "editor/prompt.h"
#include "editor/selection.h"
#include "editor/selection_mode.h"

class SelectionRun {
 public:
  SelectionRun(const OdString& mode, SelectionPrompts prompts, const OdResBufList& filter);

  HostStatus run(const OdArray<OdGePoint3d>& points, SelectionSet& result);

 private:
  enum class Next { kAsk, kDone };
  struct Step {
    SelectionSet objects;
    bool removed;
    SelectionSet replaced;  // previous selection, replaced because PICKADD is 0
  };

  bool takePickfirst();
  HostStatus askUser();
  Next handle(const Answer& answer);
  Next handle(const SelectionReply& reply);
  Next useMethod(const OdString& method);
  int wanted() const;  // PickWhat flags
  Next pick(Answer answer);
  bool chooseFrom(const OdGePoint3d& point, SelectionSet& found) const;  // false: cancelled
  Next windowFrom(const OdGePoint3d& corner);
  Next join(const SelectionSet& found, bool byHand = true, int frozen = 0);
  Next fail(int reason);
  void notifyFailed(FailedSelection method);
  bool askPoints(SelectBy method, OdArray<OdGePoint3d>& points);
  Next askGroup();
  void undo();

  SelectionSet allowed(const SelectionSet& found);
  void addGroups(SelectionSet& found);
  OdString notSeen() const;
  void report(int found, int duplicates, int removed);
  OdString promptText() const;

  EditorSession& session_;
  SelectionMode mode_;
  SelectionPrompts prompts_;
  ObjectFilter filter_;
  SelectionSet set_;
  std::vector<Step> steps_;
  HostStatus status_ = RTNORM;
  bool removing_ = false;
  bool multiple_ = false;  // Enter ends the Multiple mode, not the selection
  bool single_ = false;    // ends after the first successful pick
  OdString remarks_;       // messages of the command about objects that it rejects
  int locked_ = 0, filtered_ = 0, elsewhere_ = 0, hidden_ = 0, frozen_ = 0;
};

// Handles a pick while no command is running: changes the pickfirst set. If the user types a command instead of the
// second corner of a window, returns that command, else an empty string.
OdString pickWithoutCommand(EditorSession& session, const Answer& answer);
// Palettes may highlight objects without selecting them, until the user presses Esc or clicks in the drawing.
void endPaletteHighlights();
void setErrno(int reason);
void reportMiss();  // unless the command has words of its own
