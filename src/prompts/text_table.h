// Formats a table for the command line. Each column is as wide as its longest entry.
#pragma once
#include <vector>

#include "core/text.h"

struct TextTable {
  // The column names in `heading` must be separated by at least two spaces. A line of hyphens is added below it.
  TextTable(const OdString& heading, const std::vector<std::vector<OdString>>& rows);
  OdString heading;
  std::vector<OdString> lines;  // one for each row
};
