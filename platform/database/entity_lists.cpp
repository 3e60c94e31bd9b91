#include "database/entity_lists.h"

#include <deque>

#include "database/block_record.h"
#include "database/database.h"
#include "database/files/dxf_classes.h"
#include "database/named_tables.h"
#include "database/symbol_names.h"

namespace {

class ListWriter final : public OdDbDxfFiler {
 public:
  explicit ListWriter(OdDbDatabase* database) : database_(database) {}
  OdResBufList list;

  OdDb::FilerType filerType() const override { return OdDb::kListFiler; }
  OdDbDatabase* database() const override { return database_; }

 private:
  void add(int group, OdResBuf::Value value) { list.emplace_back(group, std::move(value)); }
  void writeString(int group, std::wstring_view value) override { add(group, OdString(value)); }
  void writeInteger(int group, int64_t value) override { add(group, value); }
  void writeDouble(int group, double value) override { add(group, value); }
  void writePoint3d(int group, const OdGePoint3d& value) override { add(group, value); }
  void writeBytes(int group, std::span<const uint8_t> value) override {
    add(group, std::vector<uint8_t>(value.begin(), value.end()));
  }
  void writeObjectId(int group, OdDbObjectId value) override { list.push_back(idGroup(group, value)); }
  void writePart(const OdDbObject& part) override;

  OdDbDatabase* database_;
  bool hasParts_ = false;
};

// Attributes and vertices are separate objects; group 66 only states that there are some.
void ListWriter::writePart(const OdDbObject& part) {
  if (hasParts_ || (part.isErased() && part.database())) return;
  hasParts_ = true;
  add(66, int64_t{1});
}

class ListReader final : public OdDbDxfFiler {
 public:
  explicit ListReader(OdDbDatabase* database) : database_(database) {}
  void add(const OdResBuf& item) { items_.push_back(itemOf(item)); }
  void begin() { readFrom(items_); }
  std::vector<DxfItem>& items() { return items_; }
  bool hasUnknownName() const { return hasUnknownName_; }

  OdDb::FilerType filerType() const override { return OdDb::kListFiler; }
  OdDbDatabase* database() const override { return database_; }

 private:
  DxfItem itemOf(const OdResBuf& item);
  DxfItem textItem(DxfItem item, DxfItem::Kind kind, std::string bytes);
  OdDbObjectId findHandle(OdDbHandle handle) const override { return database_->getOdDbObjectId(handle); }
  OdDbObjectId findName(NameOf what, std::string_view name) const override;

  OdDbDatabase* database_;
  std::vector<DxfItem> items_;
  std::deque<std::string> texts_;
  mutable bool hasUnknownName_ = false;
};

DxfItem ListReader::textItem(DxfItem item, DxfItem::Kind kind, std::string bytes) {
  const std::string& kept = texts_.emplace_back(std::move(bytes));
  item.kind = kind;
  item.text = kept.data();
  item.length = uint32_t(kept.size());
  return item;
}

DxfItem ListReader::itemOf(const OdResBuf& from) {
  DxfItem item;
  item.group = from.type;
  if (const auto* text = std::get_if<OdString>(&from.value)) return textItem(item, DxfItem::kText, utf8(*text));
  if (const auto* bytes = std::get_if<std::vector<uint8_t>>(&from.value)) {
    return textItem(item, DxfItem::kBytes, std::string(bytes->begin(), bytes->end()));
  }
  if (const auto* point = std::get_if<OdGePoint3d>(&from.value)) {
    item.kind = DxfItem::kPoint;
    item.length = 3;
    item.real[0] = point->x;
    item.real[1] = point->y;
    item.real[2] = point->z;
  } else if (const auto* real = std::get_if<double>(&from.value)) {
    item.kind = DxfItem::kReal;
    item.real[0] = *real;
  } else if (std::holds_alternative<ads_name>(from.value)) {
    item.kind = DxfItem::kId;
    item.id = idOf(from).stub();
  } else {
    item.kind = DxfItem::kInteger;
    item.integer = from.integer();
  }
  return item;
}

OdDbObjectId ListReader::findName(NameOf what, std::string_view name) const {
  const OdString wanted = fromUtf8(name);
  const OdDbObjectId id = namedObject(*database_, what, wanted, what == NameOf::kLayer && isValidSymbolName(wanted));
  if (!id && !name.empty()) hasUnknownName_ = true;
  return id;
}

const OdResBuf* find(const OdResBufList& groups, int group) {
  auto at = std::find_if(groups.begin(), groups.end(), [&](const OdResBuf& item) { return item.type == group; });
  return at == groups.end() ? nullptr : &*at;
}

OdString typeIn(const OdResBufList& groups) {
  const OdResBuf* type = find(groups, 0);
  if (!type) type = find(groups, RTDXF0);
  return type ? type->text().upper() : OdString();
}

// Passes the object's own groups to the reader and returns the extended data.
OdResBufList split(const OdResBufList& groups, ListReader& reader) {
  auto extended = std::find_if(groups.begin(), groups.end(),
                               [](const OdResBuf& item) { return item.type == -3 || item.type >= 1000; });
  std::for_each(groups.begin(), extended, [&](const OdResBuf& item) {
    if (item.type > 0 && item.type != 5 && item.type < RTVOID) reader.add(item);
  });
  OdResBufList data;
  std::copy_if(extended, groups.end(), std::back_inserter(data),
               [](const OdResBuf& item) { return item.type >= 1000; });
  return data;
}

std::unique_ptr<OdDbObject> read(const OdRxClass* type, ListReader& reader) {
  std::unique_ptr<OdRxObject> made = type ? type->create() : nullptr;
  auto object = castOwned<OdDbObject>(made);
  reader.begin();
  if (!object || object->dxfInFields(reader) != eOk || reader.hasUnknownName()) return nullptr;
  return object;
}

// Adds the current colour, layer and so on for groups that the list doesn't contain.
void addCurrentProperties(const OdDbDatabase& database, ListReader& reader) {
  std::vector<DxfItem>& items = reader.items();
  const auto has = [&](int group) {
    return std::any_of(items.begin(), items.end(), [&](const DxfItem& item) { return item.group == group; });
  };
  OdResBufList usual;
  if (!has(8)) usual.push_back(idGroup(8, database.clayer()));
  if (!has(6)) usual.push_back(idGroup(6, database.celtype()));
  if (!has(48)) usual.emplace_back(48, OdResBuf::Value(database.celtscale()));
  if (!has(370)) usual.emplace_back(370, int(database.celweight()));
  if (!has(62) && !has(420)) {
    const OdCmColor color = database.cecolor();
    usual.emplace_back(62, color.colorIndex());
    if (color.isByColor()) usual.emplace_back(420, int(color.rgb()));
  }
  // Inserts them after the marker of the common groups. Without markers, their position doesn't matter.
  const size_t own = items.size();
  for (const OdResBuf& item : usual) reader.add(item);
  auto marker = std::find_if(items.begin(), items.begin() + own, [](const DxfItem& item) {
    return item.group == 100 && std::string_view(item.text, item.length) == "AcDbEntity";
  });
  const bool isMarked = marker != items.begin() + own;
  std::rotate(isMarked ? marker + 1 : items.begin(), items.begin() + own, items.end());
}

const NamedTable* tableCalled(std::wstring_view name) {
  for (const NamedTable& table : namedTables()) {
    if (equalNoCase(fromUtf8(table.name), name)) return &table;
  }
  return equalNoCase(name, L"BLOCK") ? tableCalled(L"BLOCK_RECORD") : nullptr;
}

}  // namespace

OdResBuf idGroup(int group, OdDbObjectId id) { return OdResBuf(group, ads_name{{id.asOldId(), 0}}); }

OdDbObjectId idOf(const OdResBuf& item) {
  OdDbObjectId id;
  const ads_name name = item.name();
  return name.isNull() ? id : id.setFromOldId(name.word[0]);
}

// ---- Reading ----

OdResBufList kvdbEntGet(OdDbObjectId id) {
  const auto object = open<OdDbObject>(id);
  if (!object) return {};
  ListWriter writer(id.database());
  writer.list.push_back(idGroup(-1, id));
  writer.wrString(0, object->isA()->dxfName());
  writer.wrHandle(5, id.handle());
  return object->dxfOutFields(writer) == eOk ? std::move(writer.list) : OdResBufList();
}

OdResBufList groupsOf(OdDbDatabase* database, const std::function<void(OdDbDxfFiler&)>& write) {
  ListWriter writer(database);
  write(writer);
  return std::move(writer.list);
}

bool haveSameGroups(const OdDbObject& one, const OdDbObject& other) {
  const auto groups = [](const OdDbObject& of) {
    return groupsOf(nullptr, [&](OdDbDxfFiler& filer) { of.dxfOutFields(filer); });
  };
  return groups(one) == groups(other);
}

void readGroups(OdDbDatabase* database, const OdResBufList& groups, const std::function<void(OdDbDxfFiler&)>& read) {
  ListReader reader(database);
  for (const OdResBuf& item : groups) reader.add(item);
  reader.begin();
  read(reader);
}

OdResBufList kvdbEntGetX(OdDbObjectId id, const std::vector<OdString>& applications) {
  OdResBufList groups = kvdbEntGet(id);
  const auto object = open<OdDbObject>(id);
  if (!object) return groups;
  OdResBufList extended;
  for (const OdString& application : applications) {
    const OdResBufList data = object->xData(application == L"*" ? OdString() : application);
    extended.insert(extended.end(), data.begin(), data.end());
  }
  if (!extended.empty()) groups.emplace_back(-3);
  groups.insert(groups.end(), extended.begin(), extended.end());
  return groups;
}

// ---- Creating ----

HostStatus kvdbEntMake(const OdResBufList& groups, OdDbObjectId* made) {
  OdDbDatabase* database = workingDatabase();
  const OdString type = typeIn(groups);
  if (!database || type.empty()) return RTERROR;
  ListReader reader(database);
  const OdResBufList data = split(groups, reader);
  const OdRxClass* kind = classOfGroups(type, reader.items());
  if (!kind) return RTERROR;

  OpenedObject added;
  if (kind->isDerivedFrom(OdDbSymbolTableRecord::desc())) {
    auto object = read(kind, reader);
    const NamedTable* table = tableCalled(type);
    auto records =
        table ? database->getSymbolTable((database->*table->id)(), OdDb::kForWrite) : Opened<OdDbSymbolTable>();
    auto record = castOwned<OdDbSymbolTableRecord>(object);
    if (records && record) added = records->add(std::move(record));
  } else {
    const OdRxClass* entity = OdRxClass::find(L"AcDbEntity");
    const OdResBuf* follow = find(groups, 66);
    if (!entity || !kind->isDerivedFrom(entity) || type == L"POLYLINE" || type == L"VERTEX" || type == L"ATTRIB" ||
        (follow && follow->integer()))
      return RTERROR;
    addCurrentProperties(*database, reader);
    auto object = read(kind, reader);
    auto space = open<OdDbBlockTableRecord>(database->currentSpaceId(), OdDb::kForWrite);
    if (object && space) added = space->appendOdDbEntity(std::move(object));
  }
  if (!added.object()) return RTERROR;
  if (!data.empty()) added.object()->setXData(data);
  if (made) *made = added.object()->objectId();
  return RTNORM;
}

// ---- Iterating ----

OdDbObjectId kvdbEntLast() {
  const OdDbDatabase* database = workingDatabase();
  const auto space = open<OdDbBlockTableRecord>(database ? database->currentSpaceId() : OdDbObjectId());
  return space ? space->newIterator(false).objectId() : OdDbObjectId();
}

OdDbObjectId kvdbEntNext(OdDbObjectId after) {
  const OdDbDatabase* database = workingDatabase();
  const auto space = open<OdDbBlockTableRecord>(database ? database->currentSpaceId() : OdDbObjectId());
  if (!space) return {};
  if (after.isNull()) return space->newIterator().objectId();
  // Searches backwards, since callers mostly iterate over the newest entities.
  OdDbObjectId next;
  for (auto entities = space->newIterator(false, false); !entities.done(); entities.step(false)) {
    if (entities.objectId() == after) return next;
    if (entities.objectId().isResident()) next = entities.objectId();
  }
  return {};
}

// ---- Tables ----

static Opened<OdDbSymbolTable> openTable(std::wstring_view name) {
  const OdDbDatabase* database = workingDatabase();
  const NamedTable* table = database ? tableCalled(name) : nullptr;
  return table ? database->getSymbolTable((database->*table->id)()) : Opened<OdDbSymbolTable>();
}

static std::map<OdDbObjectId, OdDbObjectId>& lastRecords() {  // position of kvdbTblNext() in each table
  static std::map<OdDbObjectId, OdDbObjectId> last;
  return last;
}

OdResBufList kvdbTblNext(std::wstring_view name, bool rewind) {
  const auto table = openTable(name);
  if (!table) return {};
  OdDbObjectId& last = lastRecords()[table->objectId()];
  auto records = table->newIterator();
  if (!rewind && last) {
    records.seek(last);
    records.step();
  }
  last = records.objectId();
  return kvdbEntGet(last);
}

OdResBufList kvdbTblSearch(std::wstring_view table, std::wstring_view name, bool nextGoesOnFromHere) {
  const OdDbObjectId id = kvdbTblObjName(table, name);
  if (id && nextGoesOnFromHere) lastRecords()[openTable(table)->objectId()] = id;
  return kvdbEntGet(id);
}

OdDbObjectId kvdbTblObjName(std::wstring_view name, std::wstring_view record) {
  const auto table = openTable(name);
  return table ? table->getAt(record) : OdDbObjectId();
}
