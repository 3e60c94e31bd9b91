// U, UNDO and REDO take back whole commands.
#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input.h"
#include "host_commands.h"

static void undo(int count) {
  for (int i = 0; i < count; ++i) {
    const OdString name = curDatabase()->undoName();
    if (!curDatabase()->undoSteps(1)) return kvutPrintf(L"\nEverything has been undone.");
    kvutPrintf(L"\n%s", name);
  }
}

static void redo() {
  const OdString name = curDatabase()->redoName();
  curDatabase()->redoSteps(1) ? kvutPrintf(L"\n%s", name) : kvutPrintf(L"\nNothing to redo.");
}

static void undoCommand() {
  int count = 1;
  kvedInitGet(kNoZero | kNoNegative);
  const HostStatus status = kvedGetInt(L"\nNumber of commands to undo <1>: ", count);
  if (status == RTNORM || status == RTNONE) undo(count);
}

void addUndoCommands() {
  addHostCommand(
      L"U", [] { undo(1); }, kOutsideUndoSteps);
  addHostCommand(L"UNDO", undoCommand, kOutsideUndoSteps);
  addHostCommand(L"REDO", redo, kOutsideUndoSteps);
}
