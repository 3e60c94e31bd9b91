// FIND: finds and replaces text in the drawing.
#include "app/command.h"
#include "core/variables.h"
#include "editor/selection.h"
#include "text/find_dialog.h"

namespace {

class FindCmd final : public RxCommand {
  int execute() override {
    const OdDbObjectIdArray selected = kvedSSGetFirst().ids();
    clearPickfirst();
    const TemporaryVariable quiet(L"CMDECHO", 0);
    CKvTextFindDlg(selected).DoModal();
    return RTNORM;
  }
};

REGISTER_COMMAND(FindCmd);

}  // namespace
