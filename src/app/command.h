// RxCommand, the base class of all commands. To run a command, the host creates an object of its class, calls execute
// and deletes it.
//
//   class LineCmd final : public RxCommand {
//     int execute() override;  // prompts and changes, in order
//   };
//   REGISTER_COMMAND(LineCmd);  // its names and flags are defined in command_table.cpp
#pragma once
#include "app/registration.h"
#include "core/resbuf.h"
#include "editor/monitors.h"

class CCommandSSGetFilterReactor;
class KvApDocument;
class SelectionSet;

class RxCommand : public KvEdInputPointMonitor {
 public:
  RxCommand();
  ~RxCommand() override;  // restores saved system variables, newest first
  RxCommand(const RxCommand&) = delete;
  RxCommand& operator=(const RxCommand&) = delete;

  virtual int execute() = 0;  // returns a HostStatus; RTERROR counts as a rejected answer
  // The global name, e.g. "PLINE"; set by RxCmdManager. Some commands return another name, which ends with "CMD".
  virtual const wchar_t* internalName() const { return globalName_.c_str(); }

  // Groups all changes until endUndoGroup, or the end of the command, into a single undo step. The default name is that
  // of the command.
  void beginUndoGroup(const wchar_t* name = nullptr);
  void endUndoGroup();
  virtual void undoMark();
  virtual void undoBack();  // to the last mark; if there is none, prints that everything has been undone
  int undoMarkCount() const { return undoMarkCount_; }

  // Saves a system variable, so that the command can change it temporarily. The destructor restores it.
  void saveSysVar(VariableName name);
  void restoreLastSavedSysVar();

  // While it observes the prompts of the current document, the command knows the last cursor position.
  void addInputPointMonitor();
  void removeInputPointMonitor();
  bool isMonitorAdded() const { return monitored_; }
  bool lastMonitoredPoint(OdGePoint3d& point) const;  // false if there was none yet
  int monitorInputPoint(const KvEdInputPoint& input, KvEdInputPointMonitorResult& result) override;

  // After this call, rejectSelectedObject is called for each object that is added to a selection.
  void installSelectionFilter();
  void removeSelectionFilter();
  virtual bool rejectSelectedObject(OdDbObjectId) { return false; }
  virtual void reportRejectedObjects(const OdDbObjectIdArray& /*selected*/, const OdDbObjectIdArray& /*newlySelected*/,
                                     const OdDbObjectIdArray& /*rejected*/) {}
  // A selection attempt found nothing; the argument is a FailedSelection.
  virtual void resetSelectionFilter(int /*failedMethod*/) {}

 private:
  friend class RxCmdManager;
  struct SavedSysVar {
    VariableName name;
    OdResBuf value;
  };
  OdString globalName_;
  std::vector<SavedSysVar> savedSysVars_;
  KvApDocument* monitored_ = nullptr;
  std::optional<OdGePoint3d> lastPoint_;
  int undoMarkCount_ = 0;
  bool hasUndoGroup_ = false;
  std::unique_ptr<CCommandSSGetFilterReactor> selectionFilter_;
};

// Name of the undo group: "PLINE" for "PLINE" or "PLINECMD".
OdString undoNameOf(const OdString& internalName);

// Runs a command within the current one, without its own undo step and notifications.
void runCommandObject(const char* commandClass);
// The same, with a selection as if the user had made it before the command.
void runCommandObject(const char* commandClass, const SelectionSet& selected);

#define REGISTER_COMMAND(Class) REGISTER_CLASS(Class, RxCommand)
