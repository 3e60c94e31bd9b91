#include "tables/selected_cells.h"

static OdDbObjectId selectedTable;
static CellRange selectedRange;

void selectCells(OdDbObjectId table, const CellRange& range) { selectedTable = table, selectedRange = range; }
OdDbObjectId tableOfSelectedCells() { return selectedTable; }

CellRange selectedCellsOf(const OdDbTable& table) {
  const bool isThere = selectedTable && table.objectId() == selectedTable && selectedRange.isGiven() &&
                       selectedRange.bottom < table.numRows() && selectedRange.right < table.numColumns();
  return isThere ? selectedRange : CellRange();
}
