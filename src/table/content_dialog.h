// The things in a cell: their order, how they are laid out, what is between them.
#pragma once
#include "tables/table.h"

void editCellContents(OdDbObjectId table, const CellRange& range);  // deleted from all cells, the rest of the first
