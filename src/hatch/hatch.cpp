// The commands HATCH, BHATCH, GRADIENT and HATCHEDIT. They open the dialog, or use the command line when called by a
// program.
#include "app/command.h"
#include "editor/command_stack.h"
#include "hatch/edited_hatch.h"
#include "hatch/hatch_dialog.h"

namespace {

class CKvHatchCmd final : public RxCommand {
  int execute() override {
    if (!takeDialogRequest()) return hatchFromProgram();
    CKvHatchDlg().DoModal();
    return RTNORM;
  }
};

class CKvBBHatchCmd final : public RxCommand {
  int execute() override {
    if (takeDialogRequest())
      CKvHatchDlg().DoModal();
    else
      runCommandObject("CKvBHatchCmd");
    return RTNORM;
  }
};

class CKvGradientCmd final : public RxCommand {
  int execute() override {
    CKvHatchDlg({}, true).DoModal();
    return RTNORM;
  }
};

class CKvHatchEditCmd final : public RxCommand {
  int execute() override {
    if (!takeDialogRequest()) {
      runCommandObject("CKvSubHatchEditcmd");
      return RTNORM;
    }
    OdDbObjectId id;
    if (selectHatchForEdit(id, true) != RTNORM) return RTCAN;
    CKvHatchDlg(id).DoModal();
    return RTNORM;
  }
};

REGISTER_COMMAND(CKvHatchCmd);
REGISTER_COMMAND(CKvBBHatchCmd);
REGISTER_COMMAND(CKvGradientCmd);
REGISTER_COMMAND(CKvHatchEditCmd);

}  // namespace
