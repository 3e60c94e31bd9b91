// Finds the linked cell ranges of tables and resizes them. Other content in the way is pushed aside, never overwritten.
#pragma once
#include <functional>

#include "tables/table.h"

struct LinkedRange {
  OdDbObjectId link;
  CellRange range;
};
std::vector<LinkedRange> collectTableDataLinkRanges(const OdDbTable& table);  // in the order of their first cells
// Calls refill for each range, last one first, at its current position: refilling one may move the others.
void refillLinkedRanges(OdDbTable& table, const std::function<void(const LinkedRange&)>& refill);
OdDbObjectIdArray collectTablesUsingDataLink(OdDbObjectId link);  // in the whole drawing
bool isDataLinkInUse(OdDbObjectId link);

bool isCellRangeValid(const OdDbTable& table, const CellRange& range);
CellRange expandRangeToMergedCells(const OdDbTable& table, CellRange range);  // clipped to the table
// Prepares cells for filling. Links stay.
void unlockAndUnmergeCellRange(OdDbTable& table, const CellRange& range);
void lockCellRange(OdDbTable& table, const CellRange& range);

// Makes room for newly linked cells: the given rows and columns from the first cell of the range on.
CellRange makeRoomForLinkedRange(OdDbTable& table, const CellRange& old, int rows, int columns);
// Resizes a linked range, and removes rows and columns that become empty. The user's cells beside the list and formulas
// that refer to single cells follow their rows: `former` has the old row of each new one, or is empty.
CellRange resizeLinkedRange(OdDbTable& table, const CellRange& old, int rows, int columns,
                            const std::vector<int>& former);
// Fills all ranges of an extraction link from a newly extracted table. The title is not linked, so it is only replaced
// on request.
void refreshTablesFromExtractionTable(OdDbObjectId link, const OdDbTable& fresh, bool withTitle);
