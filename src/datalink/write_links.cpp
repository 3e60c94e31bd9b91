#include <map>
#include <set>

#include "core/path.h"
#include "core/real_path.h"
#include "core/short_list.h"
#include "core/shown_path.h"
#include "core/translation.h"
#include "core/user_break.h"
#include "core/writing_failed.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/followed_files.h"
#include "datalink/linked_table.h"
#include "datalink/update_links.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/output.h"
#include "editor/refusal.h"
#include "packages/number_format.h"
#include "services/open_file.h"
#include "tables/cell_text.h"
#include "tables/data_link.h"
#include "windows/ask_for_files.h"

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
constexpr Text newThere{0, L"\nNew in %s: %s"}, emptied{0, L"nothing in place of %s"};
constexpr Text nowTexts{0, L"\nTexts now where %s had numbers, so that its sums leave them out: %s"};
constexpr Text newerThere{0, L"\nCells of \"%s\" that are newer in the workbook: %d. Updating takes them."};
constexpr Text leftThere{
    0,
    L"\nNot written into %s, where the row or column has changed meanwhile, or the cell is a formula, the name "
    L"of a table's column, hidden or merged, or would show another number: %s"};

constexpr Text standIn{0,
                       L"\nNot written into %s: that isn't the workbook that \"%s\" names, which is missing. Choose "
                       L"one in DATALINK."};

constexpr Text staysAsItIs{0,
                           L"\n%s stays as it is, and the next update takes back what was typed in its table. DATALINK "
                           L"can lead that to a copy."};

constexpr Text openThere{
    0,
    L"\nNot written into %s: it is open in another program, as %s says. Close it there first, or delete that file if "
    L"it was left behind."};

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
OdString textFor(const Sheet& sheet, int row, int column, const CellSays& says) {
  const auto& [number, text] = says;
  AmountText typed, one;
  if (number.isValid() && (isDecimalText(text) || isDecimalText(sheet.text(row, column)))) return number.editText();
  if (!parseQuantityText(text, typed) || typed.symbol.empty()) return text;
  const bool showsUnit =
      parseQuantityText(sheet.textShownFor(row, column, L"1"), one) && one.value == 1 && one.symbol == typed.symbol;
  return showsUnit ? OdString(formatText(L"%.15g", typed.value)) : text;
}

// Hidden cells, results, the names of columns and what merged cells cover stay as they are.
bool canTakeText(const Sheet& sheet, int row, int column) {
  const CellArea merged = sheet.mergedArea(row, column);
  return merged.top == row && merged.left == column && !sheet.hasFormula(row, column) &&
         !sheet.namesColumn(row, column) && !isHiddenCell(sheet, row, column);
}

// Positions and article numbers are texts there: 3.1 is another one than 3.10.
bool staysText(const Sheet& sheet, int row, int column) {
  NumberKind kind;
  return !sheet.isNumber(row, column) && isRealNumberText(sheet.text(row, column), kind);
}

// 12.5 as 13, 7 as 700% or as a day in 1900. Where the last digit makes no difference, the cell doesn't show it.
bool showsOther(const Sheet& sheet, int row, int column, const CellSays& says) {
  AmountText typed;
  if (staysText(sheet, row, column) || !parseQuantityText(OdString(says.text).trimRight(L" %"), typed)) return false;
  const auto shown = [&](const OdString& text) { return sheet.textShownFor(row, column, text); };
  const std::optional<double> number = sheet.numberFor(row, column, textFor(sheet, row, column, says));
  if (!number) return false;
  if (shown(L"9999999").starts_with(L"####")) return true;  // dates end before that
  if (!says.text.ends_with(L"%") && shown(L"7").find(L"700") != OdString::npos) return true;
  const OdString digits = shownNumber(*number, L"General");
  const size_t last = digits.substr(0, digits.find(L'E')).find_last_of(L"123456789");
  return last != digits.npos && std::ranges::any_of(std::wstring_view(L"0123456789"), [&](wchar_t digit) {
           OdString other = digits;
           other[last] = digit;
           return other != digits && shown(other) == shown(digits);
         });
}

// Of all tables that are written at once: the texts by their workbook.
struct Writing {
  std::map<OdString, bool> mayWrite;
  std::map<OdString, std::vector<OdString>> news, left, nowTexts;
  std::map<OdString, int> unknownResults;
};

void tell(const Text& what, const std::map<OdString, std::vector<OdString>>& textsOfFiles) {
  for (const auto& [file, texts] : textsOfFiles)
    kvutPrintf(what, shownSourceFrom(curDatabase()->getFilename(), file), shortList(texts));
}

struct Differences {
  struct Change {
    int row, column, toRow, toColumn;
    CellSays says;
    OdString news;
    bool wasNumber;  // there
  };
  std::vector<Change> changes;
  std::vector<OdString> left;  // where the workbook has changed as well, or can't take them
  int unknown = 0;             // cells of which nobody knows what was read
  int newer = 0;               // in the workbook alone
};

// The cell of the workbook still says what the table took from it.
bool isAsRead(const OdDbTable& table, int row, int column, const Sheet& sheet, int toRow, int toColumn) {
  const LinkedText* const linked = table.linkedText(row, column);
  const OdString there = takenText(sheet, toRow, toColumn);
  return sheet.hasFormula(toRow, toColumn) || (linked ? linked->isOfSource(there) : there.empty());
}

// Rows of the workbook that still say what the table took from them. Where others have changed, one that is there twice
// may have come from elsewhere.
std::set<int> rowsAsRead(const OdDbTable& table, const CellRange& range, const Sheet& sheet, const CellArea& area) {
  std::set<int> asRead;
  std::map<OdString, int> count;
  std::map<int, OdString> texts;
  for (int toRow = area.top; toRow <= area.bottom; ++toRow) {
    const int row = toRow - area.top + range.top;
    bool isSame = row <= range.bottom;
    for (int column = range.left, toColumn = area.left; column <= range.right; ++column, ++toColumn) {
      isSame = isSame && isAsRead(table, row, column, sheet, toRow, toColumn);
      texts[toRow] += takenText(sheet, toRow, toColumn) + L"\n";
    }
    if (isSame) asRead.insert(toRow);
    ++count[texts[toRow]];
  }
  if (int(asRead.size()) < area.rows()) std::erase_if(asRead, [&](int row) { return count[texts[row]] > 1; });
  return asRead;
}

// Exchanged columns still say the same in rows where they agree: another row has to tell them apart.
bool isToldApart(int column, const std::set<int>& asRead, const Sheet& sheet) {
  for (int other = sheet.usedArea().left; other <= sheet.usedArea().right; ++other)
    if (other != column && std::ranges::all_of(asRead, [&](int row) {
          return sheet.hasFormula(row, column) || takenText(sheet, row, column) == takenText(sheet, row, other);
        }))
      return false;
  return true;
}

// Where columns may have come or gone, neither headings nor titles alone tell which one this was.
bool isColumnAsRead(const OdDbTable& table, const CellRange& range, int column, const Sheet& sheet,
                    const CellArea& area, int toColumn) {
  for (int row = range.top, toRow = area.top; row <= range.bottom; ++row, ++toRow)
    if (!isAsRead(table, row, column, sheet, toRow, toColumn)) return false;
  return true;
}

// A cell has changed when it says something else than when the table and the workbook last agreed. The workbook takes
// that where it still says the same in all of the row: otherwise another row may have come there. False: Esc ended it.
bool compare(OdDbTable& table, const CellRange& range, const Sheet& sheet, const CellArea& area, Differences& found) {
  const std::set<int> asRead = rowsAsRead(table, range, sheet, area);
  const int columns = range.right - range.left + 1;
  const bool isAllAsRead = area.columns() == columns && int(asRead.size()) == area.rows();
  const bool hasSameColumns = sheet.usedArea().columns() == columns;  // and no others beside them
  for (int row = range.top, toRow = area.top; row <= range.bottom; ++row, ++toRow) {
    for (int column = range.left, toColumn = area.left; column <= range.right; ++column, ++toColumn) {
      if (isEscTyped()) return false;
      const CellSays says = said(table.contents(row, column));
      const OdString there = takenText(sheet, toRow, toColumn);
      const LinkedText* const linked = table.linkedText(row, column);
      if (table.isCovered(row, column) || table.isBlockCell(row, column)) continue;
      if (linked && !linked->isSealed && says.isSame(linked->cell)) {
        found.newer += !linked->isOfSource(there);
        continue;
      }
      if (says.isSame(there)) {  // who has guessed it isn't told so
        if (linked) table.setLinkedText(row, column, there);
        continue;
      }
      const OdString news = says.text.empty() ? formatText(emptied, inOneLine(there)) : inOneLine(says.text);
      if (!linked)
        ++found.unknown;
      else if (asRead.contains(toRow) &&
               (hasSameColumns || isColumnAsRead(table, range, column, sheet, area, toColumn)) &&
               (isAllAsRead || isToldApart(toColumn, asRead, sheet)) && canTakeText(sheet, toRow, toColumn) &&
               !showsOther(sheet, toRow, toColumn, says))
        found.changes.push_back({row, column, toRow, toColumn, says, news, sheet.isNumber(toRow, toColumn)});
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
      record.isValid() && wouldReplace(file) && book.open(file) ? book.findSheet(record.sheetName) : nullptr;
  if (!sheet || sheet->isProtected()) return false;
  const CellArea area = linkedArea(record, *sheet);
  const int newRows = range.bottom - range.top + 1 - area.rows(),
            newColumns = range.right - range.left + 1 - area.columns();
  const bool hasSameSize = newRows == 0 && newColumns == 0;
  if (newRows > 0 || newColumns > 0)  // what belongs to the workbook's own ones would have to make way
    return kvedRefuse(otherSize, record.name), false;
  Differences found;
  const bool isKnown = compare(table, range, *sheet, area, found);
  const auto& [changes, left, unknown, newer] = found;
  // One of the same name is read while the workbook is missing; it may belong to other work.
  const bool isStandIn = !isSamePath(realPath(record.sourcePath), file);
  if (isKnown && !changes.empty() && !isStandIn)
    if (const auto [asked, isNew] = writing.mayWrite.try_emplace(file, false); isNew) {
      asked->second = askToWrite({{nameOfWork(*curDatabase()), file}});
      if (!asked->second) kvutPrintf(staysAsItIs, shownPath(file));
      return writeRange(record, table, range, writing);  // somebody may have saved it meanwhile
    }
  if (!hasSameSize) kvedRefuse(otherSize, record.name);
  if (!isKnown) return false;
  if (unknown) kvutPrintf(neverRead, record.name, unknown);
  if (newer && hasSameSize) kvutPrintf(newerThere, record.name, newer);
  if (!left.empty()) writing.left[file].insert(writing.left[file].end(), left.begin(), left.end());
  if (changes.empty()) return hasSameSize && !unknown && left.empty();

  if (isStandIn) return kvedRefuse(standIn, shownPath(file), record.name), false;
  if (!writing.mayWrite[file]) return false;
  if (const OdString sign = signOfOther(file); !sign.empty())
    return kvedRefuse(openThere, shownPath(file), shownPath(sign)), false;
  for (const auto& one : changes) {
    if (staysText(*sheet, one.toRow, one.toColumn))
      sheet->setPlainText(one.toRow, one.toColumn, one.says.text);
    else
      sheet->setText(one.toRow, one.toColumn, textFor(*sheet, one.toRow, one.toColumn, one.says));
  }
  if (!book.save(file)) return kvedRefuse(L"\n%s", writingFailed(file)), false;
  writing.unknownResults[file] = book.unknownResults();
  for (const auto& one : changes) {
    table.setWrittenText(one.row, one.column, takenText(*sheet, one.toRow, one.toColumn));
    writing.news[file].push_back(one.news);
    if (one.wasNumber && !one.says.text.empty() && !sheet->isNumber(one.toRow, one.toColumn))
      writing.nowTexts[file].push_back(one.news);
  }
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
  tell(nowTexts, writing.nowTexts);
  for (const auto& [file, count] : writing.unknownResults)
    if (count) kvutPrintf(withoutResults, fileName(file), count);
  kvutPrintf(found, all);
  if (extracted) kvutPrintf(notWritable, extracted);
  if (!all) return;
  if (all > extracted + done) kvedRefuse(notWritten, all - extracted - done);
  kvutPrintf(written, done);
}
