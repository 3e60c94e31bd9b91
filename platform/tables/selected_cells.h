// The cells that a palette works on. Valid only while their table is the only selected object.
#pragma once
#include "tables/table.h"

void selectCells(OdDbObjectId table, const CellRange& range);
OdDbObjectId tableOfSelectedCells();                // null if no cells are selected
CellRange selectedCellsOf(const OdDbTable& table);  // not given if none of its cells are selected

// The clipboard holds copied cells as texts, as they are shown. Pasting these into the same drawing finds the values
// and formulas behind them.
using CellTexts = std::vector<std::vector<OdString>>;
struct CopiedCell {
  int row, column;
  bool isCut;
  std::vector<TableContent> contents;
  // For another cell: formulas refer to cells in the same relative position, unless the cell was cut.
  std::vector<TableContent> contentsFor(int toRow, int toColumn) const;
};
void rememberCopiedCells(const OdDbTable& table, const CellRange& range, CellTexts texts, bool isCut);
// What is behind each text, by rows; empty if the texts come from somewhere else.
std::vector<std::vector<CopiedCell>> cellsBehind(const OdDbTable& into, const CellTexts& texts);
