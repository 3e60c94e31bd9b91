#include "editor/clipped_viewports.h"

#include "database/block_record.h"
#include "database/database.h"
#include "editor/document.h"
#include "entities/viewport.h"

std::map<OdDbObjectId, OdDbObjectId> viewportsByOutline() {
  std::map<OdDbObjectId, OdDbObjectId> found;
  const OdDbDatabase* database = curDatabase();
  const auto layout = open<OdDbBlockTableRecord>(database ? database->getPaperSpaceId() : OdDbObjectId());
  for (OdDbObjectId id : layout ? layout->viewports() : OdDbObjectIdArray())
    if (const OdDbObjectId outline = open<OdDbViewport>(id)->nonRectClipEntityId()) found.emplace(outline, id);
  return found;
}

OdDbObjectId findViewportByClipEntity(OdDbObjectId outline) {
  const auto all = viewportsByOutline();
  const auto found = all.find(outline);
  return found == all.end() ? OdDbObjectId() : found->second;
}
