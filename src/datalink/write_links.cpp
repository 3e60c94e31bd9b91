/*
 * Writes table cells back into the workbooks they are linked to. writeTableDataLinks walks through
 * the linked ranges of the given tables, finds the record of each link and passes both to
 * writeRange. That opens the workbook, compares it with the state of the last update, changes the
 * sheet in memory through writeCells and saves at the very end, so a refusal on the way leaves the
 * file on disk as it was. The results are counted and printed as one summary.
 */
#include "core/displayed_path.h"
#include "core/path.h"
#include "core/real_path.h"
#include "core/translation.h"
#include "core/write_file.h"
#include "core/writing_failed.h"
#include "database/database.h"
#include "database/external_references.h"
#include "datalink/linked_cell.h"
#include "datalink/linked_table.h"
#include "datalink/update_links.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/output.h"
#include "editor/refusal.h"
#include "services/file_lock.h"
#include "tables/cell_text.h"
#include "windows/ask_for_files.h"

namespace {

constexpr Text found{56907, L"\nObjects found: %d."}, written{56911, L"\nData links written: %d."};
constexpr Text notWritable{56916, L"\nData links that do not allow writing: %d."};
constexpr Text notWritten{56910, L"\nData links that could not be written: %d."};
constexpr Text hasChanged{0, L"\n%s has changed since the last update. Update the table first."};
constexpr Text otherSize{0, L"\nThe rows or columns of %s do not match the table. Update the table first."};
constexpr Text openThere{0,
                         L"\nCannot write to %s because it is open in another program (lock file %s). Close it there. "
                         L"If it is not open, delete the lock file."};

// The number to store so that the workbook shows the typed amount: its format may add the unit, or show 1 as 100%.
OdString textFor(const Sheet& sheet, int row, int column, const LinkedCell& cell) {
  const auto& [number, text] = cell;
  // Asking how the cell would show 1 reveals what its format adds: "100%" for a percent format, or
  // a unit behind the number.
  const OdString shownOne = sheet.textShownFor(row, column, L"1");
  AmountText typed, one;
  const bool isPercent = parsePercentText(text, typed), showsPercent = parsePercentText(shownOne, one) && one.value > 0;
  if (!isPercent) typed.value = number.isValid() ? number.real() : textToReal(text);
  // With a format that shows 1 as 100%, a typed 50% gives 50 / 100 = 0.5. A plain 50 takes the
  // same way, because the sheet will show it as 50%.
  if (showsPercent && (isPercent || isDecimalText(text))) return formatText(L"%.15g", typed.value / one.value);
  if (isPercent && sheet.isNumber(row, column)) return formatText(L"%.15g", typed.value / 100);
  if (number.isValid() && (isDecimalText(text) || isDecimalText(sheet.text(row, column)))) return number.editText();
  if (!parseQuantityText(text, typed) || typed.symbol.empty()) return text;
  // The unit may be dropped if the format adds the same one and does not scale. "12 m" is stored
  // as 12 where 1 is shown as "1 m", and as the full text elsewhere.
  const bool showsUnit = parseQuantityText(shownOne, one) && one.value == 1 && one.symbol == typed.symbol;
  return showsUnit ? OdString(formatText(L"%.15g", typed.value)) : text;
}

// Position and article numbers are stored as text, since 3.1 and 3.10 differ.
bool staysText(const Sheet& sheet, int row, int column) {
  NumberKind kind;
  return !sheet.isNumber(row, column) && isRealNumberText(sheet.text(row, column), kind);
}

// False: no cell differs.
bool writeCells(const OdDbTable& table, const CellRange& range, Sheet& sheet, const CellArea& area) {
  bool isChanged = false;
  // Table and sheet advance in step, so the caller must have checked that both areas have the same
  // size.
  for (int row = range.top, toRow = area.top; row <= range.bottom; ++row, ++toRow) {
    for (int column = range.left, toColumn = area.left; column <= range.right; ++column, ++toColumn) {
      if (table.isCovered(row, column) || table.isBlockCell(row, column) || !canTakeText(sheet, toRow, toColumn))
        continue;
      const LinkedCell cell(table.contents(row, column));
      // Equal cells are not set again. A range without edits thus returns false, and its workbook
      // is not saved.
      if (cell.isSame(sheet.text(toRow, toColumn))) continue;
      if (staysText(sheet, toRow, toColumn))
        sheet.setPlainText(toRow, toColumn, cell.text);
      else
        sheet.setText(toRow, toColumn, textFor(sheet, toRow, toColumn, cell));
      isChanged = true;
    }
  }
  return isChanged;
}

// A workbook that has changed since the last update is left alone, so that nobody's changes are overwritten.
bool writeRange(const DataLinkRecord& record, OdDbTable& table, const CellRange& range) {
  const OdString file = realPath(resolveDataLinkFilePath(record));
  Workbook book;
  Sheet* const sheet =
      record.isValid() && noteExistingFile(file) && book.open(file) ? book.findSheet(record.sheetName) : nullptr;
  if (!sheet || sheet->isProtected()) return false;
  const CellArea area = linkedArea(record, *sheet);
  // Must be found out before writeCells, which changes the very sheet that is compared here.
  const bool isAsRead = isSourceUnchanged(table, range, *sheet, area);
  // If the source is as it was read, the table itself must have gained or lost rows or columns.
  // Otherwise the workbook is to blame, and the other message is shown.
  if (range.bottom - range.top + 1 != area.rows() || range.right - range.left + 1 != area.columns()) {
    return refuse(isAsRead ? otherSize : hasChanged, displayedPath(file));
  }
  // Nothing to write counts as success, even if the workbook has changed elsewhere or is open in
  // another program.
  if (!writeCells(table, range, *sheet, area)) return true;
  if (!isAsRead) return refuse(hasChanged, displayedPath(file));
  if (const OdString sign = lockFileOfOtherProgram(file); !sign.empty()) {
    return refuse(openThere, displayedPath(file), displayedPath(sign));
  }
  if (!askToWrite({{pathOfDrawing(*curDatabase()), file}})) return false;
  if (!book.save(file)) return refuse(L"\n%s", writingFailed(file));
  // Ties the range to the contents just saved. Without this the next run would take our own
  // changes for those of somebody else.
  linkToSource(table, range, record.objectId, *sheet, area);
  return true;
}

}  // namespace

void writeTableDataLinks(const OdDbObjectIdArray& tables) {
  std::vector<DataLinkRecord> records = loadDataLinkRecords(true);
  int all = 0, extracted = 0, done = 0;
  for (OdDbObjectId id : tables) {
    if (lmutads::isObjLocked(id)) continue;
    const auto table = open<OdDbTable>(id, OdDb::kForWrite);
    if (!table) continue;
    for (const LinkedRange& linked : collectTableDataLinkRanges(*table)) {
      DataLinkRecord* const record = findDataLinkRecordById(records, linked.link);
      if (!record) continue;
      ++all;
      // Links of an extraction count as found but are not written, and get a line of their own in
      // the summary.
      if (record->isOfExtraction()) {
        ++extracted;
      } else {
        refreshDataLinkRecord(*record);
        done += writeRange(*record, *table, linked.range);
      }
    }
  }
  kvutPrintf(found, all);
  if (extracted) kvutPrintf(notWritable, extracted);
  if (!all) return;
  // With 5 found, 1 of an extraction and 3 written, 1 is reported as not written.
  if (all > extracted + done) refuse(notWritten, all - extracted - done);
  kvutPrintf(written, done);
}
