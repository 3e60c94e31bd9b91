// The commands INSERT and DDINSERT: insert a block or drawing file with the dialog.
#include "app/command.h"
#include "block/insert_dialog.h"
#include "core/path.h"
#include "editor/command_stack.h"
#include "prompts/block_names.h"

namespace {

class CKvDDInsertCmd : public RxCommand {
 public:
  int execute() override;
};

class CKvInsertCmd final : public CKvDDInsertCmd {
  int execute() override;
};

HostStatus runInsertDialog(const OdString& block = {}, const OdString& file = {}) {
  CKvInsertDlg dialog(block, file);
  return dialog.DoModal() == IDOK ? dialog.insert() : RTCAN;
}

int CKvDDInsertCmd::execute() { return runInsertDialog(); }

int CKvInsertCmd::execute() {
  if (!takeDialogRequest()) {
    runCommandObject("CKvSubInsertCmd");
    return RTNORM;
  }
  return runInsertDialog();
}

REGISTER_COMMAND(CKvDDInsertCmd);
REGISTER_COMMAND(CKvInsertCmd);

// Service for other modules.
bool insertBlockInteractive(const OdString& nameOrFile, bool isFile) {
  if (isFile && (!fileExists(nameOrFile) || !equalNoCase(fileExtension(nameOrFile), L".dwg"))) return false;
  if (!isFile && !isBlockDefined(nameOrFile)) return false;
  return isFile ? runInsertDialog(withoutExtension(fileName(nameOrFile)), nameOrFile) == RTNORM
                : runInsertDialog(nameOrFile) == RTNORM;
}
REGISTER(insertBlockInteractive);

}  // namespace
