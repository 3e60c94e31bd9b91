// Fills tables with the texts, formats and sizes of workbook cells. Linked cells are locked, since an update replaces
// them.
#pragma once
#include "core/translation.h"
#include "datalink/link_record.h"
#include "tables/table.h"

constexpr int mostTableCells = 1000000;
constexpr Text tooManyCells{0, L"\n%s has too many cells for a table."};

// Not yet in the drawing; null if the workbook can't be read.
std::unique_ptr<OdDbTable> createTableFromDataLink(const DataLinkRecord& record);
// The first sheet of a workbook, without a link to it. Placed at the world origin.
std::unique_ptr<OdDbTable> createTableFromFile(const OdString& workbook);
void placeNewTable(OdDbTable& table, const OdGePoint3d& place);  // along the X axis of the UCS

// Links cells of a table, or refills cells that are linked. False: nothing changed.
bool updateTableRange(const DataLinkRecord& record, OdDbTable& table, const CellRange& range);
bool refreshTableRange(const DataLinkRecord& record, OdDbTable& table, const CellRange& range);

bool isRangeTooLargeForPreview(const DataLinkRecord& record);
bool isHiddenCell(const Sheet& sheet, int row, int column);  // empty in tables
bool confirmLargeTable();                                    // asks before creating 2000 cells or more

OdString visibleText(const Sheet& sheet, int row, int column);  // empty for hidden and merged cells

CellArea linkedArea(const DataLinkRecord& record, const Sheet& sheet);
