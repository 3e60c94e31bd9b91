// How numbers, dates and texts show in cells and fields, in formats that others wrote, and what their formulas say.
#include "core/macro_expression.h"
#include "core/value_format.h"
#include "database/database.h"
#include "packages/formula.h"
#include "packages/number_format.h"
#include "tables/field_evaluation.h"
#include "tables/field_text.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  double value;
  if (size < sizeof value) return -1;
  std::memcpy(&value, data, sizeof value);
  const std::string_view bytes(reinterpret_cast<const char*>(data) + sizeof value, size - sizeof value);
  const OdString text = fromUtf8(bytes);
  constexpr int longest = 255;  // format that workbooks have
  for (bool from1904 : {false, true}) shownNumber(value, text.left(longest), from1904);
  shownText(text, text);
  const ValueFormat format(text);
  format.text(value);
  format.text(OdGePoint3d(value, 1, -value));
  format.angleText(value);
  format.dateText(OdDbDate{value});
  dateToText(OdDbDate{value}, text);
  int cells = 1000;  // that the workbook has
  computeFormula(bytes, [&](std::string_view, int, int) {
    return --cells > 0 ? std::optional(FormulaCell{value, cells % 2 > 0}) : std::nullopt;
  });
  evaluateMacro(text);
  static const OdDbDatabase drawing;
  evaluateField(FieldText::fromNumbers(text, &drawing), nullptr, &drawing);
  return 0;
}
