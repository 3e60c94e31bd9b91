// Finds the rows of a list again after an update has inserted, removed or sorted some.
#pragma once
#include <vector>

#include "core/text.h"

using CellTexts = std::vector<std::vector<OdString>>;  // by row and column
using IsChangedRow = bool (*)(const std::vector<OdString>& before, const std::vector<OdString>& now);

// For each row of `now`, its number in `before`; -1 for new rows. Rows with other texts are the same if `isChanged`
// says so.
std::vector<int> formerRows(const CellTexts& before, const CellTexts& now, IsChangedRow isChanged);
