// The cells that a palette works on. Valid only while their table is the only selected object.
#pragma once
#include "tables/table.h"

void selectCells(OdDbObjectId table, const CellRange& range);
OdDbObjectId tableOfSelectedCells();                // null if no cells are selected
CellRange selectedCellsOf(const OdDbTable& table);  // not given if none of its cells are selected
