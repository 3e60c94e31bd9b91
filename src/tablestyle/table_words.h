// Names in the dialogs for tables and table styles.
#pragma once
#include <span>

#include "core/translation.h"
#include "tables/cell_format.h"
#include "tables/cell_style_names.h"

// Data types as shown to the user.
enum class CellData { kPercentage, kGeneral, kPoint, kCurrency, kAngle, kDate, kText, kDecimal, kWhole, kCount };
CellData cellDataOf(OdValue::DataType type, OdValue::UnitType unit);
std::pair<OdValue::DataType, OdValue::UnitType> typesOf(CellData data);

extern const Text cellDataNames[int(CellData::kCount)];
extern const Text cellAlignmentNames[9];  // starts with alignment 1
extern const Text cellClassNames[2];      // data, label
extern const Text linearUnitNames[7], angularUnitNames[7], letterCaseNames[5];
std::span<const wchar_t* const> cellDateFormats();
extern const Text regionalDateNotes[5];  // for the last formats: the code is replaced by an example
