// Compares cells of a linked table with those of the workbook: which ones has the user changed, which ones the source?
#pragma once
#include "packages/workbook.h"
#include "tables/table.h"

// The text of a table cell, and its number with all digits if it has one.
struct LinkedCell {
  explicit LinkedCell(const std::vector<TableContent>& contents);
  bool isSame(const OdString& source) const;  // whether an update would fill the cell with the same
  OdValue number;
  OdString text;
};

// Not formulas, hidden or merged cells, or headings that formulas refer to.
bool canTakeText(const Sheet& sheet, int row, int column);

// Links the range and remembers what it and its source contain now. Results of formulas don't count: spreadsheet
// programs recompute them.
void linkToSource(OdDbTable& table, const CellRange& range, OdDbObjectId link, const Sheet& sheet,
                  const CellArea& area);
bool isSourceUnchanged(const OdDbTable& table, const CellRange& range, const Sheet& sheet, const CellArea& area);

// After an update: gives the cells that only the user has changed their contents back, so that these can be written to
// the workbook. Returns the number of changed cells for which that isn't possible, as the source has changed them, too.
int keepOwnCells(const OdDbTable& before, const CellRange& range, OdDbTable& table, const CellRange& now,
                 const Sheet& sheet, const CellArea& area);
