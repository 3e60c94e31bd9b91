// SELECT, PSELECT and SELGRIPS: select objects without running another command.
#include "app/command.h"
#include "core/variables.h"
#include "editor/command_stack.h"
#include "editor/selection.h"

namespace {

class CKvSelectCmd final : public RxCommand {
  int execute() override;
};

// The objects remain selected only with PICKADD 2. Otherwise they are available as the previous selection.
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

REGISTER_COMMAND(CKvSelectCmd);
REGISTER_COMMAND(CKvPSelectCmd);

}  // namespace
