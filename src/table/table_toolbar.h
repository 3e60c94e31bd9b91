// Hands cells over to the window, where the user goes on with them.
#pragma once
#include "tables/table.h"

// Selects the cells, with the table toolbar if TABLETOOLBAR is set. Does nothing without a window.
void showTableToolbar(OdDbObjectId table, const CellRange& range);
