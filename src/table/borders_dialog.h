// Dialog for cell borders. Each button changes the table immediately; Cancel reverts all changes.
#pragma once
#include "tables/table.h"

class CWnd;
void editCellBorders(CWnd* parent, OdDbObjectId table, const CellRange& range);
