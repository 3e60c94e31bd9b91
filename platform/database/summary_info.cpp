#include "database/summary_info.h"

#include "database/database.h"
#include "database/dictionary.h"

// Kept as one xrecord of the root dictionary: a group per text, then the user's own as name and value.
static constexpr const wchar_t* key = L"DWGPROPS";

static constexpr std::pair<int, OdString OdDbDatabaseSummaryInfo::*> texts[] = {
    {2, &OdDbDatabaseSummaryInfo::title},    {3, &OdDbDatabaseSummaryInfo::subject},
    {4, &OdDbDatabaseSummaryInfo::author},   {6, &OdDbDatabaseSummaryInfo::comments},
    {7, &OdDbDatabaseSummaryInfo::keywords}, {9, &OdDbDatabaseSummaryInfo::revisionNumber},
};

OdResult oddbGetSummaryInfo(const OdDbDatabase* database, OdDbDatabaseSummaryInfo& info) {
  if (!database) return eNoDatabase;
  info = {};
  OdResBuf savedBy;
  database->headerVar(L"LASTSAVEDBY", savedBy);
  info.lastSavedBy = savedBy.text();
  info.hyperlinkBase = database->hyperlinkBase();
  auto stored = database->getNamedObjectsDictionary()->getAt<OdDbXrecord>(key, OdDb::kForRead);
  if (!stored) return eOk;
  for (const OdResBuf& item : stored->rbChain()) {
    for (auto [group, text] : texts) {
      if (item.type == group) info.*text = item.text();
    }
    if (item.type == 300) info.custom.push_back({item.text(), {}});
    if (item.type == 301 && !info.custom.empty()) info.custom.back().second = item.text();
  }
  return eOk;
}

OdResult oddbPutSummaryInfo(const OdDbDatabaseSummaryInfo& info, OdDbDatabase* database) {
  if (!database) return eNoDatabase;
  OdResBufList data;
  for (auto [group, text] : texts) data.push_back({group, info.*text});
  for (const auto& [name, value] : info.custom) data.push_back({300, name}), data.push_back({301, value});
  auto root = database->getNamedObjectsDictionary(OdDb::kForWrite);
  auto stored = root->getAt<OdDbXrecord>(key, OdDb::kForWrite);
  if (!stored) stored = root->setAt(key, std::make_unique<OdDbXrecord>());
  if (!stored) return stored.status();
  stored->setFromRbChain(data);
  database->setHyperlinkBase(info.hyperlinkBase);
  return database->setHeaderVar(L"LASTSAVEDBY", {RTSTR, info.lastSavedBy});
}
