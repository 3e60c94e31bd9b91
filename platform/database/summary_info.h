// Title, author and the user's own properties of a drawing.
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

// The same as the header of DXF files holds it for other programs: names without "$", and values.
using HeaderTexts = std::vector<std::pair<OdString, OdResBuf>>;
HeaderTexts summaryHeader(const OdDbDatabase& database);
void readSummaryHeader(OdDbDatabase& database, const HeaderTexts& header);
