#include "database/named_tables.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "database/styles/layer_record.h"
#include "database/symbol_tables.h"

std::span<const NamedTable> namedTables() {
  static constexpr NamedTable all[] = {
      {NameOf::kViewport, "VPORT", OdDbViewportTable::desc, &OdDbDatabase::getViewportTableId},
      {NameOf::kLinetype, "LTYPE", OdDbLinetypeTable::desc, &OdDbDatabase::getLinetypeTableId},
      {NameOf::kLayer, "LAYER", OdDbLayerTable::desc, &OdDbDatabase::getLayerTableId},
      {NameOf::kTextStyle, "STYLE", OdDbTextStyleTable::desc, &OdDbDatabase::getTextStyleTableId},
      {NameOf::kView, "VIEW", OdDbViewTable::desc, &OdDbDatabase::getViewTableId},
      {NameOf::kUcs, "UCS", OdDbUCSTable::desc, &OdDbDatabase::getUCSTableId},
      {NameOf::kRegApp, "APPID", OdDbRegAppTable::desc, &OdDbDatabase::getRegAppTableId},
      {NameOf::kDimStyle, "DIMSTYLE", OdDbDimStyleTable::desc, &OdDbDatabase::getDimStyleTableId},
      {NameOf::kBlock, "BLOCK_RECORD", OdDbBlockTable::desc, &OdDbDatabase::getBlockTableId},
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
  const auto table = std::ranges::find(namedTables(), what, &NamedTable::what);
  return table != namedTables().end() ? (database.*table->id)() : OdDbObjectId();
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
