#include "database/symbol_tables.h"

#include "core/equivalent_names.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/drawing_state.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/layout.h"
#include "database/object_access.h"
#include "database/styles/dimension_style.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"
#include "database/styles/linetype_record.h"
#include "database/styles/text_style.h"
#include "database/styles/view_records.h"
#include "database/symbol_names.h"

ODRX_DEFINE_ABSTRACT(OdDbSymbolTableRecord, OdDbObject)
ODRX_DEFINE_ABSTRACT(OdDbSymbolTable, OdDbObject)
ODRX_DEFINE(OdDbRegAppTableRecord, OdDbSymbolTableRecord, L"APPID")

#define TABLE(Class, Record)                    \
  ODRX_DEFINE(Class, OdDbSymbolTable, L"TABLE") \
  const OdRxClass* Class::recordClass() const { return Record::desc(); }
TABLE(OdDbBlockTable, OdDbBlockTableRecord)
TABLE(OdDbLayerTable, OdDbLayerTableRecord)
TABLE(OdDbLinetypeTable, OdDbLinetypeTableRecord)
TABLE(OdDbTextStyleTable, OdDbTextStyleTableRecord)
TABLE(OdDbDimStyleTable, OdDbDimStyleTableRecord)
TABLE(OdDbUCSTable, OdDbUCSTableRecord)
TABLE(OdDbViewTable, OdDbViewTableRecord)
TABLE(OdDbViewportTable, OdDbViewportTableRecord)
TABLE(OdDbRegAppTable, OdDbRegAppTableRecord)

// ---- Records ----

// Index of records by normalised name, including erased ones. Built when it is first needed.
struct RecordNames {
  static std::wstring keyOf(const OdString& name) { return visibleForm(name).upper(); }
  std::unordered_multimap<std::wstring, OdDbObjectId> ids;
  bool isComplete = false;
  void add(const OdString& name, OdDbObjectId id) {
    if (!name.empty()) ids.emplace(keyOf(name), id);
  }
  void move(const OdString& from, const OdString& to, OdDbObjectId id) {
    if (!isComplete) return;
    auto [at, end] = ids.equal_range(keyOf(from));
    while (at != end && at->second != id) ++at;
    if (at != end) ids.erase(at);
    add(to, id);
  }
};

OdResult OdDbSymbolTableRecord::setName(const OdString& given) {
  const OdString name = normalisedName(given);
  if (name == name_) return eOk;
  if (name.empty()) return eInvalidInput;
  auto* table = objectId() ? castTo<OdDbSymbolTable>(static_cast<OdRxObject*>(ownerId().stub()->object)) : nullptr;
  if (table && !table->allowsSameNames()) {
    if (OdDbObjectId other = table->getAt(name); other && other != objectId()) return eDuplicateKey;
  }
  const OdString old = name_;
  change(name_, name);
  if (table) table->names_->move(old, name, objectId());
  if (!table || old.empty()) return eOk;
  if (castTo<OdDbLayerTable>(table)) database()->getLayerStateManager()->layerWasRenamed(objectId(), old);
  return eOk;
}

void OdDbSymbolTableRecord::restored() {
  if (auto* table = castTo<OdDbSymbolTable>(static_cast<OdRxObject*>(ownerId().stub()->object))) table->forgetNames();
}

bool OdDbSymbolTableRecord::isDependent() const { return database() && referenceBehind(*database(), name_); }

bool OdDbSymbolTableRecord::isResolved() const {
  return !isDependent() || open<OdDbBlockTableRecord>(referenceBehind(*database(), name_))->xrefDatabase();
}

// ---- Tables ----

OdDbSymbolTable::OdDbSymbolTable() : names_(std::make_unique<RecordNames>()) {}
OdDbSymbolTable::OdDbSymbolTable(const OdDbSymbolTable& source)
    : OdDbObject(source), names_(std::make_unique<RecordNames>()) {}
OdDbSymbolTable& OdDbSymbolTable::operator=(const OdDbSymbolTable& source) {
  OdDbObject::operator=(source);
  return *this;
}
OdDbSymbolTable::~OdDbSymbolTable() = default;

void OdDbSymbolTable::forgetNames() {
  // Clearing an empty map still takes time proportional to its former size.
  if (!names_->ids.empty()) names_->ids.clear();
  names_->isComplete = false;
}

OdDbObjectId OdDbSymbolTable::getAt(std::wstring_view name, bool openErased) const {
  if (!names_->isComplete) {
    for (OdDbObjectId id : records_) {
      if (auto* record = static_cast<const OdDbSymbolTableRecord*>(id.stub()->object))
        names_->add(record->getName(), id);
    }
    names_->isComplete = true;
  }
  OdDbObjectId erased, first;
  const OdString wanted = normalisedName(OdString(name));
  // Files may contain several names that look alike.
  const auto isWanted = [&](const OdDbStub* slot) {
    return equalNoCase(static_cast<const OdDbSymbolTableRecord*>(slot->object)->getName(), wanted);
  };
  auto [begin, end] = names_->ids.equal_range(RecordNames::keyOf(wanted));
  for (auto at = begin; at != end; ++at) {
    const OdDbStub* slot = at->second.stub();
    if (!slot->object || slot->is(OdDbStub::kUnappended)) continue;
    if (keepsExactNames && !isWanted(slot)) continue;
    OdDbObjectId& found = slot->isErased() ? erased : first;
    const int better = found ? isWanted(slot) - isWanted(found.stub()) : 1;
    if (better > 0 || (!better && slot->handle < found.stub()->handle)) found = at->second;
  }
  return first || !openErased ? first : erased;
}

OdResult OdDbSymbolTable::getAt(std::wstring_view name, OdDbObjectId& id, bool openErased) const {
  id = getAt(name, openErased);
  return id ? eOk : eKeyNotFound;
}

bool OdDbSymbolTable::has(OdDbObjectId id) const {
  return id && id.isResident() && id.stub()->owner() == objectId().stub();
}

IdIterator OdDbSymbolTable::newIterator(bool atBeginning, bool skipErased) const {
  return IdIterator(records_, atBeginning, skipErased);
}

IdIterator OdDbLayerTable::newIterator(bool atBeginning, bool skipErased, bool skipHidden) const {
  return IdIterator(records_, atBeginning, skipErased, skipHidden);
}

OpenedObject OdDbSymbolTable::addRecord(std::unique_ptr<OdDbSymbolTableRecord>& record, OdDbHandle handle) {
  if (!objectId() || !isWriteEnabled() || !record) return ObjectAccess::refused(eInvalidInput);
  if (!record->isKindOf(recordClass())) return ObjectAccess::refused(eNotThatKindOfClass);
  const OdString name = record->getName();
  if (!name.empty() && !allowsSameNames() && getAt(name)) return ObjectAccess::refused(eDuplicateKey);

  std::unique_ptr<OdDbObject> object = std::move(record);
  OdResult result;
  OdDbStub* slot = database()->state().place(object, objectId(), handle, result);
  if (!slot) {
    record.reset(static_cast<OdDbSymbolTableRecord*>(object.release()));
    return ObjectAccess::refused(result);
  }
  records_.push_back(OdDbObjectId(slot));
  if (names_->isComplete) names_->add(name, OdDbObjectId(slot));
  return database()->state().notifyAppended(slot);
}

OpenedObject OdDbLayerTable::addRecord(std::unique_ptr<OdDbSymbolTableRecord>& record, OdDbHandle handle) {
  OpenedObject added = OdDbSymbolTable::addRecord(record, handle);
  auto* layer = static_cast<const OdDbSymbolTableRecord*>(added.object());
  if (layer && layer->getName() == L"0") std::rotate(records_.begin(), records_.end() - 1, records_.end());
  return added;
}

OpenedObject OdDbBlockTable::addRecord(std::unique_ptr<OdDbSymbolTableRecord>& record, OdDbHandle handle) {
  if (record && record->getName().size() == 2 && record->getName()[0] == L'*') {
    const OdString prefix = record->getName();
    int& last = lastNumbers_[prefix[1]];
    while (getAt(formatText(L"%s%d", prefix, ++last), true)) {
    }
    record->setName(formatText(L"%s%d", prefix, last));
  }
  return OdDbSymbolTable::addRecord(record, handle);
}

OdDbObjectId OdDbViewportTable::getActiveViewportId() const {
  const OdDbObjectId active = database() ? database()->state().activeViewport : OdDbObjectId();
  if (has(active)) return active;
  // While a layout is current, the last active viewport of the Model tab.
  const auto model =
      database() ? open<OdDbBlockTableRecord>(database()->getModelSpaceId()) : Opened<OdDbBlockTableRecord>();
  const auto layout = model ? open<OdDbLayout>(model->getLayoutId()) : Opened<OdDbLayout>();
  return layout && has(layout->activeViewportId()) ? layout->activeViewportId() : getAt(L"*Active");
}

// ---- Serialisation ----

OdResult OdDbSymbolTableRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbSymbolTableRecord");
  return eOk;
}
OdResult OdDbSymbolTableRecord::dxfInFields(OdDbDxfFiler& filer) {
  const OdResult result = OdDbObject::dxfInFields(filer);
  filer.atSubclassData(L"AcDbSymbolTableRecord");  // some programs omit the marker
  return result;
}

void OdDbSymbolTableRecord::wrHead(OdDbDxfFiler& filer, std::wstring_view marker, int flags) const {
  filer.wrSubclassMarker(marker);
  filer.wrString(2, name_);
  // Other programs only accept "|" in symbols of external references.
  const bool hasBar = name_.find(L'|') != name_.npos;
  filer.wrInt16(70, int16_t(flags | (hasBar ? isResolved() ? 48 : 16 : 0)));
}

void OdDbSymbolTableRecord::rdName(const OdDbDxfFiler& filer) {
  name_ = storedName(filer.rdString());
  if (objectId()) restored();
}

OdResult OdDbRegAppTableRecord::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbSymbolTableRecord::dxfOutFields(filer)) return result;
  wrHead(filer, L"AcDbRegAppTableRecord", 0);
  return eOk;
}

OdResult OdDbRegAppTableRecord::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbSymbolTableRecord::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbRegAppTableRecord")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (group == 2) rdName(filer);
  }
  return eOk;
}
