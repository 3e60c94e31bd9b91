#include "datalink/linked_cell.h"

#include "core/file_version.h"
#include "datalink/former_rows.h"
#include "datalink/linked_table.h"
#include "graphics/text_layout.h"

namespace {

// Tables also break lines at the width of a cell.
OdString withoutLineBreaks(OdString text) {
  std::erase_if(text, [](wchar_t letter) { return letter == L'\r' || letter == L'\n'; });
  return text;
}

constexpr wchar_t formula[] = L"=";
constexpr size_t lengthOfAll = 64, lengthOfCell = 8;

OdString checksumOf(const OdString& text) { return fromUtf8(sha256(utf8(text))); }
OdString shortChecksum(const OdString& text) { return checksumOf(withoutLineBreaks(text)).substr(0, lengthOfCell); }
OdString sourceText(const Sheet& sheet, int row, int column) {
  return sheet.hasFormula(row, column) ? OdString(formula) : visibleText(sheet, row, column);
}
OdString checksumOfAll(const Sheet& sheet, const CellArea& area) {
  OdString texts;
  for (int row = area.top; row <= area.bottom; ++row, texts += L"\n")
    for (int column = area.left; column <= area.right; ++column) texts += sourceText(sheet, row, column) + L"\t";
  return checksumOf(texts);
}

CellTexts sourceChecksums(const Sheet& sheet, const CellArea& area) {
  CellTexts rows;
  for (int row = area.top; row <= area.bottom; ++row) {
    rows.emplace_back();
    for (int column = area.left; column <= area.right; ++column)
      rows.back().push_back(shortChecksum(sourceText(sheet, row, column)));
  }
  return rows;
}

OdString ownChecksum(const OdDbTable& table, int row, int column) {
  const LinkedCell cell(table.contents(row, column));
  return shortChecksum(cell.number.isValid() ? cell.number.editText() : cell.text);
}

bool hasHalfOfCells(const std::vector<OdString>& before, const std::vector<OdString>& now) {
  size_t same = 0;
  for (size_t i = 0; i < std::min(before.size(), now.size()); ++i) same += before[i] == now[i];
  return same > 0 && 2 * same >= now.size();
}

}  // namespace

LinkedCell::LinkedCell(const std::vector<TableContent>& contents) : text(plainText(contents)) {
  if (contents.size() == 1 && contents[0].type == TableContent::kValue && contents[0].value.isNumber())
    number = contents[0].value;
  number.setFormat({});  // workbooks take a decimal point
}

bool LinkedCell::isSame(const OdString& source) const {
  if (number.isValid() && source == number.editText()) return true;  // converting it back may lose digits
  OdValue value(source);
  if (number.isValid() && value.convertTo(number.dataType(), number.unitType()))
    return value.editText() == number.editText();
  TableContent filled;
  filled.value = OdValue(escapeFormatCodes(source));
  return withoutLineBreaks(text) == withoutLineBreaks(plainText({filled}));
}

bool canTakeText(const Sheet& sheet, int row, int column) {
  const CellArea merged = sheet.mergedArea(row, column);
  return merged.top == row && merged.left == column && !sheet.hasFormula(row, column) &&
         !sheet.namesColumn(row, column) && !isHiddenCell(sheet, row, column);
}

// The checksum of a range is that of all texts of the source, followed by those of each cell, there and in the table.
void linkToSource(OdDbTable& table, const CellRange& range, OdDbObjectId link, const Sheet& sheet,
                  const CellArea& area) {
  OdString checksum = checksumOfAll(sheet, area);
  const CellTexts source = sourceChecksums(sheet, area);
  for (int row = 0; row < area.rows(); ++row)
    for (int column = 0; column < area.columns(); ++column)
      checksum += source[size_t(row)][size_t(column)] + ownChecksum(table, range.top + row, range.left + column);
  table.setDataLink(range, link, checksum);
}

bool isSourceUnchanged(const OdDbTable& table, const CellRange& range, const Sheet& sheet, const CellArea& area) {
  return table.linkChecksum(range.top, range.left).substr(0, lengthOfAll) == checksumOfAll(sheet, area);
}

int keepOwnCells(const OdDbTable& before, const CellRange& range, OdDbTable& table, const CellRange& now,
                 const Sheet& sheet, const CellArea& area) {
  const size_t rows = size_t(range.bottom - range.top + 1), columns = size_t(range.right - range.left + 1);
  const OdString checksum = before.linkChecksum(range.top, range.left);
  // Otherwise the user has inserted or deleted rows, or an older version has stored the checksum.
  if (checksum.size() != lengthOfAll + 2 * rows * columns * lengthOfCell) return 0;
  CellTexts read(rows), own(rows);
  for (size_t i = 0, at = lengthOfAll; i < rows * columns; ++i, at += 2 * lengthOfCell) {
    read[i / columns].push_back(checksum.substr(at, lengthOfCell));
    own[i / columns].push_back(checksum.substr(at + lengthOfCell, lengthOfCell));
  }
  const CellTexts source = sourceChecksums(sheet, area);
  const std::vector<int> former = formerRows(read, source, hasHalfOfCells);
  int lost = 0;
  for (size_t i = 0; i < rows * columns; ++i) {
    const size_t row = i / columns, column = i % columns;
    const int fromRow = range.top + int(row), fromColumn = range.left + int(column);
    if (own[row][column] == ownChecksum(before, fromRow, fromColumn)) continue;
    const auto place = std::ranges::find(former, int(row));
    const int to = int(place - former.begin());
    const bool isInSource = place != former.end() && int(column) < area.columns();
    const int sourceRow = area.top + to, sourceColumn = area.left + int(column);
    if (isInSource && LinkedCell(before.contents(fromRow, fromColumn)).isSame(sheet.text(sourceRow, sourceColumn)))
      continue;
    if (isInSource && source[size_t(to)][column] == read[row][column] && canTakeText(sheet, sourceRow, sourceColumn)) {
      table.setContents(now.top + to, now.left + int(column), before.contents(fromRow, fromColumn));
      table.setCellState(now.top + to, now.left + int(column), before.cellState(fromRow, fromColumn));
    } else {
      ++lost;
    }
  }
  return lost;
}
