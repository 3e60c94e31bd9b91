#include "tables/compatibility_data.h"

#include "core/at_start.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/files/drawing_writer.h"
#include "database/objects_of_class.h"
#include "database/proxy.h"
#include "database/unrecorded.h"
#include "tables/table.h"

namespace {

constexpr wchar_t contentsKey[] = L"ACAD_XREC_ROUNDTRIP", contentsMark[] = L"ACAD_ROUNDTRIP_2008_TABLE_ENTITY";
constexpr int kContents = 360, kGeometry = 361, kForm = 70;
enum Form { kBroken = 1, kWhole = 2 };

std::unique_ptr<OdDbProxyObject> foreign(const wchar_t* dxfName, const wchar_t* className, OdResBufList groups) {
  auto object = std::make_unique<OdDbProxyObject>();
  object->proxyContent().dxfName = dxfName;
  object->proxyContent().className = className;
  object->proxyContent().application = L"ObjectDBX Classes";
  object->proxyContent().groups = std::move(groups);
  object->proxyContent().isDerived = true;
  return object;
}

OdDbObjectId recordOf(OdDbObjectId table) {
  const auto dictionary = open<OdDbDictionary>(open<OdDbTable>(table)->extensionDictionary());
  return dictionary ? dictionary->getAt(contentsKey) : OdDbObjectId();
}

const ProxyContent* contentOf(OdDbObjectId id) {
  auto object = open<OdDbProxyObject>(id);
  return object ? &object->proxyContent() : nullptr;
}

// Sorted by handle, so that the generated objects get their handles in the same order, whatever was undone before.
OdDbObjectIdArray byHandle(const OdDbDatabase& drawing, const OdRxClass* type) {
  OdDbObjectIdArray ids = objectsOfClass(drawing, type);
  std::ranges::sort(ids, {}, &OdDbObjectId::handle);
  return ids;
}

template <class T, class... Args>
void forEach(const OdDbObjectIdArray& ids, void (T::*what)(Args...), Args... args) {
  for (OdDbObjectId id : ids) {
    if (auto object = open<T>(id, OdDb::kForWrite, kOpenOnLockedLayer)) ((*object).*what)(args...);
  }
}

void recognize(OdDbDatabase* drawing) {
  forEach(byHandle(*drawing, OdDbTableStyle::desc()), &OdDbTableStyle::readCompatibilityData);
  std::unordered_set<const void*> taken;
  forEach<OdDbTable, std::unordered_set<const void*>&>(byHandle(*drawing, OdDbTable::desc()),
                                                       &OdDbTable::readCompatibilityData, taken);
}
// Objects that were generated for an earlier file may remain without an entry in their dictionary after undo.
void eraseLeftovers(OdDbDatabase& drawing) {
  for (const OdRxClass* type : {OdDbXrecord::desc(), OdDbDictionary::desc(), OdDbProxyObject::desc()}) {
    for (OdDbObjectId id : objectsOfClass(drawing, type)) {
      if (id.isErased()) continue;  // erased together with its owner
      const auto dictionary = open<OdDbDictionary>(open<OdDbObject>(id)->ownerId());
      if (!dictionary || dictionary->has(id)) continue;
      const OdRxClass* const holder = dictionary->ownerId() ? dictionary->ownerId().objectClass() : nullptr;
      if (holder != OdDbTable::desc() && holder != OdDbTableStyle::desc()) continue;
      if (auto object = open<OdDbObject>(id, OdDb::kForWrite)) object->erase();
    }
  }
}

// Generated objects that undo has restored have lower handles than those created since. Creates them again where the
// order would differ from that of the tables.
void putInOrder(OdDbDatabase& drawing, bool always) {
  OdDbHandle last;
  for (OdDbObjectId id : byHandle(drawing, OdDbTable::desc())) {
    const ProxyContent* const contents = isAsInFile(id) ? nullptr : contentsEntryOf(*open<OdDbTable>(id));
    if (!contents || !contents->isDerived) continue;
    if (recordOf(id).handle() < last) {
      const auto table = open<OdDbTable>(id, OdDb::kForWrite, kOpenOnLockedLayer);
      for (const wchar_t* key : {contentsKey, L"ACAD_FIELD"}) eraseEntry(*table, key);
      table->writeCompatibilityData(always);
    }
    last = recordOf(id).handle();
  }
}

void prepare(OdDbDatabase& drawing, OdDb::DwgVersion version, bool isDwg) {
  // .dwg files before 2010 have no place for them, and they take thousands of bytes for each cell.
  if (isDwg && version < OdDb::k2010) return;
  eraseLeftovers(drawing);
  forEach(byHandle(drawing, OdDbTableStyle::desc()), &OdDbTableStyle::writeCompatibilityData, isDwg);
  const auto tables = [&](bool areAsInFile) {
    OdDbObjectIdArray ids = byHandle(drawing, OdDbTable::desc());
    std::erase_if(ids, [&](OdDbObjectId id) { return isAsInFile(id) != areAsInFile; });
    return ids;
  };
  {
    const FollowsFromFile follows(drawing);
    forEach(tables(true), &OdDbTable::writeCompatibilityData, isDwg);
  }
  forEach(tables(false), &OdDbTable::writeCompatibilityData, isDwg);  // .dwg files contain little else
  putInOrder(drawing, isDwg);
}
const AtStart isSet([] {
  addDefaultContents(recognize);
  exportPreparations().push_back(prepare);
});

}  // namespace

const ProxyContent* entryOf(const OdDbObject& owner, const wchar_t* key) {
  auto dictionary = open<OdDbDictionary>(owner.extensionDictionary());
  return dictionary ? contentOf(dictionary->getAt(key)) : nullptr;
}

void storeEntry(OdDbObject& owner, const wchar_t* key, const wchar_t* dxfName, const wchar_t* className,
                OdResBufList groups) {
  owner.createExtensionDictionary();
  if (auto dictionary = open<OdDbDictionary>(owner.extensionDictionary(), OdDb::kForWrite)) {
    dictionary->setAt(key, foreign(dxfName, className, std::move(groups)));
  }
}

void eraseEntry(OdDbObject& owner, const wchar_t* key) {
  if (const auto dictionary = open<OdDbDictionary>(owner.extensionDictionary(), OdDb::kForWrite))
    dictionary->eraseAt(key);
}

static OdResBufList groupsOfRecord(const OdDbObject& table) {
  auto dictionary = open<OdDbDictionary>(table.extensionDictionary());
  auto record = open<OdDbXrecord>(dictionary ? dictionary->getAt(contentsKey) : OdDbObjectId());
  return record ? record->rbChain() : OdResBufList();
}

const ProxyContent* contentsEntryOf(const OdDbObject& table) {
  for (const OdResBuf& group : groupsOfRecord(table)) {
    const ProxyContent* const content = group.type == kContents ? contentOf(idOf(group)) : nullptr;
    if (content && content->dxfName == L"TABLECONTENT") return content;  // older versions keep other things there
  }
  return nullptr;
}

OdResBufList breakGroupsOf(const OdDbObject& table) {
  OdResBufList record = groupsOfRecord(table);
  const auto form = std::ranges::find(record, kForm, &OdResBuf::type);
  if (form == record.end() || form->integer() != kBroken) return {};
  return {form + 1, record.end()};
}

void storeContents(OdDbObject& table, OdResBufList contents, int rows, int columns, const OdResBufList& breaks) {
  table.createExtensionDictionary();
  OdDbDatabase& drawing = *table.database();
  auto dictionary = open<OdDbDictionary>(table.extensionDictionary(), OdDb::kForWrite);
  if (!dictionary) return;
  auto record = dictionary->setAt(contentsKey, std::make_unique<OdDbXrecord>());
  OdResBufList geometry{{100, L"AcDbTableGeometry"}, {90, rows}, {91, columns}, {92, int64_t(rows) * columns}};
  for (int64_t i = 0; i < int64_t(rows) * columns; ++i) {
    geometry.insert(geometry.end(), {{93, 0}, {40, 0.0}, {41, 0.0}, groupOf(330, {}), {94, 0}});
  }
  const OdDbObjectId owner = record->objectId();
  const OdDbObjectId stored =
      drawing.addOdDbObject(foreign(L"TABLECONTENT", L"AcDbTableContent", std::move(contents)), owner)->objectId();
  const OdDbObjectId places =
      drawing.addOdDbObject(foreign(L"TABLEGEOMETRY", L"AcDbTableGeometry", std::move(geometry)), owner)->objectId();
  OdResBufList groups{{102, contentsMark}, groupOf(kContents, stored), {kForm, int(breaks.empty() ? kWhole : kBroken)}};
  groups.insert(groups.end(), breaks.begin(), breaks.end());
  if (breaks.empty()) groups.insert(groups.end(), {{90, 1}, {10, OdGePoint3d()}, {90, 0}, {90, rows - 1}});
  groups.push_back(groupOf(kGeometry, places));
  record->setFromRbChain(groups);
}
