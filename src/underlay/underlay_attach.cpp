// PDFATTACH, DWFATTACH and DGNATTACH: attach files as underlays.
#include "underlay/underlay_attach.h"
#include "app/command.h"
#include "core/variables.h"
#include "editor/command_stack.h"
#include "image/attach_file.h"
#include "xref/pending_attach.h"

namespace {

// If the External References palette started the command, the file may already be selected.
int attach(AttachKind kind) {
  const OdString path = pendingAttachPathSet ? pendingAttachPath : OdString();
  const bool isWanted = takeDialogRequest();
  const bool inDialog = pendingAttachDialog || (isWanted && shortVariable(L"FILEDIA"));
  clearPendingAttach();
  if (!path.empty()) {
    attachGivenFile(path);
    return RTNORM;
  }
  chooseAndAttachFile(kind, inDialog, kind == AttachKind::kDgn || shortVariable(L"FILEDIA") == 1);
  return 0;
}

class CKvPdfAttachCmd final : public RxCommand {
  int execute() override { return attach(AttachKind::kPdf); }
};
REGISTER_COMMAND(CKvPdfAttachCmd);

class CKvDwfattachCmd final : public RxCommand {
  int execute() override { return attach(AttachKind::kDwf); }
};
REGISTER_COMMAND(CKvDwfattachCmd);

class CKvDgnattachCmd final : public RxCommand {
  int execute() override { return attach(AttachKind::kDgn); }
};
REGISTER_COMMAND(CKvDgnattachCmd);

}  // namespace
