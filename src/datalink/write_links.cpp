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
    L"\n\"%s\" has other rows or columns in the workbook than in the table. Updating takes those of "
    L"the workbook."};
constexpr Text neverRead{0,
                         L"\nCells of \"%s\" that aren't written, since nobody knows whether they or the workbook have "
                         L"changed: %d. Update the table first, then change it."};
constexpr Text newThere{0, L"\nNew in %s: %s"}, emptied{0, L"nothing in place of %s"};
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
  bool hasNew = false;         // rows or columns that were added in the table and push others on
  bool fits = true;
};

// A cell has changed when it says something else than when the table and the workbook last agreed. The workbook takes
// that where it still says the same in all of the row: otherwise another row may have come there. Before rows are
// pushed on, all of it has to be as it was, and free to move. False: Esc ended it.
bool compare(const OdDbTable& table, const CellRange& range, const Sheet& sheet, const CellArea& area,
             Differences& found) {
  std::set<int> rows, columns;  // those that came from the workbook
  for (int row = range.top; row <= range.bottom; ++row) {
    for (int column = range.left; column <= range.right; ++column) {
      const LinkedText* const linked = table.linkedText(row, column);
      if (!linked || !linked->isAdded()) rows.insert(row), columns.insert(column);
    }
  }
  const int height = range.bottom - range.top + 1, width = range.right - range.left + 1;
  found.hasNew = int(rows.size()) < height || int(columns.size()) < width;
  found.fits = found.hasNew || (height == area.rows() && width == area.columns());
  auto readRow = rows.begin();
  for (int row = range.top, toRow = area.top; row <= range.bottom; ++row, ++toRow) {
    const int from = readRow == rows.end() ? -1 : *readRow++;
    bool isAsRead = true;
    auto readColumn = columns.begin();
    for (int toColumn = area.left; toColumn < area.left + width; ++toColumn) {
      const LinkedText* const read = readColumn == columns.end() ? nullptr : table.linkedText(from, *readColumn++);
      const OdString there = takenText(sheet, toRow, toColumn);
      isAsRead &= sheet.hasFormula(toRow, toColumn) || (read ? read->isOfSource(there) : there.empty());
    }
    if (found.hasNew) found.fits &= isAsRead;
    for (int column = range.left, toColumn = area.left; column <= range.right; ++column, ++toColumn) {
      if (isEscTyped()) return false;
      const bool isFree = canTakeText(sheet, toRow, toColumn);
      const bool isText = !table.isCovered(row, column) && !table.isBlockCell(row, column);
      if (found.hasNew) found.fits &= isFree && isText && !table.isMerged(row, column);
      const CellSays says = said(table.contents(row, column));
      const OdString there = takenText(sheet, toRow, toColumn);
      const LinkedText* const linked = table.linkedText(row, column);
      if (!isText || says.isSame(there)) continue;
      if (!found.hasNew && linked && !linked->isSealed && says.isSame(linked->cell)) continue;
      const OdString news = says.text.empty() ? formatText(emptied, inOneLine(there)) : inOneLine(says.text);
      if (!linked)
        ++found.unknown;
      else if (found.hasNew || (isAsRead && isFree))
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
  const CellArea area = linkedArea(record, *sheet);
  Differences found;
  if (!compare(table, range, *sheet, area, found)) return false;
  const auto& [changes, left, unknown, hasNew, fits] = found;
  const bool hasOtherSize = !fits && !(hasNew && changes.empty());
  if (hasOtherSize) kvedRefuse(otherSize, record.name);
  if (unknown) kvutPrintf(neverRead, record.name, unknown);
  if (!left.empty()) writing.left[file].insert(writing.left[file].end(), left.begin(), left.end());
  if (changes.empty()) return !hasOtherSize && !unknown && left.empty();
  if (hasNew && (!fits || unknown)) return false;

  const OdString work = workWriting(*open<OdDbDataLink>(record.objectId));
  const auto [asked, isNew] = writing.mayWrite.try_emplace({work, file}, false);
  if (isNew) asked->second = askToWrite({.work = work, .file = file, .isText = true});
  if (!asked->second) return false;
  for (const auto& one : changes)
    sheet->setText(one.toRow, one.toColumn, textFor(*sheet, one.toRow, one.toColumn, one.says));
  if (!book.save(file)) return false;
  const auto agree = [&](int row, int column) {
    table.setLinkedText(row, column, takenText(*sheet, area.top + row - range.top, area.left + column - range.left));
  };
  for (const auto& one : changes) agree(one.row, one.column), writing.news[file].push_back(one.news);
  for (int row = range.top; row <= range.bottom && hasNew; ++row)
    for (int column = range.left; column <= range.right; ++column) agree(row, column);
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
