// A table at the command line, each column as wide as its longest entry.
#pragma once
#include <vector>

#include "core/text.h"

struct TextTable {
  // The names of the columns stand in the heading at least two blanks apart, above a line of hyphens.
  TextTable(const OdString& heading, const std::vector<std::vector<OdString>>& rows);
  OdString heading;
  std::vector<OdString> lines;  // one for each row
};
