// Converts typed text to the value of a table cell, by the data type of the cell or by what the text looks like.
#pragma once
#include "tables/table.h"

// Converts a text to the form that setCellValueFromText takes: in a cell with a decimal comma, "7,125" becomes "7.125".
// False if it doesn't fit the data type of the cell.
bool normalizeCellText(const OdString& text, const CellFormat& look, OdString& result);
// Checks a text against the data type of a cell and asks the user if it doesn't fit. The result is the text to pass to
// setCellValueFromText.
enum class CellAnswer {
  kFits,
  kChangeText,  // type another value
  kChangeType,  // reset the cell to the general type
  kCancel
};
CellAnswer checkCellValueForType(const OdString& text, const CellFormat& look, OdString& result);

// A cell without a data type takes the type and format of the text.
bool setCellValueFromText(OdDbTable& table, int row, int column, const OdString& text);
// Removes the format that setCellValueFromText gave to the cell for a decimal number.
void forgetTypedNumber(OdDbTable& table, int row, int column);
bool canConvertCellRange(const OdDbTable& table, const CellRange& range, OdValue::DataType type, OdValue::UnitType unit,
                         const OdString& format);
