#include "tables/area_table_data.h"

#include "database/dictionary.h"
#include "database/filer.h"
#include "tables/table.h"
#include "tables/text_fields.h"

ODRX_DEFINE_COPYING(CKvAreaTableReactorData, OdDbObject)
OdRxClass* CKvAreaTableReactorData::desc() {
  static OdRxClass type(
      L"CKvAreaTableReactorData", OdDbObject::desc(),
      [] { return std::unique_ptr<OdRxObject>(new CKvAreaTableReactorData); }, L"CKVAREATABLEDATA", L"VORNEAREATABLE");
  return &type;
}
[[maybe_unused]] static OdRxClass* const registered = CKvAreaTableReactorData::desc();

static void addOnce(OdDbObjectIdArray& ids, OdDbObjectId id) {
  if (id.isValid() && !ids.contains(id)) ids.append(id);
}

void CKvAreaTableReactorData::addLink(OdDbObjectId text, OdDbObjectId table) {
  assertWriteEnabled();
  addOnce(texts_, text);
  addOnce(tables_, table);
}

void CKvAreaTableReactorData::modified(const OdDbObject* notifier) {
  OdDbObject::modified(notifier);
  followUpLater(objectId());
}

void CKvAreaTableReactorData::erased(const OdDbObject*, bool erasing) {
  if (erasing) followUpLater(objectId());
}

// The text that owns a field, found by following the owners: fields are stored in dictionaries below their text.
static OdDbObjectId textAround(OdDbObjectId id) {
  for (int depth = 0; depth < 8; ++depth) {
    const auto object = open<OdDbObject>(id);
    if (!object) break;
    if (castTo<OdDbEntity>(object.get())) return id;
    id = object->ownerId();
  }
  return {};
}

void CKvAreaTableReactorData::followUp() {
  OdDbObjectIdArray texts;
  for (OdDbObjectId id : texts_) addOnce(texts, textAround(id));
  if (texts != texts_) {
    assertWriteEnabled();
    texts_ = texts;
  }
  for (OdDbObjectId id : texts_) {
    if (const auto text = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer)) {
      setTextField(*text, textField(*text));
    }
  }
  for (OdDbObjectId id : tables_) {
    if (const auto table = open<OdDbTable>(id, OdDb::kForWrite, kOpenOnLockedLayer)) table->evaluateFields();
  }
}

// Files refer to the fields, as other programs expect, and not to the texts that contain them.
static OdDbObjectId fieldOf(OdDbObjectId text) {
  const auto object = open<OdDbEntity>(text);
  const OdDbObjectId field = object ? object->getField() : OdDbObjectId();
  return field ? field : text;
}

// Texts and tables that weren't copied go on showing the original object only.
void CKvAreaTableReactorData::copiedFrom(const OdDbObject& source) {
  const auto& original = static_cast<const CKvAreaTableReactorData&>(source);
  for (auto list :
       {&CKvAreaTableReactorData::texts_, &CKvAreaTableReactorData::cells_, &CKvAreaTableReactorData::tables_})
    std::erase_if(this->*list,
                  [&](OdDbObjectId id) { return !id || std::ranges::count(original.*list, fieldOf(id), fieldOf); });
}

OdResult CKvAreaTableReactorData::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"CKVAREATABLEDATA");
  filer.wrInt32(91, texts_.length());
  for (OdDbObjectId id : texts_) filer.wrObjectId(331, fieldOf(id));
  filer.wrInt32(92, cells_.length());
  for (OdDbObjectId id : cells_) filer.wrObjectId(332, id);
  filer.wrInt32(93, tables_.length());
  for (OdDbObjectId id : tables_) filer.wrObjectId(333, id);
  return eOk;
}

OdResult CKvAreaTableReactorData::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"CKVAREATABLEDATA")) return eBadDxfSequence;
  OdDbObjectIdArray* const lists[] = {&texts_, &cells_, &tables_};
  int counts[3] = {};
  for (OdDbObjectIdArray* list : lists) list->clear();
  while (int group = filer.nextItem()) {
    if (group >= 91 && group <= 93) counts[group - 91] = filer.rdInt32();
    if (group >= 331 && group <= 333 && counts[group - 331] > 0) lists[group - 331]->append(filer.rdObjectId());
  }
  return eOk;
}

void linkToAreaTable(OdDbObjectId id, OdDbObjectId text, OdDbObjectId table) {
  const auto measured = open<OdDbObject>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  if (!measured) return;
  if (measured->extensionDictionary().isNull()) measured->createExtensionDictionary();
  const auto dictionary = open<OdDbDictionary>(measured->extensionDictionary(), OdDb::kForWrite);
  if (!dictionary) return;
  const OdString key = CKvAreaTableReactorData::kDictionaryKey;
  auto data = dictionary->getAt<CKvAreaTableReactorData>(key, OdDb::kForWrite);
  if (!data) {
    data = dictionary->setAt(key, std::make_unique<CKvAreaTableReactorData>());
    if (!data) return;
    measured->addPersistentReactor(data->objectId());
  }
  data->addLink(text, table);
}
