// Keeps the formats of a linked range with their rows when an update inserts, removes or sorts rows.
//
//   const RowFormats formats(table, range);              // before the update
//   formats.restore(table, now, textOf);                 // for the rows and texts that the range will have
#pragma once
#include <functional>

#include "tables/table.h"

class RowFormats {
 public:
  RowFormats(const OdDbTable& table, const CellRange& range);
  // `textOf` takes a row and a column, counted from the first cell of the range. New rows get only what all others have
  // in common. False if the number of columns has changed: cells keep the formats of their places then.
  bool restore(OdDbTable& table, const CellRange& range, const std::function<OdString(int, int)>& textOf) const;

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
