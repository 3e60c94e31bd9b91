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

bool isChildStyleName(std::wstring_view name) {
  return name.size() > 2 && name[name.size() - 2] == L'$' && name.back() >= L'0' && name.back() <= L'9';
}

std::vector<OdString> dimStyleNames(const OdDbDatabase* database) {
  std::vector<OdString> names;
  auto table = database ? database->getSymbolTable(database->getDimStyleTableId()) : Opened<OdDbSymbolTable>();
  if (!table) return names;
  for (OdDbObjectId id : table->newIterator()) {
    const OdString name = open<OdDbSymbolTableRecord>(id)->getName();
    if (!isChildStyleName(name)) names.push_back(name);
  }
  std::ranges::sort(names, [](const OdString& a, const OdString& b) { return compareForSorting(a, b) < 0; });
  return names;
}
