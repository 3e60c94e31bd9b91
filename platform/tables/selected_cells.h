// The cells that a palette works on. Valid only while their table is the only selected object.
#pragma once
#include "tables/table.h"

void selectCells(OdDbObjectId table, const CellRange& range);
OdDbObjectId tableOfSelectedCells();                // null if no cells are selected
CellRange selectedCellsOf(const OdDbTable& table);  // not given if none of its cells are selected

// The clipboard contains the displayed texts of copied cells. When they are pasted into the same drawing, cellsBehind()
// finds the original values and formulas.
using CellTexts = std::vector<std::vector<OdString>>;
struct CopiedCell {
  int row, column;
  bool isCut;
  std::vector<TableContent> contents;
  // The contents for another cell. Formulas refer to cells at the same relative position, unless the cell was cut.
  std::vector<TableContent> contentsFor(int toRow, int toColumn) const;
};
void rememberCopiedCells(const OdDbTable& table, const CellRange& range, CellTexts texts, bool isCut);
// The copied cells with these texts, by rows. Empty if the texts come from another source.
std::vector<std::vector<CopiedCell>> cellsBehind(const OdDbTable& into, const CellTexts& texts);
