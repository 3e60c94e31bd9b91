// The cell style of a cell under another name, a new one or one that is there.
#pragma once
#include "tables/table.h"

void saveAsCellStyle(OdDbObjectId table, const CellRange& range);
