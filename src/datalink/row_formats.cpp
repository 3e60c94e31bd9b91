#include "datalink/row_formats.h"

#include "core/translation.h"
#include "datalink/former_rows.h"

namespace {

// The same for 12.50 and 12.5: a cell may have a number format.
OdString comparableText(const OdString& text) {
  double number;
  return numberFromCellText(text, number) ? formatText(L"%.9g", number) : text;
}

// Whether this is the same row with other numbers, such as the count of objects. Rows without text must agree in at
// least half of their cells.
bool isChangedRow(const std::vector<OdString>& before, const std::vector<OdString>& now) {
  size_t same = 0;
  bool hasName = false;
  double number;
  for (size_t i = 0; i < now.size(); ++i) {
    const bool isNumber = numberFromCellText(now[i], number);
    if (before[i] == now[i]) {
      ++same;
      hasName |= !isNumber && !now[i].empty();
    } else if (!isNumber || !numberFromCellText(before[i], number)) {
      return false;
    }
  }
  return hasName || (same > 0 && 2 * same >= now.size());
}

}  // namespace

RowFormats::RowFormats(const OdDbTable& table, const CellRange& range) {
  for (int row = range.top; row <= range.bottom; ++row) {
    Row& one = rows_.emplace_back();
    for (int column = range.left; column <= range.right; ++column) {
      one.texts.push_back(comparableText(plainText(table.contents(row, column))));
      one.looks.push_back({table.cellStyle(row, column), table.ownFormat(row, column)});
    }
    const bool isHeading = table.cellStyle(row, -1) != table.cellStyle(range.bottom, -1);
    if (isHeading) continue;
    if (common_.empty()) common_ = one.looks;
    for (size_t i = 0; i < common_.size(); ++i) {
      common_[i].own.keepCommon(one.looks[i].own);
      if (common_[i].style != one.looks[i].style) common_[i].style.clear();
    }
  }
}

std::vector<int> RowFormats::formerRows(int rows, int columns, const std::function<OdString(int, int)>& textOf) const {
  if (int(rows_[0].texts.size()) != columns) return {};
  CellTexts before, now{size_t(rows)};
  for (const Row& row : rows_) before.push_back(row.texts);
  for (int row = 0; row < rows; ++row)
    for (int column = 0; column < columns; ++column) now[size_t(row)].push_back(comparableText(textOf(row, column)));
  return ::formerRows(before, now, isChangedRow);
}

void RowFormats::restore(OdDbTable& table, const CellRange& range, const std::vector<int>& former) const {
  for (size_t row = 0; row < former.size(); ++row) {
    const std::vector<Look>& looks = former[row] < 0 ? common_ : rows_[size_t(former[row])].looks;
    for (size_t i = 0; i < looks.size(); ++i) {
      table.setCellStyle(range.top + int(row), range.left + int(i), looks[i].style);
      table.setOwnFormat(range.top + int(row), range.left + int(i), looks[i].own);
    }
  }
}
