#include "viewport/sheet_viewports.h"

#include "database/database.h"
#include "database/unrecorded.h"
#include "editor/document.h"
#include "editor/views.h"

OnTheSheet::OnTheSheet(const Text& toPaperSpace, const Text& toModelSpace, bool onlyLooks)
    : back_(toModelSpace), onlyLooks_(onlyLooks) {
  const OdDbDatabase* database = curDatabase();
  if (!database || database->tilemode() || database->activeViewportNumber() < 2) return;
  viewport_ = database->activeViewportNumber();
  kvutPrintf(toPaperSpace);
  go(1);
}

OnTheSheet::~OnTheSheet() {
  if (!viewport_) return;
  kvutPrintf(back_);
  go(viewport_);
}

void OnTheSheet::go(int viewport) const {
  const Unrecorded looking(onlyLooks_ ? curDatabase() : nullptr);
  viewport == 1 ? kvedPspace() : kvedSetCurrentVPort(viewport);
}
