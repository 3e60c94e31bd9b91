// One run of kvedSSGet: finds objects in the way the mode says, and keeps those that its rules allow.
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
    SelectionSet replaced;  // what was selected instead, with PICKADD 0
  };

  bool takePickfirst();
  HostStatus askUser();
  Next handle(const Answer& answer);
  Next handle(const SelectionReply& reply);
  Next useMethod(const OdString& method);
  int wanted() const;  // PickWhat
  Next pick(Answer answer);
  bool chooseFrom(const OdGePoint3d& point, SelectionSet& found) const;  // false: given up
  Next windowFrom(const OdGePoint3d& corner);
  Next join(const SelectionSet& found, bool byHand = true, int frozen = 0);
  Next fail(int reason);
  void tellFailed(FailedSelection method);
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
  bool multiple_ = false;  // the next Enter ends the picks, not the selection
  bool single_ = false;    // the first that finds something ends it
  OdString remarks_;       // of the command, about what it doesn't take
  int locked_ = 0, filtered_ = 0, elsewhere_ = 0, hidden_ = 0, frozen_ = 0;
};

// A pick at the command prompt changes the pick-first set. Answers the command that was typed in place of the window's
// other corner, or nothing.
OdString pickWithoutCommand(EditorSession& session, const Answer& answer);
void setErrno(int reason);
void tellMiss();  // unless the command has words of its own
