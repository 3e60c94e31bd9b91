// The cells that a palette works on, of one table at a time. They count while that table alone is selected.
#pragma once
#include "tables/table.h"

void selectCells(OdDbObjectId table, const CellRange& range);
OdDbObjectId tableOfSelectedCells();                // null: no cells are selected
CellRange selectedCellsOf(const OdDbTable& table);  // not given: none of its cells
