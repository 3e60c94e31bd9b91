#include "xref/pending_attach.h"

bool pendingAttachPathSet = false, pendingAttachDialog = false;
OdString pendingAttachPath, pendingAttachName;
int lastReferencePathType = -1;

void clearPendingAttach() {
  pendingAttachPathSet = pendingAttachDialog = false;
  pendingAttachPath.clear(), pendingAttachName.clear();
}
