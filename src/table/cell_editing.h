// The cells of tables: picked, and their texts edited in place.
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
// In the current space, WCS; of several tables the one on top.
bool cellUnder(const OdGePoint3d& point, PickedCell& cell);
HostStatus pickCell(const OdString& prompt, PickedCell& cell, int bits = 0);  // asks until there is one

struct CellTextEdit {
  int content = 0;           // a block, or one that isn't there: a new one behind the others
  bool startsEmpty = false;  // the text that is there doesn't show
  OdString startsWith{};     // shows instead of it: "=Sum(A1:A3)"
};
// RTCAN: it stays as it was. Texts that begin with "=" are formulas.
HostStatus editCellText(OdDbObjectId table, int row, int column, const CellTextEdit& how = {});

// Rows of texts, from this cell on; the table grows for them.
HostStatus fillCells(OdDbObjectId table, int row, int column, const std::vector<std::vector<OdString>>& texts);

int firstNonBlockContent(const OdDbTable& table, int row, int column);  // how many there are when all are blocks
