#include "datalink/linked_ranges.h"

#include <cwctype>
#include <map>
#include <set>

#include "core/short_list.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/objects_of_class.h"
#include "editor/document.h"
#include "editor/output.h"
#include "tables/cell_text.h"
#include "tables/data_link.h"

namespace {

template <class F>
void forEachCell(const CellRange& range, F&& take) {
  for (int row = range.top; row <= range.bottom; ++row) {
    for (int column = range.left; column <= range.right; ++column) take(row, column);
  }
}

// Nothing stands there that a user would miss.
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

// With the symbols in it, which have no text.
OdString whatShows(const std::vector<TableContent>& contents) {
  OdString all = exactText(contents);
  const auto add = [&](const OdString& text) { all += (all.empty() ? L"" : L" ") + text; };
  for (const TableContent& one : contents) {
    if (const auto block = open<OdDbBlockTableRecord>(one.block)) add(block->getName());
    for (const auto& [definition, value] : one.attributes) add(value);
  }
  return all;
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

bool isOneNumber(const OdString& text) {
  if (AmountText amount; parseQuantityText(text, amount)) return true;
  return text.find_first_of(L"0123456789") != text.npos &&
         std::ranges::none_of(text, [](wchar_t c) { return std::iswalpha(wint_t(c)) || std::iswspace(wint_t(c)); });
}

// A formula that follows the list.
static bool namesCells(const TableContent& content) {
  bool namesAny = false;
  FieldText field = content.field;
  field.moveCells({}, [&](int&, int&, int&, int&, bool) { return namesAny = true; });
  return namesAny;
}

void refillLinkedRanges(OdDbTable& table, const std::function<void(const LinkedRange&)>& refill) {
  std::vector<LinkedRange> ranges = collectTableDataLinkRanges(table);
  for (size_t i = ranges.size(); i-- > 0;) {
    const int rows = table.numRows(), columns = table.numColumns();
    const CellRange& before = ranges[i].range;
    const auto shownAt = [&](int row, int column) { return whatShows(table.contents(row, column)); };
    const auto rowOfList = [&](int row) {
      OdString all;
      for (int column = before.left; column <= std::min(before.right, table.numColumns() - 1); ++column)
        all += shownAt(row, column) + L"\t";
      return all;
    };
    // Perhaps by a colleague, or in another program: tables of such programs say of no cell what the list said.
    struct Typed {
      int row, column;
      OdString text, first;  // of its row
      OdString held;         // by the list where that says the same
    };
    std::vector<Typed> typed;
    bool isOurs = false;
    forEachCell(before, [&](int row, int column) { isOurs |= table.linkedText(row, column) != nullptr; });
    forEachCell(before, [&](int row, int column) {
      const LinkedText* const linked = table.linkedText(row, column);
      const OdString text = shownAt(row, column);
      if (!text.empty() && !(linked && linked->isOfCell(text)))
        typed.push_back({row, column, text, shownAt(row, before.left), isOurs ? rowOfList(row) : text});
    });
    std::map<int, OdString> besideOthers;  // rows of the list that have something of their own beside them
    for (int row = before.top; row <= before.bottom; ++row) {
      for (int column = 0; column < table.numColumns(); ++column) {
        const bool isOther = !table.isLinked(row, column) && !table.isEmpty(row, column);
        if (isOther && std::ranges::none_of(table.contents(row, column), namesCells))
          besideOthers.try_emplace(row, OdString());
      }
    }
    for (auto& [row, text] : besideOthers) text = rowOfList(row);
    std::map<int, OdString> named;  // rows of which formulas take a single cell
    table.moveInAllFormulas([&](int& top, int& left, int&, int&, bool isRange) {
      if (!isRange && before.has(top, left)) named.try_emplace(top, rowOfList(top));
      return true;
    });
    const auto inRow = [&](int row, int column) { return shownAt(row, before.left) + L"\t" + shownAt(row, column); };
    std::vector<CellFormat> known;
    using Looks = std::map<OdString, std::set<size_t>>;
    const auto looksIn = [&](const CellRange& range) {
      Looks looks;
      forEachCell(range, [&](int row, int column) {
        CellFormat own;
        own.take(table.ownFormat(row, column));  // what it says, not what it has said before
        const size_t look = size_t(std::ranges::find(known, own) - known.begin());
        if (look == known.size()) known.push_back(own);
        looks[shownAt(row, column)].insert(look);  // other columns may come first by now
        looks[inRow(row, column)].insert(look);
      });
      return looks;
    };
    const Looks looks = looksIn(before);
    refill(ranges[i]);
    std::set<OdString> now;  // rows may have moved
    const CellRange after = table.getDataLinkRange(before.top, before.left);
    forEachCell(after, [&](int row, int column) {
      now.insert(shownAt(row, column));
      if (column == after.left) now.insert(rowOfList(row));
    });
    std::vector<OdString> replaced;
    for (const auto& [row, column, text, first, held] : typed) {
      const bool isInPlace =
          after.has(row, column) && shownAt(row, column) == text && shownAt(row, after.left) == first;
      if (!isInPlace && !now.contains(held)) replaced.push_back(text);
    }
    tellNames(Text{0, L"\nTexts in linked cells that the linked data have replaced: %s"}, replaced);
    const auto changed =
        std::ranges::count_if(besideOthers, [&](const auto& one) { return rowOfList(one.first) != one.second; });
    if (changed)
      kvutPrintf(Text{0, L"\nRows of the list that have changed beside other cells: %d. Check these."}, changed);
    // Numbers alone say nothing of what they belong to, but have to do where columns have moved.
    const auto isTold = [&](const OdString& text) {
      return after.right != before.right || text.find(L'\t') != text.npos || !isOneNumber(text);
    };
    const bool looksOtherwise = std::ranges::any_of(looksIn(after), [&](const auto& one) {
      const auto old = looks.find(one.first);
      return old != looks.end() && isTold(one.first) &&
             std::ranges::none_of(one.second, [&](size_t look) { return old->second.contains(look); });
    });
    if (looksOtherwise) kvutPrintf(Text{0, L"\nTexts of the list look otherwise than before. Check these."});
    const auto moved = std::ranges::count_if(
        named, [&](const auto& one) { return rowOfList(one.first) != one.second && now.contains(one.second); });
    if (moved)
      kvutPrintf(Text{0, L"\nRows of the list that formulas name are elsewhere now: %d. Check the formulas."}, moved);
    if (table.numRows() == rows && table.numColumns() == columns) continue;
    ranges = collectTableDataLinkRanges(table);  // in the same order still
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
  // Beside the first row things move to the right, below it down.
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

CellRange resizeLinkedRange(OdDbTable& table, const CellRange& old, int rows, int columns) {
  const CellRange filled = sized(old, rows, columns);
  CellRange wanted = filled;
  const OdDbObjectId link = table.getDataLink(old.top, old.left);
  if (wanted.bottom > old.bottom) {
    int row = old.bottom + 1;
    const int right = std::min(std::max(old.right, wanted.right), table.numColumns() - 1);
    // What somebody has typed beside the list, below its end, stays below it.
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
  // Sums down to the end of the list go on doing so, over an empty row when nothing is left for them. Who can tell what
  // others mean now?
  const auto isToEnd = [&](int top, int left, int bottom, int right, bool isRange) {
    return isRange && bottom == old.bottom && right <= old.right && (top < bottom || left == right);
  };
  int others = 0;
  table.moveInAllFormulas([&](int& top, int& left, int& bottom, int& right, bool isRange) {
    if (!old.has(top, left)) return true;
    const bool goesOn = isToEnd(top, left, bottom, right, isRange);
    if (goesOn) wanted.bottom = std::max(wanted.bottom, top);
    others += !goesOn || wanted.right != old.right;
    return true;
  });
  table.moveInAllFormulas([&](int& top, int& left, int& bottom, int& right, bool isRange) {
    if (old.has(top, left) && isToEnd(top, left, bottom, right, isRange)) bottom = wanted.bottom;
    return true;
  });
  if (others && filled != old)
    kvutPrintf(Text{0, L"\nReferences to parts of a linked list that has another size now: %d. Check the formulas."},
               others);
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
      const CellRange range = resizeLinkedRange(*table, linked.range, rows, columns);
      forEachCell(sized(range, rows, columns), [&](int row, int column) {
        const int fromRow = row - range.top + 1, fromColumn = column - range.left;
        table->setContents(row, column, fresh.contents(fromRow, fromColumn));
        table->setLinkedText(row, column, exactText(fresh.contents(fromRow, fromColumn)));
      });
      lockCellRange(*table, range);
      if (withTitle && range.top == 1) table->setContents(0, range.left, fresh.contents(0, 0));
    });
  }
}
