#include "services/references.h"

#include "annotation/dimension_association.h"
#include "core/shown_path.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/symbol_names.h"

static OdDbDatabase* orCurrent(OdDbDatabase* drawing) { return drawing ? drawing : workingDatabase(); }

static OdDbObjectId blockNamed(OdDbDatabase* drawing, const OdString& name) {
  drawing = orCurrent(drawing);
  return drawing ? drawing->getBlockTable()->getAt(name) : OdDbObjectId();
}

static OdResult attach(OdDbDatabase* drawing, const OdString& path, const OdString& name, bool overlay,
                       OdDbObjectId& block) {
  block = {};
  drawing = orCurrent(drawing);
  if (!drawing) return eNoDatabase;
  return isValidSymbolName(name) ? attachReference(*drawing, path, name, overlay, block) : eInvalidInput;
}

OdResult kvdbAttachXref(OdDbDatabase* drawing, const OdString& path, const OdString& name, OdDbObjectId& block) {
  return attach(drawing, path, name, false, block);
}
OdResult kvdbOverlayXref(OdDbDatabase* drawing, const OdString& path, const OdString& name, OdDbObjectId& block) {
  return attach(drawing, path, name, true, block);
}

OdString kvedXrefCreateBlockname(const OdString& path) {
  const OdString plain = validSymbolName(withoutExtension(fileName(path))).left(250);
  OdString name = plain;
  const auto isOtherBlock = [&] {
    const auto block = open<OdDbBlockTableRecord>(blockNamed(nullptr, name));
    return block && !isSamePath(findReferenceFile(block->objectId()), path);
  };
  for (int i = 1; isOtherBlock(); ++i) name = formatText(L"%s%d", plain, i);
  return name;
}

OdResult kvedXrefBind(const OdString& name, bool insertStyle, bool quiet, OdDbDatabase* drawing) {
  const OdResult result = OdDbXRefMan::bind(blockNamed(drawing, name), insertStyle);
  if (result && !quiet)
    kvutPrintf(L"\n\"%s\" cannot be bound%s.", name, result == eFileNotFound ? L": its file is not loaded" : L"");
  return result;
}
OdResult kvedXrefDetach(const OdString& name, bool, OdDbDatabase* drawing) {
  return OdDbXRefMan::detach(blockNamed(drawing, name));
}
void tellNotDetached(const OdString& name, OdResult why) {
  if (why == eOnLockedLayer) kvutPrintf(L"\n\"%s\" cannot be detached: it is on a locked layer.", name);
  if (why == eNotAllowedForThisEntry) kvutPrintf(L"\n\"%s\" cannot be detached: another reference shows it.", name);
}
OdResult kvedXrefUnload(const OdString& name, bool, OdDbDatabase* drawing) {
  return OdDbXRefMan::unload(blockNamed(drawing, name));
}

// They know what the reference shows by its handles in the other file. Where few points lie in place that file was
// written anew, and these handles are those of other objects.
static OdDbObjectIdArray dimensionsToFollow(OdDbObjectId block, bool isSameFile) {
  const auto record = open<OdDbBlockTableRecord>(block);
  if (!record || !record->xrefDatabase()) return {};
  OdDbDimAssoc::Points all;
  OdDbObjectIdArray moved;
  for (OdDbObjectId insert : record->getBlockReferenceIds()) {
    const auto reference = open<OdDbObject>(insert);
    for (OdDbObjectId id : reference ? reference->persistentReactors() : std::vector<OdDbObjectId>()) {
      const auto association = open<OdDbDimAssoc>(id);
      if (!association) continue;
      const OdDbDimAssoc::Points points = association->points();
      if (points.inPlace == points.all) association->setIsLost(false);
      if (association->isLost()) continue;
      all.all += points.all, all.inPlace += points.inPlace;
      if (points.inPlace < points.all) moved.push_back(id);
    }
  }
  if (isSameFile || 2 * all.inPlace >= all.all) return moved;
  for (OdDbObjectId id : moved) open<OdDbDimAssoc>(id)->setIsLost(true);
  return {};
}
OdDbObjectIdArray dimensionsToFollow(OdDbObjectId block) { return dimensionsToFollow(block, false); }

static OdResult reload(OdDbObjectId id, bool quiet) {
  const int64_t before = timeOfFileLoadedLast(id);
  const OdResult result = OdDbXRefMan::load(id);
  const bool isSameFile = before && before == timeOfFileLoadedLast(id);  // the reference was moved while it was unloaded
  const auto block = open<OdDbBlockTableRecord>(id);
  for (OdDbObjectId moved : result ? OdDbObjectIdArray() : dimensionsToFollow(id, isSameFile))
    if (const auto association = open<OdDbDimAssoc>(moved, OdDb::kForWrite)) association->followGeometry();
  if (quiet || !block) return result;
  if (!result) {
    kvutPrintf(L"\n\"%s\" loaded: %s", block->getName(), shownPath(oddbGetXrefActivePath(id)));
  } else {
    const wchar_t* reason = result == eFileNotFound    ? L"its file was not found"
                            : result == eSelfReference ? L"it leads back to this drawing"
                                                       : L"its file cannot be read";
    kvutPrintf(L"\n\"%s\" is not loaded, %s: %s", block->getName(), reason, shownPath(block->pathName()));
  }
  return result;
}

OdResult kvedXrefReload(const OdString& name, bool quiet, OdDbDatabase* drawing) {
  return reload(blockNamed(drawing, name), quiet);
}

OdResult kvdbReloadXrefs(OdDbDatabase*, const OdDbObjectIdArray& blocks, bool quiet) {
  OdResult first = eOk;
  for (OdDbObjectId block : blocks) {
    const OdResult result = reload(block, quiet);
    if (!first) first = result;
  }
  return first;
}

OdResult kvdbXBindXrefs(OdDbDatabase*, const OdDbObjectIdArray& symbols, bool insertStyle, bool) {
  return bindSymbols(symbols, insertStyle);
}

OdResult kvdbGetHostDwgXrefGraph(OdDbDatabase* drawing, OdDbXrefGraph& graph, bool includeGhosts) {
  return OdDbXrefGraph::getFrom(orCurrent(drawing), graph, includeGhosts);
}

bool kvdbGetXrefNeedReloadList(OdDbDatabase* drawing, OdDbObjectIdArray& blocks) {
  blocks.clear();
  drawing = orCurrent(drawing);
  if (!drawing) return false;
  for (OdDbObjectId id : drawing->getBlockTable()->newIterator()) {
    if (isOutdated(id)) blocks.push_back(id);
  }
  return true;
}
