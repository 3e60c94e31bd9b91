// Drawing properties: title, author and custom properties of the user.
#pragma once
#include <vector>

#include "core/resbuf.h"

class OdDbDatabase;

struct OdDbDatabaseSummaryInfo {
  OdString title, subject, author, comments, keywords, hyperlinkBase, lastSavedBy, revisionNumber;
  std::vector<std::pair<OdString, OdString>> custom;  // name, value
  bool operator==(const OdDbDatabaseSummaryInfo&) const = default;
};

OdResult oddbGetSummaryInfo(const OdDbDatabase* database, OdDbDatabaseSummaryInfo& info);
OdResult oddbPutSummaryInfo(const OdDbDatabaseSummaryInfo& info, OdDbDatabase* database);

// The same information as header variables of DXF files, with names without "$".
using HeaderTexts = std::vector<std::pair<OdString, OdResBuf>>;
HeaderTexts summaryHeader(const OdDbDatabase& database);
bool isInSummary(std::wstring_view headerVariable);
void readSummaryHeader(OdDbDatabase& database, const HeaderTexts& header);
