// The borders of cells. Each button changes the table at once; Cancel takes all of it back.
#pragma once
#include "tables/table.h"

class CWnd;
void editCellBorders(CWnd* parent, OdDbObjectId table, const CellRange& range);
