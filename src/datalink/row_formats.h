// Keeps the formats of a linked range with their rows when an update inserts, removes or sorts rows.
//
//   const RowFormats formats(table, range);              // before the update
//   const auto former = formats.formerRows(rows, columns, textOf);
//   formats.restore(table, resizeLinkedRange(table, range, rows, columns, former), former);
#pragma once
#include <functional>

#include "tables/table.h"

class RowFormats {
 public:
  RowFormats(const OdDbTable& table, const CellRange& range);
  // The old row of each row that the range will have; -1 for new ones. Empty if the number of columns has changed.
  // `textOf` takes a row and a column, counted from the first cell of the range.
  std::vector<int> formerRows(int rows, int columns, const std::function<OdString(int, int)>& textOf) const;
  // New rows get the formats that all old ones have in common.
  void restore(OdDbTable& table, const CellRange& range, const std::vector<int>& former) const;

 private:
  struct Look {
    OdString style;
    CellFormat own;
  };
  struct Row {
    std::vector<OdString> texts;
    std::vector<Look> looks;
  };
  std::vector<Row> rows_;
  std::vector<Look> common_;  // of the cells in a column
};
