// Evaluates formulas of workbooks: arithmetic with numbers and cells, and the functions that are common in parts and
// price lists.
#pragma once
#include <functional>
#include <optional>
#include <string_view>

#include "packages/workbook.h"

// Value of a cell for a formula. No value means that it is unknown.
struct FormulaCell {
  double number = 0;
  bool isNumber = false, isText = false;  // both false: empty; sums include only numbers
};
// "" is the formula's own sheet.
using FormulaCells = std::function<std::optional<FormulaCell>(std::string_view sheet, int row, int column)>;

// Limit of spreadsheet programs. Longer formulas could keep this program busy for hours.
inline constexpr size_t longestFormula = 8192;

// `formula` has no "=" at its start. Returns nothing for functions that aren't supported.
std::optional<double> computeFormula(std::string_view formula, const FormulaCells& cells);
