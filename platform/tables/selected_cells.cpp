/*
 * Remembers which cells of a table are selected and which cells were copied last. The selection is
 * compared with the table whenever it is read, so a range that no longer fits counts as none.
 * Copied cells are kept beside their displayed texts: cellsBehind() finds them again by comparing
 * texts, and contentsFor() then adapts their formulas to the cell they go to.
 */
#include "tables/selected_cells.h"

#include <set>

#include "database/lasting_id.h"

static auto& selectedTable = *new LastingId;  // never freed, since drawings may outlive static objects
static CellRange selectedRange;

void selectCells(OdDbObjectId table, const CellRange& range) {
  selectedTable.set(table);
  selectedRange = range;
}
OdDbObjectId tableOfSelectedCells() { return selectedTable.get(); }

CellRange selectedCellsOf(const OdDbTable& table) {
  // Rows or columns may have been deleted since the selection was made, so its far edges are
  // compared with the present size.
  const bool isThere = tableOfSelectedCells() && table.objectId() == tableOfSelectedCells() &&
                       selectedRange.isGiven() && selectedRange.bottom < table.numRows() &&
                       selectedRange.right < table.numColumns();
  return isThere ? selectedRange : CellRange();
}

namespace {
struct CopiedCells {
  LastingId table;
  CellTexts texts;
  std::vector<std::vector<CopiedCell>> cells;
};
CopiedCells& copied() {
  static auto& last = *new CopiedCells;
  return last;
}
}  // namespace

std::vector<TableContent> CopiedCell::contentsFor(int toRow, int toColumn) const {
  std::vector<TableContent> moved = contents;
  // Copied from row 5 to row 7, a formula that refers to row 2 refers to row 4 afterwards. The
  // mover returns false for a reference that would end up above or left of the grid.
  const int down = toRow - row, right = toColumn - column;
  const FieldText::Mover move = [&](int& top, int& left, int& bottom, int& last, bool) {
    top += down;
    bottom += down;
    left += right;
    last += right;
    return top >= 0 && left >= 0;
  };
  for (TableContent& content : moved) {
    if (isCut) continue;
    std::set<OdDbObjectId> tables(content.field.objects.begin(), content.field.objects.end());
    tables.insert(OdDbObjectId());  // the table itself
    for (OdDbObjectId table : tables) content.field.moveCells(table, move);
  }
  return moved;
}

void rememberCopiedCells(const OdDbTable& table, const CellRange& range, CellTexts texts, bool isCut) {
  copied().table.set(table.objectId());
  copied().texts = std::move(texts);
  copied().cells.clear();
  for (int row = range.top; row <= range.bottom; ++row) {
    auto& line = copied().cells.emplace_back();
    for (int column = range.left; column <= range.right; ++column)
      line.push_back({row, column, isCut, table.contents(row, column)});
  }
}

std::vector<std::vector<CopiedCell>> cellsBehind(const OdDbTable& into, const CellTexts& texts) {
  const CopiedCells& last = copied();
  const OdDbObjectId from = last.table.get();
  if (!from || from.database() != into.database() || last.texts.empty() || texts.empty()) return {};
  if (texts == last.texts) return last.cells;
  // A single copied cell fills all selected cells.
  const auto isCopy = [&](const auto& row) {
    // Evaluated only after the checks below have found exactly one copied text, so the access to
    // [0][0] is within bounds.
    return std::ranges::all_of(row, [&](const OdString& text) { return text == last.texts[0][0]; });
  };
  if (last.texts.size() != 1 || last.texts[0].size() != 1 || !std::ranges::all_of(texts, isCopy)) return {};
  const std::vector<CopiedCell> row(texts[0].size(), last.cells[0][0]);
  return {texts.size(), row};
}
