// Formulas of workbooks: arithmetic over numbers and cells, with the functions that lists of parts and prices use.
#pragma once
#include <functional>
#include <optional>
#include <string_view>

#include "packages/workbook.h"

// What a formula asks for. Nothing: the value isn't known.
struct FormulaCell {
  double number = 0;
  bool isNumber = false, isText = false;  // else empty; sums take only numbers
};
using FormulaCells =
    std::function<std::optional<FormulaCell>(std::string_view sheet, int row, int column)>;  // "": its own sheet

// That spreadsheet programs take. Others would keep the program busy for hours.
inline constexpr size_t longestFormula = 8192;

// Without "=" at its start; nothing when it says more than is known here.
std::optional<double> computeFormula(std::string_view formula, const FormulaCells& cells);
