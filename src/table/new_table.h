// Parameters to create a table: with a given number of rows and columns, fitted to a window, or as a copy of the
// starting table of its style.
#pragma once
#include "core/resbuf.h"
#include "core/translation.h"
#include "tables/table.h"

struct NewTable {
  enum Sizing { kColumnsFollow = 1, kRowsFollow = 2 };  // number of columns or rows is determined by the window
  int sizing = 0;
  // Data rows, in addition to title and header; for a starting table, the rows and columns to add.
  int columns = 2, rows = 3;
  double columnWidth = 63.5;  // for a starting table, 0 means the width of its last column
  int lines = 1;              // row height as a number of text lines
  OdDbObjectId style;
  OdString kinds[3] = {OdDbTableStyle::kTitle, OdDbTableStyle::kHeader, OdDbTableStyle::kData};
  std::shared_ptr<const OdDbTable> start{};  // starting table, or null

  // Creates a table that isn't in the drawing yet. `place` is the first corner in WCS; with `corner`, the table fills
  // the window.
  std::unique_ptr<OdDbTable> make(const OdGePoint3d& place, const OdGePoint3d* corner) const;
  // Drags a preview of the table, which is small for the first corner of a window. Returns a KvEdJig::DragStatus or the
  // 1-based index of the chosen keyword.
  int askPlace(const OdString& prompt, const OdString& keywords, OdGePoint3d& place, bool beginsWindow) const;
  int askCorner(const OdString& prompt, const OdGePoint3d& place, OdGePoint3d& corner) const;
  // Adds the table to the drawing and opens the editor for its first cell.
  HostStatus insert(const OdGePoint3d& place, const OdGePoint3d* corner) const;
};

// Parts of the starting table that aren't copied.
enum LeftOut {
  kNoFields = 8,
  kNoFormulas = 0x10,
  kNoBlocks = 0x20,
  kNoLinks = 0x40,
  kNoLabelTexts = 0x80,
  kNoDataTexts = 0x100,
  kNoOwnFormats = 0x400
};
std::shared_ptr<const OdDbTable> startingTableOf(OdDbObjectId style, int leftOut);  // null if the style has none

constexpr int kManyCells = 2000;       // larger tables need confirmation
constexpr int kMostCells = 1'000'000;  // upper limit
inline bool reaches(int rows, int columns, int count) {
  return rows >= count || columns >= count || int64_t(rows) * columns >= count;
}
constexpr Text tooLarge{0, L"\nThe table would have too many cells."};
