#include <map>
#include <set>

#include "core/path.h"
#include "core/real_path.h"
#include "core/translation.h"
#include "core/user_break.h"
#include "database/followed_files.h"
#include "datalink/linked_table.h"
#include "datalink/update_links.h"
#include "editor/current_space.h"
#include "editor/output.h"
#include "editor/refusal.h"
#include "prompts/name_lists.h"
#include "tables/cell_text.h"
#include "tables/data_link.h"

namespace {

constexpr Text found{56907, L"\nObjects found: %d."}, written{56911, L"\nData links written: %d."};
constexpr Text notWritable{56916, L"\nData links that do not allow writing: %d."};
constexpr Text notWritten{56910, L"\nData links that could not be written: %d."};
constexpr Text otherSize{
    0,
    L"\n\"%s\" has other rows or columns in the workbook than in the table. Add or delete them there "
    L"as well: updating takes those of the workbook."};
constexpr Text neverRead{0,
                         L"\nCells of \"%s\" that aren't written, since nobody knows whether they or the workbook have "
                         L"changed: %d. Update the table first, then change it."};
constexpr Text newThere{0, L"\nNew in %s: %s"}, emptied{0, L"nothing in place of %s"}, newCells{0, L"empty cells: %d"};
constexpr Text newerThere{0, L"\nCells of \"%s\" that are newer in the workbook: %d. Updating takes them."};
constexpr Text leftThere{
    0,
    L"\nNot written into %s, where the row has changed meanwhile, or the cell is a formula, hidden "
    L"or merged: %s"};

// Lines break where the cells of the table end, too.
OdString inOneLine(OdString text) {
  std::erase_if(text, [](wchar_t letter) { return letter == L'\r' || letter == L'\n'; });
  return text;
}

// What a cell of the table says: a number, however many digits show, or a text.
struct CellSays {
  OdValue number;
  OdString text;
  bool isSame(const OdString& other) const {
    if (number.isValid() && other == number.editText()) return true;  // some lose digits on the way back
    OdValue value(other);
    if (number.isValid() && value.convertTo(number.dataType(), number.unitType()))
      return value.editText() == number.editText();
    return inOneLine(other) == inOneLine(text);
  }
};

CellSays said(const std::vector<TableContent>& contents) {
  const bool isNumber =
      contents.size() == 1 && contents[0].type == TableContent::kValue && contents[0].value.isNumber();
  return {isNumber ? contents[0].value : OdValue(), plainText(contents)};
}

// A cell that shows the unit itself takes the number: there "4.25 m2" is one, however many decimals show.
OdString textFor(Sheet& sheet, int row, int column, const CellSays& says) {
  const auto& [number, text] = says;
  AmountText typed, one;
  if (number.isValid() && (isDecimalText(text) || isDecimalText(sheet.text(row, column)))) return number.editText();
  if (!parseQuantityText(text, typed) || typed.symbol.empty()) return text;
  sheet.setText(row, column, L"1");
  const bool showsUnit =
      parseQuantityText(sheet.text(row, column), one) && one.value == 1 && one.symbol == typed.symbol;
  return showsUnit ? OdString(formatText(L"%.15g", typed.value)) : text;
}

// Hidden cells, results and what merged cells cover stay as they are.
bool canTakeText(const Sheet& sheet, int row, int column) {
  const CellArea merged = sheet.mergedArea(row, column);
  return merged.top == row && merged.left == column && !sheet.hasFormula(row, column) &&
         !isHiddenCell(sheet, row, column);
}

// Of all tables that are written at once: the texts by their workbook.
struct Writing {
  std::map<std::pair<OdString, OdString>, bool> mayWrite;  // by who names the workbook
  std::map<OdString, std::vector<OdString>> news, left;
};

void tell(const Text& what, const std::map<OdString, std::vector<OdString>>& textsOfFiles) {
  for (const auto& [file, texts] : textsOfFiles) kvutPrintf(what, fileName(file), shortList(texts));
}

struct Differences {
  struct Change {
    int row, column, toRow, toColumn;
    CellSays says;
    OdString news;
  };
  std::vector<Change> changes;
  std::vector<OdString> left;  // where the workbook has changed as well, or can't take them
  int unknown = 0;             // cells of which nobody knows what was read
  int newer = 0;               // in the workbook alone
  bool isAsRead = true;        // all of the workbook's cells say what they said, and can move
};

bool takesIn(const DataLinkRecord& record, const CellArea& area) {
  CellArea given;
  return record.linkType == DataLinkRecord::kEntireSheet ||
         (parseCellRangeText(record.rangeText, given) && (given.bottom < 0 || given.bottom >= area.bottom) &&
          (given.right < 0 || given.right >= area.right));
}

// Rows and columns that were added in the table push the workbook's own cells on, as they did those of the table, and
// the area grows with them. False: others would have to follow, cells beside or below them, formulas, or the link.
bool makeRoom(const OdDbTable& table, const CellRange& range, const DataLinkRecord& record, const Workbook& book,
              Sheet& sheet, CellArea& area) {
  std::set<int> rows, columns;  // those that came from the workbook
  for (int row = range.top; row <= range.bottom; ++row) {
    for (int column = range.left; column <= range.right; ++column) {
      const LinkedText* const linked = table.linkedText(row, column);
      if (!linked || !linked->isAdded()) rows.insert(row), columns.insert(column);
    }
  }
  const CellArea used = sheet.usedArea();
  const CellArea grown{area.top, area.left, area.top + range.bottom - range.top, area.left + range.right - range.left};
  if (int(rows.size()) == grown.rows() && int(columns.size()) == grown.columns()) return true;
  if (int(rows.size()) != area.rows() || int(columns.size()) != area.columns() || book.hasFormulas() ||
      !area.holds(used.bottom, used.left) || !area.holds(used.bottom, used.right) || !takesIn(record, grown))
    return false;
  int fromRow = area.bottom;
  for (auto row = rows.rbegin(); row != rows.rend(); ++row, --fromRow) {
    int fromColumn = area.right;
    for (auto column = columns.rbegin(); column != columns.rend(); ++column, --fromColumn)
      sheet.moveCell(fromRow, fromColumn, area.top + *row - range.top, area.left + *column - range.left);
  }
  return area = grown, true;
}

// A cell has changed when it says something else than when the table and the workbook last agreed. The workbook takes
// that where it still says the same in all of the row: otherwise another row may have come there. False: Esc ended it.
bool compare(OdDbTable& table, const CellRange& range, const Sheet& sheet, const CellArea& area, Differences& found) {
  for (int row = range.top, toRow = area.top; row <= range.bottom; ++row, ++toRow) {
    bool isAsRead = true;
    for (int column = range.left, toColumn = area.left; column <= range.right; ++column, ++toColumn) {
      const LinkedText* const linked = table.linkedText(row, column);
      const OdString there = takenText(sheet, toRow, toColumn);
      isAsRead &= sheet.hasFormula(toRow, toColumn) || (linked ? linked->isOfSource(there) : there.empty());
      found.isAsRead &= isAsRead && canTakeText(sheet, toRow, toColumn);
    }
    for (int column = range.left, toColumn = area.left; column <= range.right; ++column, ++toColumn) {
      if (isEscTyped()) return false;
      const CellSays says = said(table.contents(row, column));
      const OdString there = takenText(sheet, toRow, toColumn);
      const LinkedText* const linked = table.linkedText(row, column);
      const bool isNew = linked && linked->isAdded();
      if (!isNew) {
        if (table.isCovered(row, column) || table.isBlockCell(row, column)) continue;
        if (linked && !linked->isSealed && says.isSame(linked->cell)) {
          found.newer += !linked->isOfSource(there);
          continue;
        }
        if (says.isSame(there)) {
          table.setLinkedText(row, column, there);
          continue;
        }
      }
      OdString news = inOneLine(says.text);
      if (news.empty() && !isNew) news = formatText(emptied, inOneLine(there));
      if (!linked)
        ++found.unknown;
      else if (isAsRead && canTakeText(sheet, toRow, toColumn))
        found.changes.push_back({row, column, toRow, toColumn, says, news});
      else
        found.left.push_back(news);
    }
  }
  return true;
}

bool writeRange(const DataLinkRecord& record, OdDbTable& table, const CellRange& range, Writing& writing) {
  const OdString file = realPath(resolveDataLinkFilePath(record));
  Workbook book;
  Sheet* const sheet =
      record.isValid() && fileExists(file) && book.open(file) ? book.findSheet(record.sheetName) : nullptr;
  if (!sheet || sheet->isProtected()) return false;
  const CellArea before = linkedArea(record, *sheet);
  CellArea area = before;
  Differences found;
  const bool hasRoom = makeRoom(table, range, record, book, *sheet, area);
  if (hasRoom && !compare(table, range, *sheet, area, found)) return false;
  const auto& [changes, left, unknown, newer, isAsRead] = found;
  const bool hasGrown = area.rows() != before.rows() || area.columns() != before.columns();
  if (!hasRoom || (hasGrown && !isAsRead)) return kvedRefuse(otherSize, record.name), false;
  const bool hasSameSize =
      area.rows() == range.bottom - range.top + 1 && area.columns() == range.right - range.left + 1;
  if (!hasSameSize) kvedRefuse(otherSize, record.name);
  if (unknown) kvutPrintf(neverRead, record.name, unknown);
  if (newer && hasSameSize) kvutPrintf(newerThere, record.name, newer);
  if (!left.empty()) writing.left[file].insert(writing.left[file].end(), left.begin(), left.end());
  if (changes.empty()) return hasSameSize && !unknown && left.empty();

  const OdString work = workWriting(*open<OdDbDataLink>(record.objectId));
  const auto [asked, isNew] = writing.mayWrite.try_emplace({work, file}, false);
  if (isNew) asked->second = askToWrite({.work = work, .file = file, .isText = true});
  if (!asked->second) return false;
  for (const auto& one : changes)
    sheet->setText(one.toRow, one.toColumn, textFor(*sheet, one.toRow, one.toColumn, one.says));
  if (!book.save(file)) return false;
  int emptyCells = 0;
  for (const auto& one : changes) {
    table.setWrittenText(one.row, one.column, takenText(*sheet, one.toRow, one.toColumn));
    one.news.empty() ? void(++emptyCells) : writing.news[file].push_back(one.news);
  }
  if (emptyCells) writing.news[file].push_back(formatText(newCells, emptyCells));
  return true;
}

}  // namespace

void writeTableDataLinks(const OdDbObjectIdArray& tables) {
  std::vector<DataLinkRecord> records = loadDataLinkRecords(true);
  int all = 0, extracted = 0, done = 0;
  Writing writing;
  for (OdDbObjectId id : tables) {
    if (lmutads::isObjLocked(id)) continue;
    const auto table = open<OdDbTable>(id, OdDb::kForWrite);
    if (!table) continue;
    for (const LinkedRange& linked : collectTableDataLinkRanges(*table)) {
      DataLinkRecord* const record = findDataLinkRecordById(records, linked.link);
      if (!record) continue;
      ++all;
      if (record->isOfExtraction()) {
        ++extracted;
      } else {
        refreshDataLinkRecord(*record);
        done += writeRange(*record, *table, linked.range, writing);
      }
    }
  }
  tell(leftThere, writing.left);
  tell(newThere, writing.news);
  kvutPrintf(found, all);
  if (extracted) kvutPrintf(notWritable, extracted);
  if (!all) return;
  if (all > extracted + done) kvedRefuse(notWritten, all - extracted - done);
  kvutPrintf(written, done);
}
