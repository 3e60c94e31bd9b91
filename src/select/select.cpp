// SELECT, PSELECT and SELGRIPS: objects are selected first, what happens to them comes later.
#include "app/command.h"
#include "core/variables.h"
#include "editor/command_stack.h"
#include "editor/selection.h"

namespace {

class CKvSelectCmd final : public RxCommand {
  int execute() override;
};

// With PICKADD 0 or 1 they are only the previous selection of the next command.
int CKvSelectCmd::execute() {
  RxSelectSet selection;
  selection.setRejectNonCurrentSpace(true);
  selection.setSubentity(true);
  selection.setRejectPaperSpaceViewport(true);
  if (selection.userSelect() == kSelected && shortVariable(L"PICKADD") == 2) kvedSSSetFirst(selection);
  return RTNORM;
}

class CKvPSelectCmd final : public RxCommand {
  int execute() override;
};

int CKvPSelectCmd::execute() {
  clearPickfirst();
  RxSelectSet selection;
  selection.setRejectPaperSpaceViewport(true);
  if (selection.userSelect() != kSelected) return RTCAN;
  kvedSSSetFirst(selection);
  return RTNORM;
}

ANNOUNCE_COMMAND(CKvSelectCmd);
ANNOUNCE_COMMAND(CKvPSelectCmd);

}  // namespace
