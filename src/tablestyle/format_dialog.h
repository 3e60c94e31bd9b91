// The dialog that chooses what cells hold and how it shows.
#pragma once
#include "tables/cell_format.h"

class CWnd;

struct CellDataFormat {
  OdValue::DataType type = OdValue::kGeneral;
  OdValue::UnitType unit = OdValue::kUnitless;
  OdString format;
};
// A value of the cell serves as the example; without one there are examples of its own.
bool editCellDataFormat(CWnd* parent, CellDataFormat& format, const OdValue& example = {}, bool canChangeType = true);
