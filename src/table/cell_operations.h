// Work on the selected cells of a table that menus and palettes know by number.
#pragma once
#include "tables/table.h"

enum class CellOperation {
  kBorders,
  kDataFormat,
  kDataLink,
  kProperties,
  kMatch,
  kManageStyles,
  kNewStyle,
  kUpdateLinks,
  kWriteLinks,
  kOpenSource,
  kDetachLink,
  kSum,
  kAverage,
  kCount,
  kCell,
  kFormula,
  kSaveAsStyle,
  kNothing,
  kEditExtraction
};
bool runCellOperation(OdDbObjectId table, const CellRange& range, int code);  // false: there is no such work
