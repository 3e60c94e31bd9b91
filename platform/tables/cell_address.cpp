#include "tables/cell_address.h"

#include "packages/workbook.h"

OdString columnLetters(int column) { return columnName(column + 1); }

bool readCellAddress(std::wstring_view text, int& row, int& column) {
  constexpr int64_t most = 1'000'000;
  int64_t letters = 0, digits = 0;
  size_t at = 0;
  for (; at < text.size() && text[at] < 128 && std::iswalpha(wint_t(text[at])) && letters < most; ++at) {
    letters = letters * 26 + (text[at] & 31);  // works for both cases, whatever the locale
  }
  const size_t firstDigit = at;
  for (; at < text.size() && text[at] >= L'0' && text[at] <= L'9' && digits < most; ++at)
    digits = digits * 10 + text[at] - L'0';
  if (at < text.size() || !firstDigit || at == firstDigit || !letters || !digits) return false;
  row = int(digits) - 1;
  column = int(letters) - 1;
  return true;
}
