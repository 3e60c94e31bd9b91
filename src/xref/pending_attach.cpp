#include "xref/pending_attach.h"

bool pendingAttachPathSet = false, pendingAttachDialog = false;
OdString pendingAttachPath, pendingAttachName;

void clearPendingAttach() {
  pendingAttachPathSet = pendingAttachDialog = false;
  pendingAttachPath.clear();
  pendingAttachName.clear();
}
