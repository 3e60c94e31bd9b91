#include "database/summary_info.h"

#include "database/database.h"
#include "database/dictionary.h"

// Stored as an xrecord in the root dictionary: a group for each text, then the custom properties as
// pairs of name and value.
static constexpr const wchar_t* key = L"DWGPROPS";

static constexpr struct {
  int group;
  OdString OdDbDatabaseSummaryInfo::*text;
  const wchar_t* headerName;
} texts[] = {
    {2, &OdDbDatabaseSummaryInfo::title, L"TITLE"},
    {3, &OdDbDatabaseSummaryInfo::subject, L"SUBJECT"},
    {4, &OdDbDatabaseSummaryInfo::author, L"AUTHOR"},
    {6, &OdDbDatabaseSummaryInfo::comments, L"COMMENTS"},
    {7, &OdDbDatabaseSummaryInfo::keywords, L"KEYWORDS"},
    {9, &OdDbDatabaseSummaryInfo::revisionNumber, L"REVISIONNUMBER"},
};
constexpr const wchar_t *customName = L"CUSTOMPROPERTYTAG", *customValue = L"CUSTOMPROPERTY";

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
    for (const auto& [group, text, unused] : texts) {
      if (item.type == group) info.*text = item.text();
    }
    if (item.type == 300) info.custom.push_back({item.text(), {}});
    if (item.type == 301 && !info.custom.empty()) info.custom.back().second = item.text();
  }
  return eOk;
}

OdResult oddbPutSummaryInfo(const OdDbDatabaseSummaryInfo& info, OdDbDatabase* database) {
  if (!database) return eNoDatabase;
  OdDbDatabaseSummaryInfo stored;
  oddbGetSummaryInfo(database, stored);
  if (info == stored) return eOk;
  OdResBufList data;
  for (const auto& [group, text, unused] : texts) data.push_back({group, info.*text});
  for (const auto& [name, value] : info.custom) {
    data.push_back({300, name});
    data.push_back({301, value});
  }
  auto root = database->getNamedObjectsDictionary(OdDb::kForWrite);
  auto record = root->getAt<OdDbXrecord>(key, OdDb::kForWrite);
  if (!record) record = root->setAt(key, std::make_unique<OdDbXrecord>());
  if (!record) return record.status();
  record->setFromRbChain(data);
  database->setHyperlinkBase(info.hyperlinkBase);
  return database->setHeaderVar(L"LASTSAVEDBY", {RTSTR, info.lastSavedBy});
}

HeaderTexts summaryHeader(const OdDbDatabase& database) {
  OdDbDatabaseSummaryInfo info;
  oddbGetSummaryInfo(&database, info);
  HeaderTexts header;
  for (const auto& [group, text, name] : texts) {
    if (!(info.*text).empty()) header.push_back({name, {1, info.*text}});
  }
  for (const auto& [name, value] : info.custom) {
    header.push_back({customName, {1, name}});
    header.push_back({customValue, {1, value}});
  }
  return header;
}

bool isInSummary(std::wstring_view headerVariable) {
  return headerVariable == customName || headerVariable == customValue ||
         std::ranges::any_of(texts, [&](const auto& text) { return text.headerName == headerVariable; });
}

void readSummaryHeader(OdDbDatabase& database, const HeaderTexts& header) {
  OdDbDatabaseSummaryInfo info;
  oddbGetSummaryInfo(&database, info);
  bool hasCustom = false;
  for (const auto& [name, value] : header) {
    for (const auto& [group, text, headerName] : texts) {
      if (name == headerName) info.*text = value.text();
    }
    if (name == customName) {
      if (!std::exchange(hasCustom, true)) info.custom.clear();
      info.custom.push_back({value.text(), {}});
    } else if (name == customValue && hasCustom) {
      info.custom.back().second = value.text();
    }
  }
  oddbPutSummaryInfo(info, &database);
}
