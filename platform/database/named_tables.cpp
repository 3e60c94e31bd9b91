#include "database/named_tables.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "database/styles/layer_record.h"
#include "database/symbol_tables.h"

std::span<const NamedTable> namedTables() {
  static constexpr NamedTable all[] = {
      {"VPORT", OdDbViewportTable::desc, &OdDbDatabase::getViewportTableId},
      {"LTYPE", OdDbLinetypeTable::desc, &OdDbDatabase::getLinetypeTableId},
      {"LAYER", OdDbLayerTable::desc, &OdDbDatabase::getLayerTableId},
      {"STYLE", OdDbTextStyleTable::desc, &OdDbDatabase::getTextStyleTableId},
      {"VIEW", OdDbViewTable::desc, &OdDbDatabase::getViewTableId},
      {"UCS", OdDbUCSTable::desc, &OdDbDatabase::getUCSTableId},
      {"APPID", OdDbRegAppTable::desc, &OdDbDatabase::getRegAppTableId},
      {"DIMSTYLE", OdDbDimStyleTable::desc, &OdDbDatabase::getDimStyleTableId},
      {"BLOCK_RECORD", OdDbBlockTable::desc, &OdDbDatabase::getBlockTableId},
  };
  return all;
}

void addMissingTables(OdDbDatabase& database) {
  for (const NamedTable& table : namedTables()) {
    if ((database.*table.id)()) continue;
    std::unique_ptr<OdRxObject> made = table.type()->create();
    database.addOdDbObject(castOwned<OdDbObject>(made));
  }
}

static OdDbObjectId tableOf(NameOf what, const OdDbDatabase& database) {
  switch (what) {
    case NameOf::kBlock:
      return database.getBlockTableId();
    case NameOf::kLayer:
      return database.getLayerTableId();
    case NameOf::kLinetype:
      return database.getLinetypeTableId();
    case NameOf::kTextStyle:
      return database.getTextStyleTableId();
    case NameOf::kDimStyle:
      return database.getDimStyleTableId();
    case NameOf::kUcs:
      return database.getUCSTableId();
    case NameOf::kView:
      return database.getViewTableId();
    case NameOf::kRegApp:
      return database.getRegAppTableId();
    case NameOf::kMlineStyle:
      return {};
  }
  return {};
}

OdDbObjectId namedObject(OdDbDatabase& database, NameOf what, const OdString& name, bool createIfMissing) {
  if (name.empty()) return {};
  if (what == NameOf::kMlineStyle) {
    const auto styles = open<OdDbDictionary>(database.getMLStyleDictionaryId(false));
    return styles ? styles->getAt(name) : OdDbObjectId();
  }
  if (!tableOf(what, database) && createIfMissing) addMissingTables(database);
  auto table = open<OdDbSymbolTable>(tableOf(what, database));
  if (!table) return {};
  const OdDbObjectId id = table->getAt(name);
  if (id || !createIfMissing) return id;

  std::unique_ptr<OdRxObject> made = table->recordClass()->create();
  auto record = castOwned<OdDbSymbolTableRecord>(made);
  table.upgradeOpen();
  if (!record) return {};
  record->setName(name);
  if (auto* layer = castTo<OdDbLayerTableRecord>(record.get())) {
    layer->setLinetypeObjectId(database.getLinetypeContinuousId());
  }
  const auto added = table->add(std::move(record));
  return added ? added->objectId() : OdDbObjectId();
}

OdDbObjectId standardTextStyle(OdDbDatabase* drawing) {
  return drawing ? namedObject(*drawing, NameOf::kTextStyle, L"Standard", true) : OdDbObjectId();
}
