// The cells of tables that show data links: found, and made to fit what they show.
//
// Tables grow and shrink with linked cells. What else stands in the way is pushed aside, never written over.
#pragma once
#include <functional>

#include "tables/table.h"

struct LinkedRange {
  OdDbObjectId link;
  CellRange range;
};
std::vector<LinkedRange> collectTableDataLinkRanges(const OdDbTable& table);  // in the order of their first cells
// From the last one on. Each is where it is by then: what is done to one may move others. What was typed is told when
// it goes.
void refillLinkedRanges(OdDbTable& table, const std::function<void(const LinkedRange&)>& refill);
OdDbObjectIdArray collectTablesUsingDataLink(OdDbObjectId link);  // in the whole drawing
bool isDataLinkInUse(OdDbObjectId link);

bool isCellRangeValid(const OdDbTable& table, const CellRange& range);
CellRange expandRangeToMergedCells(const OdDbTable& table, CellRange range);  // and no larger than the table
// So that they can be filled: neither locked nor merged. Links stay.
void unlockAndUnmergeCellRange(OdDbTable& table, const CellRange& range);
void lockCellRange(OdDbTable& table, const CellRange& range);

// So many rows and columns from the first cell of a range on, for cells that weren't linked yet: others move away.
CellRange makeRoomForLinkedRange(OdDbTable& table, const CellRange& old, int rows, int columns);
// The same for cells that are linked: rows and columns that nobody needs any more go.
CellRange resizeLinkedRange(OdDbTable& table, const CellRange& old, int rows, int columns);
// Other tables have extracted the same data anew: these cells take it over. The title, which isn't linked, may have
// been changed by hand.
void refreshTablesFromExtractionTable(OdDbObjectId link, const OdDbTable& fresh, bool withTitle);

bool isOneNumber(const OdString& text);  // also an amount, a percentage, a date or a time
