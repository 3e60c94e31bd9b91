// Operations on selected table cells, which menus and palettes identify by number.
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
// Returns false if there is no such operation.
bool runCellOperation(OdDbObjectId table, const CellRange& range, int code);
