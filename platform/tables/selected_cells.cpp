#include "tables/selected_cells.h"

#include "database/lasting_id.h"

static auto& selectedTable = *new LastingId;  // never freed, since drawings may outlive static objects
static CellRange selectedRange;

void selectCells(OdDbObjectId table, const CellRange& range) {
  selectedTable.set(table);
  selectedRange = range;
}
OdDbObjectId tableOfSelectedCells() { return selectedTable.get(); }

CellRange selectedCellsOf(const OdDbTable& table) {
  const bool isThere = tableOfSelectedCells() && table.objectId() == tableOfSelectedCells() &&
                       selectedRange.isGiven() && selectedRange.bottom < table.numRows() &&
                       selectedRange.right < table.numColumns();
  return isThere ? selectedRange : CellRange();
}

namespace {
struct CopiedCells {
  LastingId table;
  CellTexts texts;
  std::vector<std::vector<std::vector<TableContent>>> contents;
};
CopiedCells& copied() {
  static auto& last = *new CopiedCells;
  return last;
}
}  // namespace

void rememberCopiedCells(const OdDbTable& table, const CellRange& range, CellTexts texts) {
  copied().table.set(table.objectId());
  copied().texts = std::move(texts);
  copied().contents.clear();
  for (int row = range.top; row <= range.bottom; ++row) {
    auto& line = copied().contents.emplace_back();
    for (int column = range.left; column <= range.right; ++column) line.push_back(table.contents(row, column));
  }
}

const std::vector<TableContent>* copiedContents(const OdDbTable& into, const CellTexts& texts, size_t row,
                                                size_t column) {
  const CopiedCells& last = copied();
  const OdDbObjectId from = last.table.get();
  if (!from || from.database() != into.database()) return nullptr;
  const bool isSingle = last.texts.size() == 1 && last.texts[0].size() == 1;  // fills all selected cells
  if (isSingle ? texts[row][column] != last.texts[0][0] : texts != last.texts) return nullptr;
  if (isSingle) row = column = 0;
  return row < last.contents.size() && column < last.contents[row].size() ? &last.contents[row][column] : nullptr;
}
