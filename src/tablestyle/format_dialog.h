// Dialog for the data type and format of table cells.
#pragma once
#include "tables/cell_format.h"
#include "tablestyle/table_words.h"

class CWnd;

struct CellDataFormat {
  OdValue::DataType type = OdValue::kGeneral;
  OdValue::UnitType unit = OdValue::kUnitless;
  OdString format;
};
OdString usualCellFormat(CellData data);  // default format of a data type
// `example` is a value of the cell for the preview; if empty, uses a default one.
bool editCellDataFormat(CWnd* parent, CellDataFormat& format, const OdValue& example = {}, bool canChangeType = true);
