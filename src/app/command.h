// The base of every command. The host runs a command by making an object of its class, calling execute and deleting it.
//
//   class LineCmd final : public RxCommand {
//     int execute() override;  // the dialogue, in order
//   };
//   ANNOUNCE_COMMAND(LineCmd);  // its names and flags stand in command_table.cpp
#pragma once
#include "app/announce.h"
#include "core/resbuf.h"
#include "database/id.h"

class CCommandSSGetFilterReactor;
class SelectionSet;

class RxCommand {
 public:
  RxCommand();
  virtual ~RxCommand();  // gives saved variables their values back, newest first
  RxCommand(const RxCommand&) = delete;
  RxCommand& operator=(const RxCommand&) = delete;

  virtual int execute() = 0;  // a HostStatus, which nobody reads
  // The global name, "PLINE", which RxCmdManager gives. Some say another one, with "CMD" at its end.
  virtual const wchar_t* internalName() const { return globalName_.c_str(); }

  // All changes from here to the end of the command, or to endUndoGroup, are taken back by one U. Without a name the
  // group is called after the command.
  void beginUndoGroup(const wchar_t* name = nullptr);
  void endUndoGroup();
  virtual void undoMark();
  virtual void undoBack();  // to the last mark; without one it says that everything is undone
  int undoMarkCount() const { return undoMarkCount_; }

  // Keeps the value of a system variable; the command changes it then as it likes.
  void saveSysVar(const wchar_t* name);
  void restoreLastSavedSysVar();

  // While it is installed, the command is asked about every object that joins a selection.
  void installSelectionFilter();
  void removeSelectionFilter();
  virtual bool rejectSelectedObject(OdDbObjectId) { return false; }
  virtual void reportRejectedObjects(const OdDbObjectIdArray& /*selected*/, const OdDbObjectIdArray& /*newlySelected*/,
                                     const OdDbObjectIdArray& /*rejected*/) {}
  virtual void resetSelectionFilter(int /*failedMethod*/) {}  // a pick, window … found nothing: a FailedSelection

 private:
  friend class RxCmdManager;
  struct SavedSysVar {
    OdString name;
    OdResBuf value;
  };
  OdString globalName_;
  std::vector<SavedSysVar> savedSysVars_;
  int undoMarkCount_ = 0;
  bool hasUndoGroup_ = false;
  std::unique_ptr<CCommandSSGetFilterReactor> selectionFilter_;
};

// "PLINE", "PLINECMD" → "PLINE": what a command's undo group is called.
OdString undoNameOf(const OdString& internalName);

// Runs a command inside the running one, without a step or notifications of its own.
void runCommandObject(const char* commandClass);
// As if the user had selected these before.
void runCommandObject(const char* commandClass, const SelectionSet& selected);

#define ANNOUNCE_COMMAND(Class) ANNOUNCE_CLASS(Class, RxCommand)
