#include "viewport/sheet_viewports.h"

#include "database/database.h"
#include "editor/document.h"
#include "editor/views.h"

OnTheSheet::OnTheSheet(const Text& toPaperSpace, const Text& toModelSpace) : back_(toModelSpace) {
  const OdDbDatabase* database = curDatabase();
  if (!database || database->tilemode() || database->activeViewportNumber() < 2) return;
  viewport_ = database->activeViewportNumber();
  kvutPrintf(toPaperSpace);
  kvedPspace();
}

OnTheSheet::~OnTheSheet() {
  if (!viewport_) return;
  kvutPrintf(back_);
  kvedSetCurrentVPort(viewport_);
}
