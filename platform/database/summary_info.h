// Title, author and the user's own properties of a drawing.
#pragma once
#include "core/text.h"

#include <vector>

class OdDbDatabase;

struct OdDbDatabaseSummaryInfo {
  OdString title, subject, author, comments, keywords, hyperlinkBase, lastSavedBy, revisionNumber;
  std::vector<std::pair<OdString, OdString>> custom;  // name, value
  bool operator==(const OdDbDatabaseSummaryInfo&) const = default;
};

OdResult oddbGetSummaryInfo(const OdDbDatabase* database, OdDbDatabaseSummaryInfo& info);
OdResult oddbPutSummaryInfo(const OdDbDatabaseSummaryInfo& info, OdDbDatabase* database);
