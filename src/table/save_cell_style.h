// Saves the format of a cell as a new cell style, or replaces an existing one.
#pragma once
#include "tables/table.h"

void saveAsCellStyle(OdDbObjectId table, const CellRange& range);
