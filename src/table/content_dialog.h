// Dialog for the contents of cells: order, layout and spacing.
#pragma once
#include "tables/table.h"

// Deleting a content applies to all cells, other changes of the contents only to the first one.
void editCellContents(OdDbObjectId table, const CellRange& range);
