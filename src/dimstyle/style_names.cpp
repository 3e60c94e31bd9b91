#include "dimstyle/style_names.h"

#include "database/database.h"
#include "database/dictionary.h"
#include "database/symbol_tables.h"
#include "editor/document.h"
#include "windows/resources.h"

static constexpr Text copyOf{25425, L"副本 "};

bool dimStyleExists(const OdString& name, const OdDbDatabase* database) {
  return database && database->getSymbolTable(database->getDimStyleTableId())->has(name);
}

static bool styleExists(const OdString& name, StyleKind kind) {
  const OdDbDatabase* database = curDatabase();
  if (kind == StyleKind::kDimension) return dimStyleExists(name, database);
  if (!database) return false;
  const auto styles = database->getMLeaderStyleDictionary();
  return styles && styles->has(name);
}

OdString makeUniqueStyleName(const OdString& name, StyleKind kind) {
  if (!styleExists(name, kind)) return name;
  const OdString prefix = copyOf;
  OdString base = name;
  if (base.find(prefix) == base.npos) base.insert(0, prefix);
  OdString unique = base;
  for (int n = 2; unique == name || styleExists(unique, kind); ++n) {
    unique = base;
    unique.insert(base.find(prefix) + prefix.size(), formatText(L"(%d) ", n));
  }
  return unique;
}
