#include "datalink/linked_ranges.h"

#include "database/database.h"
#include "database/objects_of_class.h"
#include "datalink/row_formats.h"
#include "editor/output.h"
#include "tables/cell_text.h"

namespace {

template <class F>
void forEachCell(const CellRange& range, F&& take) {
  for (int row = range.top; row <= range.bottom; ++row) {
    for (int column = range.left; column <= range.right; ++column) take(row, column);
  }
}

// Neither linked nor filled.
bool isFree(const OdDbTable& table, int row, int column) {
  return !table.isLinked(row, column) && table.isEmpty(row, column);
}

bool isFree(const OdDbTable& table, const CellRange& range) {
  bool free = true;
  forEachCell(range, [&](int row, int column) { free = free && isFree(table, row, column); });
  return free;
}

CellRange sized(const CellRange& old, int rows, int columns) {
  return {old.top, old.left, old.top + rows - 1, old.left + columns - 1};
}

void clear(OdDbTable& table, int row, int column) {
  table.setCellState(row, column, 0);
  table.setContents(row, column, {});
}

}  // namespace

std::vector<LinkedRange> collectTableDataLinkRanges(const OdDbTable& table) {
  std::vector<LinkedRange> found;
  forEachCell({0, 0, table.numRows() - 1, table.numColumns() - 1}, [&](int row, int column) {
    const CellRange range = table.getDataLinkRange(row, column);
    if (range.isGiven() && range.top == row && range.left == column) {
      found.push_back({table.getDataLink(row, column), range});
    }
  });
  return found;
}

void refillLinkedRanges(OdDbTable& table, const std::function<void(const LinkedRange&)>& refill) {
  std::vector<LinkedRange> ranges = collectTableDataLinkRanges(table);
  for (size_t i = ranges.size(); i-- > 0;) {
    const int rows = table.numRows(), columns = table.numColumns();
    refill(ranges[i]);
    if (table.numRows() == rows && table.numColumns() == columns) continue;
    ranges = collectTableDataLinkRanges(table);  // the order is unchanged
    i = std::min(i, ranges.size());
  }
}

OdDbObjectIdArray collectTablesUsingDataLink(OdDbObjectId link) {
  OdDbObjectIdArray tables;
  if (!link || !link.database()) return tables;
  for (OdDbObjectId id : objectsOfClass(*link.database(), OdDbTable::desc())) {
    const auto table = open<OdDbTable>(id);
    for (const LinkedRange& linked : collectTableDataLinkRanges(*table)) {
      if (linked.link != link) continue;
      tables.push_back(id);
      break;
    }
  }
  return tables;
}

bool isDataLinkInUse(OdDbObjectId link) { return !collectTablesUsingDataLink(link).isEmpty(); }

bool isCellRangeValid(const OdDbTable& table, const CellRange& range) {
  return range.isGiven() && range.bottom < table.numRows() && range.right < table.numColumns();
}

CellRange expandRangeToMergedCells(const OdDbTable& table, CellRange range) {
  if (range.top < 0 || range.left < 0) return range;
  range.bottom = std::min(range.bottom, table.numRows() - 1);
  range.right = std::min(range.right, table.numColumns() - 1);
  for (CellRange before; before != range;) {
    before = range;
    forEachCell(before, [&](int row, int column) {
      const CellRange merged = table.mergedRange(row, column);
      range = {std::min(range.top, merged.top), std::min(range.left, merged.left),
               std::max(range.bottom, merged.bottom), std::max(range.right, merged.right)};
    });
  }
  return range;
}

void unlockAndUnmergeCellRange(OdDbTable& table, const CellRange& range) {
  if (!isCellRangeValid(table, range)) return;
  forEachCell(range, [&](int row, int column) {
    const int state = table.cellState(row, column);
    if (state & OdDbTable::kContentLocked) table.setCellState(row, column, state & ~OdDbTable::kContentLocked);
    if (table.isMerged(row, column)) table.unmergeCells(row, column);
  });
}

void lockCellRange(OdDbTable& table, const CellRange& range) {
  forEachCell(range, [&](int row, int column) {
    table.setCellState(row, column, table.cellState(row, column) | OdDbTable::kContentLocked);
  });
}

CellRange makeRoomForLinkedRange(OdDbTable& table, const CellRange& old, int rows, int columns) {
  const CellRange wanted = sized(old, rows, columns);
  unlockAndUnmergeCellRange(table, old);
  // Content in the first row is pushed right, other content down.
  for (int column = old.right + 1; column <= std::min(wanted.right, table.numColumns() - 1); ++column) {
    if (isFree(table, wanted.top, column)) continue;
    table.insertColumns(column, wanted.right - column + 1, column - 1);
    break;
  }
  if (const int missing = wanted.right + 1 - table.numColumns(); missing > 0) {
    table.insertColumns(table.numColumns(), missing, table.numColumns() - 1);
  }
  for (int row = wanted.top + 1; row <= std::min(wanted.bottom, table.numRows() - 1); ++row) {
    const int from = row <= old.bottom ? old.right + 1 : wanted.left;
    if (from > wanted.right || isFree(table, {row, from, row, wanted.right})) continue;
    table.insertRows(row, wanted.bottom - row + 1, row - 1);
    break;
  }
  if (const int missing = wanted.bottom + 1 - table.numRows(); missing > 0) {
    table.insertRows(table.numRows(), missing, table.numRows() - 1);
  }
  unlockAndUnmergeCellRange(table, wanted);
  return wanted;
}

// Extends the range by adjacent columns that the user has filled, such as remarks.
static CellRange withCellsBeside(const OdDbTable& table, const CellRange& list) {
  const auto isFilled = [&](int column) {
    if (column < 0 || column >= table.numColumns()) return false;
    bool hasContent = false, isFixed = false;
    forEachCell({list.top, column, list.bottom, column}, [&](int row, int) {
      hasContent |= !table.isEmpty(row, column);
      isFixed |= table.isLinked(row, column) || table.isMerged(row, column);
    });
    return hasContent && !isFixed;
  };
  CellRange whole = list;
  while (isFilled(whole.left - 1)) --whole.left;
  while (isFilled(whole.right + 1)) ++whole.right;
  return whole;
}

// Moves the user's cells beside an updated list along with their rows. Those whose row has disappeared are put below
// the list.
static void moveCellsBeside(OdDbTable& table, const CellRange& list, const CellRange& whole, int rows,
                            const std::vector<int>& former) {
  const int count = list.bottom - list.top + 1;
  std::vector<int> places(size_t(count), -1);  // by old row
  for (size_t i = 0; i < former.size(); ++i)
    if (former[i] >= 0) places[size_t(former[i])] = int(i);
  int end = rows, lost = 0;
  const auto isBeside = [&](int column) { return !list.has(list.top, column); };
  // A formula is useless without its row, so it isn't kept.
  const auto isFormula = [](const TableContent& content) { return content.field.code.starts_with(L"%<\\AcExpr"); };
  for (int row = 0; row < count; ++row) {
    bool isFilled = false;
    for (int column = whole.left; column <= whole.right; ++column)
      isFilled |= isBeside(column) && !table.isEmpty(list.top + row, column) &&
                  !std::ranges::all_of(table.contents(list.top + row, column), isFormula);
    if (places[size_t(row)] >= 0 || !isFilled) continue;
    places[size_t(row)] = end++;
    ++lost;
  }
  const int present = std::max(count, rows);
  if (end > present) table.insertRows(list.top + present, end - present, list.top + present - 1);
  table.moveInAllFormulas([&](int& top, int& left, int& bottom, int&, bool isRange) {
    const int place = !isRange && whole.has(top, left) ? places[size_t(top - list.top)] : -1;
    if (place >= 0) top = bottom = list.top + place;
    return true;
  });
  for (int column = whole.left; column <= whole.right; ++column) {
    if (!isBeside(column)) continue;
    std::vector<std::pair<std::vector<TableContent>, CellFormat>> cells;
    for (int row = list.top; row <= list.bottom; ++row) {
      cells.emplace_back(table.contents(row, column), table.ownFormat(row, column));
      table.setContents(row, column, {});
    }
    for (size_t row = 0; row < cells.size(); ++row) {
      if (places[row] < 0) continue;
      table.setOwnFormat(list.top + places[row], column, cells[row].second);
      table.setContents(list.top + places[row], column, cells[row].first);
    }
  }
  if (lost && table.objectId())
    kvutPrintf(Text{0, L"\nRows that are no longer in the list: %d. The cells beside them are now below it."}, lost);
}

CellRange resizeLinkedRange(OdDbTable& table, const CellRange& old, int rows, int columns,
                            const std::vector<int>& former) {
  const CellRange filled = sized(old, rows, columns);
  const CellRange whole = former.empty() ? old : withCellsBeside(table, old);
  CellRange wanted = filled;
  const OdDbObjectId link = table.getDataLink(old.top, old.left);
  if (wanted.bottom > old.bottom) {
    int row = old.bottom + 1;
    const int right = std::min(std::max(old.right, wanted.right), table.numColumns() - 1);
    // Content beside the list but below its end stays below it.
    const auto isFreeRow = [&](int row) {
      for (int column = 0; column < table.numColumns(); ++column)
        if (!isFree(table, row, column) && (!table.isLinked(row, column) || (column >= old.left && column <= right)))
          return false;
      return true;
    };
    while (row <= wanted.bottom && row < table.numRows() && isFreeRow(row)) ++row;
    if (row <= wanted.bottom) table.insertRows(row, wanted.bottom - row + 1, row - 1);
  }
  if (wanted.right > old.right) {
    int column = old.right + 1;
    const int bottom = std::max(old.bottom, wanted.bottom);
    while (column <= wanted.right && column < table.numColumns() && isFree(table, {old.top, column, bottom, column})) {
      ++column;
    }
    if (column <= wanted.right) table.insertColumns(column, wanted.right - column + 1, column - 1);
  }
  // Formulas that refer to a column down to the end of the list are adjusted to its new end. If the list is empty, they
  // refer to an empty row.
  const auto isToEnd = [&](int top, int left, int bottom, int right, bool isRange) {
    return isRange && bottom == old.bottom && right <= whole.right && (top < bottom || left == right);
  };
  table.moveInAllFormulas([&](int& top, int& left, int& bottom, int& right, bool isRange) {
    if (whole.has(top, left) && isToEnd(top, left, bottom, right, isRange))
      wanted.bottom = std::max(wanted.bottom, top);
    return true;
  });
  table.moveInAllFormulas([&](int& top, int& left, int& bottom, int& right, bool isRange) {
    if (whole.has(top, left) && isToEnd(top, left, bottom, right, isRange)) bottom = wanted.bottom;
    return true;
  });
  if (!former.empty()) moveCellsBeside(table, old, whole, rows, former);
  unlockAndUnmergeCellRange(table, expandRangeToMergedCells(table, old));
  unlockAndUnmergeCellRange(table, expandRangeToMergedCells(table, wanted));
  if (table.isLinked(old.top, old.left)) table.removeDataLink(old.top, old.left);
  forEachCell(old, [&](int row, int column) {
    if (!filled.has(row, column)) clear(table, row, column);
  });
  for (int column = old.right; column > wanted.right; --column) {
    if (!isFree(table, {0, column, table.numRows() - 1, column})) break;
    table.deleteColumns(column, 1);
  }
  for (int row = old.bottom; row > wanted.bottom; --row) {
    if (!isFree(table, {row, 0, row, table.numColumns() - 1})) break;
    table.deleteRows(row, 1);
  }
  if (link) table.setDataLink(wanted, link);
  return wanted;
}

void refreshTablesFromExtractionTable(OdDbObjectId link, const OdDbTable& fresh, bool withTitle) {
  const int rows = fresh.numRows() - 1, columns = fresh.numColumns();
  if (rows < 1) return;
  for (OdDbObjectId id : collectTablesUsingDataLink(link)) {
    auto table = open<OdDbTable>(id, OdDb::kForWrite);
    if (!table) continue;
    refillLinkedRanges(*table, [&](const LinkedRange& linked) {
      if (linked.link != link) return;
      const RowFormats formats(*table, linked.range);
      const auto contents = [&](int row, int column) { return fresh.contents(row + 1, column); };
      const std::vector<int> former =
          formats.formerRows(rows, columns, [&](int row, int column) { return plainText(contents(row, column)); });
      const CellRange range = resizeLinkedRange(*table, linked.range, rows, columns, former);
      formats.restore(*table, range, former);
      forEachCell(sized(range, rows, columns), [&](int row, int column) {
        table->setContents(row, column, contents(row - range.top, column - range.left));
        const CellFormat own = table->ownFormat(row, column);
        if (own.own & CellFormat::kFormat) table->setDataFormat(row, column, own.dataType, own.unitType, own.format);
      });
      lockCellRange(*table, range);
      if (withTitle && range.top == 1) table->setContents(0, range.left, fresh.contents(0, 0));
    });
  }
}
