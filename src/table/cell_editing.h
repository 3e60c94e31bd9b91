// Picks table cells and edits their texts in place.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"
#include "geometry/point.h"
#include "tables/table.h"

struct PickedCell {
  OdDbObjectId table;
  int row = 0, column = 0;
  bool operator==(const PickedCell&) const = default;
};
// Finds the cell at a WCS point in the current space. If tables overlap, returns the top one.
bool cellUnder(const OdGePoint3d& point, PickedCell& cell);
// Repeats until the user picks a cell or cancels.
HostStatus pickCell(const OdString& prompt, PickedCell& cell, int bits = 0);

struct CellTextEdit {
  int content = 0;           // content index; appends a new one if it doesn't exist or is a block
  bool startsEmpty = false;  // whether to start with an empty text instead of the current one
  OdString startsWith{};     // initial text instead of the current one, for example "=Sum(A1:A3)"
  bool isSelected = false;   // the user had selected the cell before: Esc selects it again
};
// Returns RTCAN if the text wasn't changed. Texts that start with "=" are formulas.
HostStatus editCellText(OdDbObjectId table, int row, int column, const CellTextEdit& how = {});

// Writes rows of texts, starting with this cell. Adds rows and columns if necessary.
HostStatus fillCells(OdDbObjectId table, int row, int column, const std::vector<std::vector<OdString>>& texts);

// Returns the number of contents if all are blocks.
int firstNonBlockContent(const OdDbTable& table, int row, int column);
