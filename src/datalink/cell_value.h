// Typed texts as values of table cells: as the type of the cell wants it, or as what the text looks like.
#pragma once
#include "tables/table.h"

// Whether a text fits the type of a cell. The result is what setCellValueFromText takes. Otherwise the user is asked
// what to do.
enum class CellAnswer {
  kFits,
  kChangeText,  // he wants to write something else
  kChangeType,  // the cell becomes a general one
  kCancel
};
CellAnswer checkCellValueForType(const OdString& text, const CellFormat& look, OdString& result);

// Puts the text into the cell. One without a type of its own takes the type and format that the text has.
bool setCellValueFromText(OdDbTable& table, int row, int column, const OdString& text);
// Before something else takes its place: the format that a decimal number gave to the cell.
void forgetTypedNumber(OdDbTable& table, int row, int column);
bool canConvertCellRange(const OdDbTable& table, const CellRange& range, OdValue::DataType type,
                         OdValue::UnitType unit);
