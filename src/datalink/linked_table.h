// Cells of a workbook as cells of a table: texts, fonts, colours, places and sizes, merged ones too. They are locked,
// since the next update would undo what is typed there.
#pragma once
#include "core/translation.h"
#include "datalink/link_record.h"
#include "tables/table.h"

constexpr int mostTableCells = 1000000;
constexpr Text tooManyCells{8800116, L"\n%s has too many cells for a table."};

// A free table; null when the workbook can't be read. Its link is that of the record.
std::unique_ptr<OdDbTable> createTableFromDataLink(const DataLinkRecord& record);
void placeNewTable(OdDbTable& table, const OdGePoint3d& place);  // along the X axis of the UCS

// Before the user trusts a table that is new to him.
constexpr Text withoutResults{
    8800118, L"\nFormulas in \"%s\" without a current result: %d. Open and save it in a spreadsheet program."};
void tellUnknownResults(const DataLinkRecord& record);

// Links cells of a table that weren't linked, or fills linked ones anew. Other things make way. False: nothing changed.
bool updateTableRange(const DataLinkRecord& record, OdDbTable& table, const CellRange& range);
bool refreshTableRange(const DataLinkRecord& record, OdDbTable& table, const CellRange& range);
// Whether the workbook says something else by now than when these cells last took its texts.
bool hasSourceChanged(const DataLinkRecord& record, const OdDbTable& table, const CellRange& range);

bool isRangeTooLargeForPreview(const DataLinkRecord& record);
bool isHiddenCell(const Sheet& sheet, int row, int column);  // its rows or columns are; tables leave it empty
bool confirmLargeTable();                                    // whether the user wants a table of 2000 cells or more

OdString takenText(const Sheet& sheet, int row, int column);  // none of cells that are hidden or covered by merged ones

// The cells of the sheet that a record means.
CellArea linkedArea(const DataLinkRecord& record, const Sheet& sheet);
