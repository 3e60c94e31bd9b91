#include "table/formula_text.h"

#include "entities/mtext.h"
#include "tables/cell_address.h"
#include "tables/field_evaluation.h"

namespace {

constexpr std::wstring_view begin = L"%<\\AcExpr (", usualFont = L"\\fSimSun|b0|i0|c134|p34;";

// Converts "Table(123)" to the object reference of field codes.
OdString bound(OdString expression) {
  constexpr std::wstring_view word = L"TABLE(";
  for (size_t at = 0; (at = expression.upper().find(word, at)) != expression.npos;) {
    const size_t from = at + word.size();
    size_t end = from;
    while (end < expression.size() && std::iswdigit(wint_t(expression[end]))) ++end;
    const size_t close = expression.find(L')', end);
    if (end == from || close == expression.npos) return expression;
    const OdString reference = L"%<\\_ObjId " + expression.substr(from, end - from) + L">%";
    expression.replace(from, close - from, reference);
    at = from + reference.size();
  }
  return expression;
}

// Device designations such as "=A1-K1" or "=MB01.X2:13" look like formulas. Returns true if a word is neither a number
// nor a cell in an existing column, or if a number follows a colon. Texts with brackets, products or missing rows count
// as formulas, so that the user sees an error.
bool isDesignation(const OdString& expression, const OdDbTable& table) {
  if (expression.find_first_of(L"()*^,<") != expression.npos) return false;
  for (size_t from = 0; from <= expression.size();) {
    const size_t end = std::min(expression.find_first_of(L"+-/:", from), expression.size());
    OdString word = OdString(expression.substr(from, end - from)).trim();
    if (word.ends_with(L'%')) word.pop_back();
    const bool isBehindColon = from && expression[from - 1] == L':';
    from = end + 1;
    if (word.empty()) continue;
    wchar_t* rest = nullptr;
    std::wcstod(word.c_str(), &rest);
    int row = 0, column = 0;
    const bool isNumber = !*rest || word.find_first_not_of(L"0123456789.") == word.npos;
    if (isNumber ? isBehindColon : !readCellAddress(word, row, column) || column >= table.numColumns()) return true;
  }
  return false;
}

}  // namespace

bool formulaFromText(const OdString& contents, const OdDbTable& table, FieldText& field) {
  OdDbMText plain;
  plain.setContents(contents);
  OdString expression = plain.text().trimLeft();
  if (expression.size() < 2 || expression.front() != L'=') return false;
  expression = OdString(expression.substr(1)).trim();
  if (expression.empty() || isDesignation(expression, table)) return false;
  const size_t sign = contents.find(L'=');
  OdString codes(contents.substr(0, std::min(sign, contents.size())));
  // Ignore format codes in braces that are closed before the formula.
  const bool isAround = codes.starts_with(L'{') && codes.find(L'}') == codes.npos;
  codes = isAround ? OdString(codes.substr(1)) : OdString();
  codes.replace(usualFont, L"");
  const OdString code = OdString(begin) + bound(expression) + L") \\f \"" + OdString(asShown) + L"\">%";
  const OdDbDatabase* drawing = table.database() ? table.database() : table.tableStyle().database();
  field = FieldText::fromNumbers(codes.empty() ? code : OdString(L"{" + codes + code + L"}"), drawing);
  return true;
}

OdString textOfFormula(const FieldText& field, OdDbObjectId table) {
  OdString text = field.withNumbers();
  const size_t at = text.find(begin), end = text.rfind(L">%");
  if (at == text.npos || text.find(L"%<", at + 2) < text.find(L"%<\\_ObjId", at + 2) || end == text.npos) return text;
  OdString expression(text.substr(at + begin.size(), end - at - begin.size()));
  if (const size_t format = expression.rfind(L"\\f "); format != expression.npos) expression.resize(format);
  expression.trim();
  if (expression.ends_with(L')')) expression.pop_back();
  const OdString number = std::to_wstring(table.asOldId());
  expression.replace(L"%<\\_ObjId ", L"");
  expression.replace(L">%", L"");
  // Omit the table's own id: Table(1).B7 becomes B7, Table(1).Evaluate(Sum(A1:A3)) becomes Sum(A1:A3).
  const OdString own = L"Table(" + number + L").", evaluated = own + L"Evaluate(";
  for (size_t from = 0; table && (from = expression.find(evaluated, from)) != expression.npos;) {
    const size_t inner = from + evaluated.size();
    int depth = 1;
    size_t close = inner;
    while (close < expression.size() && (depth += (expression[close] == L'(') - (expression[close] == L')')) > 0)
      ++close;
    if (close >= expression.size()) break;
    expression.erase(close, 1);
    expression.erase(from, evaluated.size());
  }
  if (table) expression.replace(own, L"");
  return OdString(text.substr(0, at)) + L"=" + expression + OdString(text.substr(end + 2));
}
