// STYLE and DDSTYLE: the dialog of text styles.
#include "app/command.h"
#include "editor/command_stack.h"
#include "text/style_dialog.h"

namespace {

// An expression or a script that wants no dialog is asked at the command line.
class CKvStyleCmdDlg final : public RxCommand {
  int execute() override {
    if (!isDialogWanted()) return runCommandObject("CKvStyleCmd"), RTNORM;
    runTextStyleDialog();
    return RTNORM;
  }
};

class CKvDDStyleCmdDlg final : public RxCommand {
  int execute() override {
    runTextStyleDialog();
    return RTNORM;
  }
};

ANNOUNCE_COMMAND(CKvStyleCmdDlg);
ANNOUNCE_COMMAND(CKvDDStyleCmdDlg);

}  // namespace
