#include "viewport/paper_space_scope.h"

#include "database/database.h"
#include "database/unrecorded.h"
#include "editor/document.h"
#include "editor/views.h"

PaperSpaceScope::PaperSpaceScope(const Text& toPaperSpace, const Text& toModelSpace, bool isUnrecorded)
    : back_(toModelSpace), isUnrecorded_(isUnrecorded) {
  const OdDbDatabase* database = curDatabase();
  if (!database || database->tilemode() || database->activeViewportNumber() < 2) return;
  viewport_ = database->activeViewportNumber();
  kvutPrintf(toPaperSpace);
  go(1);
}

PaperSpaceScope::~PaperSpaceScope() {
  if (!viewport_) return;
  kvutPrintf(back_);
  go(viewport_);
}

void PaperSpaceScope::go(int viewport) const {
  const Unrecorded looking(isUnrecorded_ ? curDatabase() : nullptr);
  if (viewport == 1)
    kvedPspace();
  else
    kvedSetCurrentVPort(viewport);
}
