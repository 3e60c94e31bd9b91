#include "database/database.h"

#include "core/date.h"
#include "core/missing_files.h"
#include "core/upcalls.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/dictionary.h"
#include "database/drawing_state.h"
#include "database/external_references.h"
#include "database/followed_files.h"
#include "database/header_variables.h"
#include "database/object_access.h"
#include "database/objects_of_class.h"
#include "database/symbol_tables.h"
#include "database/unrecorded.h"

ODRX_DEFINE_ABSTRACT(OdDbDatabase, OdRxObject)

static OdDbDatabase* working = nullptr;
OdDbDatabase* workingDatabase() { return working; }
// Paper space has its own variables for limits, elevation, base point and coordinate system.
// Their names start with "P".
static const wchar_t* nameInCurrentSpace(const wchar_t* name) {
  if (working->currentSpaceId() == working->getModelSpaceId()) return name;
  const int inPaperSpace = findHeaderVariable(OdString(L"P") + name);
  return inPaperSpace >= 0 ? headerVariables()[size_t(inPaperSpace)].name : name;
}

void setWorkingDatabase(OdDbDatabase* database) {
  working = database;
  beginSearchRound();
}

bool readHeaderVariable(const wchar_t* name, OdResBuf& value) {
  return working && working->headerVar(nameInCurrentSpace(name), value);
}

bool writeHeaderVariable(const wchar_t* name, const OdResBuf& value) {
  return working && working->setHeaderVar(nameInCurrentSpace(name), value) == eOk;
}

OdDbDatabase::OdDbDatabase(bool buildDefaultDrawing, bool noDocument)
    : state_(std::make_unique<DrawingState>(this, !noDocument)) {
  const Unrecorded making(this);
  state_->resetHeader();
  if (buildDefaultDrawing) {
    setHeaderVar(L"PSTYLEMODE", {RTSHORT, shortVariable(L"PSTYLEPOLICY")});
    addMissingContents();
  }
}

OdDbDatabase::~OdDbDatabase() {
  state_->reactors.notify([&](OdDbDatabaseReactor& reactor) { reactor.goodbye(this); });
  if (working == this) setWorkingDatabase(nullptr);
  state_->log.disable(true);
  state_->log.clear();
}

// ---- Objects ----

OdDbStub* DrawingState::place(std::unique_ptr<OdDbObject>& object, OdDbObjectId owner, OdDbHandle handle,
                              OdResult& result) {
  result = eInvalidInput;
  if (!object || object->objectId() || (owner && owner.database() != database)) return nullptr;
  OdDbStub* slot = handle.isNull() ? nullptr : slots.find(uint64_t(handle));
  if (slot && slot->object) {
    result = eAlreadyInDb;
    return nullptr;
  }
  if (!slot) slot = slots.make(uint64_t(handle));
  if (handle.isNull()) slot->set(OdDbStub::kNumberedHere);
  slot->setOwner(owner.stub());
  slot->object = object.release();
  slot->set(OdDbStub::kFresh);
  ObjectAccess::setSlot(*slot->object, slot);
  slots.list(slot);
  if (!owner) takeContainer(slot);
  log.appended(slot);
  result = eOk;
  return slot;
}

// Remembers the tables and the root dictionary, which have no owner.
void DrawingState::takeContainer(OdDbStub* slot) {
  static const OdRxClass* const classes[kTables] = {
      OdDbBlockTable::desc(),     OdDbLayerTable::desc(),    OdDbLinetypeTable::desc(),
      OdDbTextStyleTable::desc(), OdDbDimStyleTable::desc(), OdDbUCSTable::desc(),
      OdDbViewTable::desc(),      OdDbViewportTable::desc(), OdDbRegAppTable::desc()};
  const OdRxClass* type = slot->object->isA();
  if (type == OdDbDictionary::desc() && !namedObjects) namedObjects = OdDbObjectId(slot);
  for (int i = 0; i < kTables; ++i) {
    if (type == classes[i] && !tables[i]) tables[i] = OdDbObjectId(slot);
  }
}

OpenedObject DrawingState::notifyAppended(OdDbStub* slot) {
  noteChange(slot);
  OpenedObject opened = ObjectAccess::openFresh(slot);
  ObjectAccess::subAppended(*slot->object);
  reactors.notify([&](OdDbDatabaseReactor& reactor) { reactor.objectAppended(database, slot->object); });
  return opened;
}

OpenedObject OdDbDatabase::addOdDbObject(std::unique_ptr<OdDbObject>&& object, OdDbObjectId owner, OdDbHandle handle) {
  OdResult result;
  OdDbStub* slot = state_->place(object, owner, handle, result);
  return slot ? state_->notifyAppended(slot) : ObjectAccess::refused(result);
}

OdDbObjectId OdDbDatabase::getOdDbObjectId(OdDbHandle handle, bool createIfMissing) {
  if (handle.isNull()) return {};
  OdDbStub* slot = state_->slots.find(uint64_t(handle));
  if (!slot && createIfMissing) slot = state_->slots.make(uint64_t(handle));
  return OdDbObjectId(slot);
}

OdDbHandle OdDbDatabase::handseed() const { return state_->slots.nextHandle(); }
void OdDbDatabase::setHandseed(OdDbHandle seed) {
  // Reserves the last handle before the seed, so that none up to it is assigned again.
  if (seed > handseed()) getOdDbObjectId(uint64_t(seed) - 1, true);
}

int OdDbDatabase::approxNumObjects() const {
  int count = 0;
  state_->slots.forEach([&](const OdDbStub& slot) { count += !slot.isErased(); });
  return count;
}

OdDbObjectIdArray OdDbDatabase::objectIds() const {
  OdDbObjectIdArray ids;
  state_->slots.forEach([&](OdDbStub& slot) {
    if (!slot.isErased()) ids.push_back(OdDbObjectId(&slot));
  });
  return ids;
}

void OdDbDatabase::addReactor(OdDbDatabaseReactor* reactor) { state_->reactors.add(reactor); }
void OdDbDatabase::removeReactor(OdDbDatabaseReactor* reactor) { state_->reactors.remove(reactor); }

// ---- Tables ----

OdDbObjectId OdDbDatabase::getBlockTableId() const { return state_->tables[DrawingState::kBlocks]; }
OdDbObjectId OdDbDatabase::getLayerTableId() const { return state_->tables[DrawingState::kLayers]; }
OdDbObjectId OdDbDatabase::getLinetypeTableId() const { return state_->tables[DrawingState::kLinetypes]; }
OdDbObjectId OdDbDatabase::getTextStyleTableId() const { return state_->tables[DrawingState::kTextStyles]; }
OdDbObjectId OdDbDatabase::getDimStyleTableId() const { return state_->tables[DrawingState::kDimStyles]; }
OdDbObjectId OdDbDatabase::getUCSTableId() const { return state_->tables[DrawingState::kUcs]; }
OdDbObjectId OdDbDatabase::getViewTableId() const { return state_->tables[DrawingState::kViews]; }
OdDbObjectId OdDbDatabase::getViewportTableId() const { return state_->tables[DrawingState::kViewports]; }
OdDbObjectId OdDbDatabase::getRegAppTableId() const { return state_->tables[DrawingState::kRegApps]; }

Opened<OdDbBlockTable> OdDbDatabase::getBlockTable(OdDb::OpenMode mode) const {
  return open<OdDbBlockTable>(getBlockTableId(), mode);
}
Opened<OdDbLayerTable> OdDbDatabase::getLayerTable(OdDb::OpenMode mode) const {
  return open<OdDbLayerTable>(getLayerTableId(), mode);
}
Opened<OdDbUCSTable> OdDbDatabase::getUCSTable(OdDb::OpenMode mode) const {
  return open<OdDbUCSTable>(getUCSTableId(), mode);
}
Opened<OdDbViewportTable> OdDbDatabase::getViewportTable(OdDb::OpenMode mode) const {
  return open<OdDbViewportTable>(getViewportTableId(), mode);
}
Opened<OdDbSymbolTable> OdDbDatabase::getSymbolTable(OdDbObjectId table, OdDb::OpenMode mode) const {
  return open<OdDbSymbolTable>(table, mode);
}

// ---- Dictionaries ----

OdDbObjectId OdDbDatabase::getNamedObjectsDictionaryId() const { return state_->namedObjects; }
Opened<OdDbDictionary> OdDbDatabase::getNamedObjectsDictionary(OdDb::OpenMode mode) const {
  return open<OdDbDictionary>(getNamedObjectsDictionaryId(), mode);
}

OdDbObjectId OdDbDatabase::getDictionaryId(std::wstring_view key, bool createIfMissing) const {
  auto root = getNamedObjectsDictionary();
  if (!root) return {};
  // In a damaged file the key may belong to another object, or the dictionary may have a wrong owner.
  const OdDbObjectId id = root->getAt(key);
  if (id && !id.isErased() && id.objectClass()->isDerivedFrom(OdDbDictionary::desc())) return id;
  if (!createIfMissing) return {};
  root.upgradeOpen();
  return root->setAt(OdString(key), std::make_unique<OdDbDictionary>())->objectId();
}

#define DICTIONARY(Name, key) \
  OdDbObjectId OdDbDatabase::get##Name##DictionaryId(bool create) const { return getDictionaryId(key, create); }
#define OPEN_DICTIONARY(Name)                                                             \
  Opened<OdDbDictionary> OdDbDatabase::get##Name##Dictionary(OdDb::OpenMode mode) const { \
    return open<OdDbDictionary>(get##Name##DictionaryId(), mode);                         \
  }
DICTIONARY(TableStyle, L"ACAD_TABLESTYLE")
DICTIONARY(MLeaderStyle, L"ACAD_MLEADERSTYLE")
DICTIONARY(MLStyle, L"ACAD_MLINESTYLE")
DICTIONARY(Material, L"ACAD_MATERIAL")
DICTIONARY(VisualStyle, L"ACAD_VISUALSTYLE")
DICTIONARY(PlotStyleName, L"ACAD_PLOTSTYLENAME")
DICTIONARY(ScaleList, L"ACAD_SCALELIST")
DICTIONARY(Group, L"ACAD_GROUP")
DICTIONARY(Layout, L"ACAD_LAYOUT")
OPEN_DICTIONARY(MLeaderStyle)
OPEN_DICTIONARY(MLStyle)
OPEN_DICTIONARY(Material)
OPEN_DICTIONARY(VisualStyle)
OPEN_DICTIONARY(PlotStyleName)
OPEN_DICTIONARY(ScaleList)
OPEN_DICTIONARY(Group)
OPEN_DICTIONARY(Layout)

// ---- Cached ids ----

static OdDbObjectId found(OdDbObjectId& known, OdDbObjectId table, const wchar_t* name) {
  if (!known) {
    if (auto records = open<OdDbSymbolTable>(table)) known = records->getAt(name);
  }
  return known;
}

OdDbObjectId OdDbDatabase::getModelSpaceId() const {
  return found(state_->modelSpace, getBlockTableId(), L"*Model_Space");
}
OdDbObjectId OdDbDatabase::getLayerZeroId() const { return found(state_->layerZero, getLayerTableId(), L"0"); }
OdDbObjectId OdDbDatabase::getLinetypeByLayerId() const {
  return found(state_->byLayer, getLinetypeTableId(), L"ByLayer");
}
OdDbObjectId OdDbDatabase::getLinetypeByBlockId() const {
  return found(state_->byBlock, getLinetypeTableId(), L"ByBlock");
}
OdDbObjectId OdDbDatabase::getLinetypeContinuousId() const {
  return found(state_->continuous, getLinetypeTableId(), L"Continuous");
}

int oddbEntCountInBlockTable(OdDbObjectId id) {
  auto block = open<OdDbBlockTableRecord>(id);
  return block ? block->entityCount() : 0;
}

OdDbTransactionManager* OdDbDatabase::transactionManager() const { return &state_->transactions; }
OdDbObjectContextManager* OdDbDatabase::objectContextManager() const { return &state_->contexts; }
OdDbLayerStateManager* OdDbDatabase::getLayerStateManager() const { return &state_->layerStates; }

// ---- Undo ----

void OdDbDatabase::beginStep(const wchar_t* name) { state_->log.beginStep(name); }
void OdDbDatabase::endStep() { state_->log.endStep(); }
// Undo and redo may restore paths from before the drawing was saved elsewhere.
static int followed(int steps, OdDbDatabase& drawing) {
  followMoves(drawing);
  return steps;
}
int OdDbDatabase::undoSteps(int count) { return followed(state_->log.undoSteps(count), *this); }
int OdDbDatabase::redoSteps(int count) { return followed(state_->log.redoSteps(count), *this); }
OdString OdDbDatabase::undoName() const { return state_->log.undoName(); }
OdString OdDbDatabase::redoName() const { return state_->log.redoName(); }
void OdDbDatabase::startUndoRecord(const wchar_t* name) { state_->log.mark(name); }
void OdDbDatabase::blockUndoRecording(bool begin) { state_->log.group(begin); }
bool OdDbDatabase::isUndoBlockStarted() const { return state_->log.isGroupOpen(); }
void OdDbDatabase::undo() { state_->log.undoToMark(); }
int OdDbDatabase::stepCount() const { return state_->log.stepCount(); }
void OdDbDatabase::joinSteps(int from, const wchar_t* name) { state_->log.joinSteps(from, name); }
void OdDbDatabase::keepSteps(int count) { state_->log.keepSteps(count); }
int OdDbDatabase::keptSteps() const { return state_->log.keptSteps(); }
int OdDbDatabase::undoMarks() const { return state_->log.marks(); }
void OdDbDatabase::disableUndoRecording(bool disable) { state_->log.disable(disable); }
void OdDbDatabase::clearUndo() { state_->log.restart(); }

// ---- Files ----

const OdString& OdDbDatabase::getFilename() const { return state_->file.path; }
const OdString& OdDbDatabase::originalFileName() const { return state_->file.readFrom; }
int OdDbDatabase::originalFileVersion() const { return state_->file.version; }
void OdDbDatabase::setFilename(const OdString& path) {
  state_->file.path = path;
  beginSearchRound();
}
void OdDbDatabase::setOriginalFile(const OdString& path, int version) {
  state_->file.readFrom = path;
  state_->file.version = version;
}
const std::vector<uint8_t>& OdDbDatabase::thumbnailBitmap() const { return state_->thumbnail; }
void OdDbDatabase::setThumbnailBitmap(std::vector<uint8_t> bitmap) { state_->thumbnail = std::move(bitmap); }
