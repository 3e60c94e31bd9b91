// STYLE and DDSTYLE: open the text style dialog.
#include "app/command.h"
#include "editor/command_stack.h"
#include "text/style_dialog.h"

namespace {

// When called from LISP or from a script without dialogs, uses the command line instead.
class CKvStyleCmdDlg final : public RxCommand {
  int execute() override {
    if (!takeDialogRequest()) {
      runCommandObject("CKvStyleCmd");
      return RTNORM;
    }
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

REGISTER_COMMAND(CKvStyleCmdDlg);
REGISTER_COMMAND(CKvDDStyleCmdDlg);

}  // namespace
