#include "viewport/sheet_viewports.h"

#include "database/block_record.h"
#include "database/database.h"
#include "editor/document.h"
#include "editor/views.h"
#include "entities/viewport.h"

OdDbObjectId findViewportByClipEntity(OdDbObjectId outline) {
  const OdDbDatabase* database = curDatabase();
  const auto sheet = open<OdDbBlockTableRecord>(database ? database->getPaperSpaceId() : OdDbObjectId());
  if (!sheet || outline.isNull()) return {};
  for (OdDbObjectId id : sheet->viewports())
    if (open<OdDbViewport>(id)->nonRectClipEntityId() == outline) return id;
  return {};
}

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
