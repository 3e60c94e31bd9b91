// The dialog that chooses what cells hold and how it shows.
#pragma once
#include "tables/cell_format.h"
#include "tablestyle/table_words.h"

class CWnd;

struct CellDataFormat {
  OdValue::DataType type = OdValue::kGeneral;
  OdValue::UnitType unit = OdValue::kUnitless;
  OdString format;
};
OdString usualCellFormat(CellData data);  // how it shows before anybody chooses
// A value of the cell serves as the example; without one there are examples of its own.
bool editCellDataFormat(CWnd* parent, CellDataFormat& format, const OdValue& example = {}, bool canChangeType = true);
