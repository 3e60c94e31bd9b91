#include "database/external_references.h"

#include "core/path.h"
#include "database/cloner.h"
#include "database/dictionary.h"
#include "database/drawing_file.h"
#include "database/drawing_state.h"
#include "database/files/support_files.h"
#include "database/insertion_units.h"

// ---- What the block tells ----

OdDbDatabase* OdDbBlockTableRecord::xrefDatabase() const {
  if (!database() || !isFromExternalReference() || isUnloaded()) return nullptr;
  const auto& references = database()->state().references;
  auto at = references.find(objectId());
  return at == references.end() ? nullptr : at->second.drawing.get();
}

OdDb::XrefStatus OdDbBlockTableRecord::xrefStatus() const {
  if (!isFromExternalReference()) return OdDb::kXrfNotAnXref;
  if (isUnloaded()) return OdDb::kXrfUnloaded;
  if (!xrefDatabase()) return OdDb::kXrfFileNotFound;
  return getBlockReferenceIds().isEmpty() ? OdDb::kXrfUnreferenced : OdDb::kXrfResolved;
}

namespace {
using Way = std::vector<OdString>;  // files that are being shown around one another

int64_t writtenAt(const OdString& path) {
  FileStatus status;
  return fileStatus(path, status) ? status.modified : 0;
}

std::vector<OdDbObjectId> referencesOf(const OdDbDatabase& drawing) {
  std::vector<OdDbObjectId> ids;
  for (OdDbObjectId id : drawing.getBlockTable()->newIterator()) {
    if (open<OdDbBlockTableRecord>(id)->isFromExternalReference()) ids.push_back(id);
  }
  return ids;
}

void eraseContents(OdDbBlockTableRecord& block) {
  for (OdDbObjectId id : block.newIterator()) {
    OpenedObject entity(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (entity.object()) entity.object()->erase();
  }
}

OdResult load(OdDbObjectId id, Way way);

void loadAll(OdDbDatabase& drawing, const Way& way, bool withOverlays) {
  for (OdDbObjectId id : referencesOf(drawing)) {
    auto block = open<OdDbBlockTableRecord>(id);
    if (block->isUnloaded() || (block->isFromOverlayReference() && !withOverlays)) continue;
    block.close();
    load(id, way);
  }
}

OdResult load(OdDbObjectId id, Way way) {
  auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
  if (!block) return block.status();
  if (!block->isFromExternalReference()) return eNotApplicable;
  OdDbDatabase& host = *block->database();
  const OdString path = findSupportFile(block->pathName(), &host);
  if (path.empty()) return eFileNotFound;
  for (const OdString& shown : way) {
    if (isSamePath(shown, path)) return eSelfReference;
  }
  way.push_back(path);
  auto file = std::make_unique<OdDbDatabase>(false, true);
  if (OdResult result = readDrawingFile(*file, path)) return result;
  file->setFilename(path);
  loadAll(*file, way, false);

  Transaction transaction(&host);
  eraseContents(*block);
  block->setOrigin(file->insbase());
  block->setBlockInsertUnits(file->insunits());
  block->setUnloaded(false);
  OdDbObjectIdArray ids;
  for (OdDbObjectId entity : open<OdDbBlockTableRecord>(file->getModelSpaceId())->newIterator()) ids.push_back(entity);
  OdDbIdMapping mapping;
  Cloner cloner(host, mapping, OdDb::kDrcIgnore);
  cloner.setPrefix(block->getName() + L"|");
  if (OdResult result = cloner.clone(ids, id)) return result;
  transaction.end();
  host.state().references[id] = {std::move(file), writtenAt(path)};
  return eOk;
}

const OdDbObjectId* tablesOf(const OdDbDatabase& drawing) { return drawing.state().tables; }

// The records that came with a reference.
std::vector<OdDbObjectId> dependents(const OdDbDatabase& drawing, const OdString& reference) {
  std::vector<OdDbObjectId> ids;
  const OdString prefix = reference.upper() + L"|";
  for (int table = 0; table < DrawingState::kTables; ++table) {
    for (OdDbObjectId id : open<OdDbSymbolTable>(tablesOf(drawing)[table])->newIterator()) {
      if (open<OdDbSymbolTableRecord>(id)->getName().upper().starts_with(prefix)) ids.push_back(id);
    }
  }
  return ids;
}

// "ref|Walls" → "ref_Walls", "ref_Walls1" …
void makeOwn(OdDbObjectId id, bool plainName = false) {
  auto record = open<OdDbSymbolTableRecord>(id, OdDb::kForWrite);
  OdString plain = record->getName();
  if (plainName && !record->setName(plain.substr(plain.rfind(L'|') + 1))) return;
  plain.replace(L"|", L"_");
  OdString name = plain;
  for (int i = 1; record->setName(name) == eDuplicateKey; ++i) name = formatText(L"%s%d", plain, i);
}
}  // namespace

// Came with another reference, and nothing of the drawing's own inserts it.
static bool isNested(const OdDbDatabase& drawing, const OdDbBlockTableRecord& block) {
  for (OdDbObjectId id : block.getBlockReferenceIds()) {
    auto owner = open<OdDbBlockTableRecord>(OpenedObject(id, OdDb::kForRead).object()->ownerId());
    if (owner && !owner->isFromExternalReference()) return false;
  }
  for (OdDbObjectId id : referencesOf(drawing)) {
    const OdDbDatabase* other = open<OdDbBlockTableRecord>(id)->xrefDatabase();
    auto same = other ? open<OdDbBlockTableRecord>(other->getBlockTable()->getAt(block.getName()))
                      : Opened<OdDbBlockTableRecord>();
    if (id != block.objectId() && same && same->isFromExternalReference()) return true;
  }
  return false;
}

OdResult attachReference(OdDbDatabase& drawing, const OdString& path, const OdString& name, bool overlay,
                         OdDbObjectId& id) {
  id = {};
  const OdDbObjectId known = drawing.getBlockTable()->getAt(name);
  if (auto block = open<OdDbBlockTableRecord>(known, OdDb::kForWrite)) {
    if (!block->isFromExternalReference()) return eDuplicateKey;
    Transaction transaction(&drawing);
    block->setPathName(path);
    block->setReference(true, overlay);
    if (OdResult result = OdDbXRefMan::load(known)) return result;
    transaction.end();
    return id = known, eOk;
  }
  auto made = std::make_unique<OdDbBlockTableRecord>();
  if (OdResult result = made->setName(name)) return result;
  made->setReference(true, overlay);
  made->setPathName(path);
  Transaction transaction(&drawing);
  auto block = drawing.getBlockTable(OdDb::kForWrite)->add(std::move(made));
  if (!block) return block.status();
  const OdDbObjectId added = block->objectId();
  block.close();
  if (OdResult result = OdDbXRefMan::load(added)) return result;
  transaction.end();
  id = added;
  return eOk;
}

void loadReferences(OdDbDatabase& drawing) { loadAll(drawing, {drawing.getFilename()}, true); }

OdResult OdDbXRefMan::load(OdDbObjectId id) {
  if (!id) return eNullObjectId;
  const OdString host = id.database()->getFilename();
  return ::load(id, host.empty() ? Way() : Way{host});
}

OdResult OdDbXRefMan::unload(OdDbObjectId id) {
  auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
  if (!block) return block.status();
  if (!block->isFromExternalReference()) return eNotApplicable;
  eraseContents(*block);
  block->setUnloaded(true);
  return eOk;
}

OdResult OdDbXRefMan::bind(OdDbObjectId id, bool insertBind, bool /*quiet*/) {
  auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
  if (!block) return block.status();
  OdDbDatabase* file = block->xrefDatabase();
  if (!file) return block->isFromExternalReference() ? eFileNotFound : eNotApplicable;
  OdDbDatabase& host = *block->database();
  const std::vector<OdDbObjectId> came = dependents(host, block->getName());

  Transaction transaction(&host);
  block->setReference(false, false);
  block->setPathName({});
  if (insertBind) {  // once more, under plain names: what is there already counts
    eraseContents(*block);
    OdDbObjectIdArray ids;
    for (OdDbObjectId entity : open<OdDbBlockTableRecord>(file->getModelSpaceId())->newIterator()) {
      ids.push_back(entity);
    }
    OdDbIdMapping mapping;
    if (OdResult result = Cloner(host, mapping, OdDb::kDrcIgnore).clone(ids, id)) return result;
    for (OdDbObjectId old : came) OpenedObject(old, OdDb::kForWrite).object()->erase();
  } else {
    for (OdDbObjectId record : came) makeOwn(record);
  }
  for (OdDbObjectId inner : referencesOf(*file)) {  // what it shows in turn comes along
    auto nested = host.getBlockTable()->getAt(open<OdDbBlockTableRecord>(inner)->getName());
    if (auto record = open<OdDbBlockTableRecord>(nested, OdDb::kForWrite);
        record && record->isFromExternalReference()) {
      record->setReference(false, false);
      record->setPathName({});
      for (OdDbObjectId dependent : dependents(host, record->getName())) makeOwn(dependent);
    }
  }
  transaction.end();
  return eOk;
}

OdResult OdDbXRefMan::detach(OdDbObjectId id) {
  auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
  if (!block) return block.status();
  if (!block->isFromExternalReference()) return eNotApplicable;
  OdDbDatabase& host = *block->database();
  if (isNested(host, *block)) return eNotAllowedForThisEntry;
  const OdDbObjectIdArray insertions = block->getBlockReferenceIds();
  for (OdDbObjectId insertion : insertions) {
    if (OpenedObject(insertion, OdDb::kForWrite).status() == eOnLockedLayer) return eOnLockedLayer;
  }
  for (OdDbObjectId insertion : insertions) OpenedObject(insertion, OdDb::kForWrite).object()->erase();
  eraseContents(*block);
  for (OdDbObjectId symbol : dependents(host, block->getName())) {
    OpenedObject(symbol, OdDb::kForWrite).object()->erase();
  }
  return block->erase();
}

OdResult bindSymbols(const OdDbObjectIdArray& symbols, bool plainNames) {
  for (OdDbObjectId id : symbols) {
    auto record = open<OdDbSymbolTableRecord>(id);
    if (!record) return record.status();
    if (!record->isDependent()) return eNotApplicable;
  }
  for (OdDbObjectId id : symbols) makeOwn(id, plainNames);
  return eOk;
}

bool isOutdated(OdDbObjectId id) {
  auto block = open<OdDbBlockTableRecord>(id);
  const OdDbDatabase* file = block ? block->xrefDatabase() : nullptr;
  return file && writtenAt(file->getFilename()) > block->database()->state().references.at(id).written;
}

OdResult OdDbXRefManExt::setOverlaid(OdDbObjectId id, bool overlay) {
  auto block = open<OdDbBlockTableRecord>(id, OdDb::kForWrite);
  if (!block) return block.status();
  if (!block->isFromExternalReference()) return eNotApplicable;
  block->setReference(true, overlay);
  return eOk;
}

OdString oddbGetXrefActivePath(OdDbObjectId id) {
  auto block = open<OdDbBlockTableRecord>(id);
  const OdDbDatabase* file = block ? block->xrefDatabase() : nullptr;
  return file ? file->getFilename() : OdString();
}

void oddbClearXrefActivePath(OdDbObjectId id) {
  auto block = open<OdDbBlockTableRecord>(id);
  if (OdDbDatabase* file = block ? block->xrefDatabase() : nullptr) file->setFilename({});
}

// ---- The graph ----

OdResult OdDbXrefGraph::getFrom(OdDbDatabase* drawing, OdDbXrefGraph& graph, bool includeGhosts) {
  graph.nodes_.clear();
  if (!drawing) return eNoDatabase;
  auto root = std::make_unique<OdDbXrefGraphNode>();
  root->name = fileName(drawing->getFilename());
  root->database = drawing;
  graph.nodes_.push_back(std::move(root));
  std::vector<const OdDbDatabase*> way;
  graph.addBelow(*graph.nodes_.front(), way, includeGhosts);
  return eOk;
}

void OdDbXrefGraph::addBelow(OdDbXrefGraphNode& node, std::vector<const OdDbDatabase*>& way, bool includeGhosts) {
  if (!node.database || std::find(way.begin(), way.end(), node.database) != way.end()) return;
  way.push_back(node.database);
  for (OdDbObjectId id : referencesOf(*node.database)) {
    auto block = open<OdDbBlockTableRecord>(id);
    if (!includeGhosts && block->xrefStatus() == OdDb::kXrfUnreferenced) continue;
    if (isNested(*node.database, *block)) continue;  // stands below the other one
    auto below = std::make_unique<OdDbXrefGraphNode>();
    below->name = block->getName();
    below->btrId = id;
    below->database = block->xrefDatabase();
    below->xrefStatus = block->xrefStatus();
    below->incoming.push_back(&node);
    node.outgoing.push_back(below.get());
    nodes_.push_back(std::move(below));
    addBelow(*node.outgoing.back(), way, includeGhosts);
  }
  way.pop_back();
}
