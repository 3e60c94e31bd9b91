#include "tables/selected_cells.h"

#include "database/lasting_id.h"

static auto& selectedTable = *new LastingId;  // never freed, since drawings may outlive static objects
static CellRange selectedRange;

void selectCells(OdDbObjectId table, const CellRange& range) {
  selectedTable.set(table);
  selectedRange = range;
}
OdDbObjectId tableOfSelectedCells() { return selectedTable.get(); }

CellRange selectedCellsOf(const OdDbTable& table) {
  const bool isThere = tableOfSelectedCells() && table.objectId() == tableOfSelectedCells() &&
                       selectedRange.isGiven() && selectedRange.bottom < table.numRows() &&
                       selectedRange.right < table.numColumns();
  return isThere ? selectedRange : CellRange();
}
