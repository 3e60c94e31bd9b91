// Tables as commands make them: so many columns and rows, as many as a window holds, or a copy of the one that its
// style begins with.
#pragma once
#include "core/resbuf.h"
#include "core/translation.h"
#include "tables/table.h"

struct NewTable {
  enum Sizing { kColumnsFollow = 1, kRowsFollow = 2 };  // the window
  int sizing = 0;
  int columns = 2, rows = 3;  // of data; a title and heads come above them. Beside a starting table: added to it
  double columnWidth = 63.5;  // beside a starting table 0: as its last one
  int lines = 1;              // as many fit into a row
  OdDbObjectId style;
  OdString kinds[3] = {OdDbTableStyle::kTitle, OdDbTableStyle::kHeader, OdDbTableStyle::kData};
  std::shared_ptr<const OdDbTable> start{};  // null: an empty one

  // At the first point, WCS, or filling the window to the corner. A free one.
  std::unique_ptr<OdDbTable> make(const OdGePoint3d& place, const OdGePoint3d* corner) const;
  // It follows the cursor meanwhile, before a window is known a small one. The place of a keyword in the list, or a
  // KvEdJig::DragStatus.
  int askPlace(const OdString& prompt, const OdString& keywords, OdGePoint3d& place, bool beginsWindow) const;
  int askCorner(const OdString& prompt, const OdGePoint3d& place, OdGePoint3d& corner) const;
  // Puts it into the drawing and lets the user write its first cell.
  HostStatus insert(const OdGePoint3d& place, const OdGePoint3d* corner) const;
};

// What a copy of a starting table leaves out.
enum LeftOut {
  kNoFields = 8,
  kNoFormulas = 0x10,
  kNoBlocks = 0x20,
  kNoLinks = 0x40,
  kNoLabelTexts = 0x80,
  kNoDataTexts = 0x100,
  kNoOwnFormats = 0x400
};
std::shared_ptr<const OdDbTable> startingTableOf(OdDbObjectId style, int leftOut);  // null when the style has none

constexpr int kManyCells = 2000;       // more only if the user wants them
constexpr int kMostCells = 1'000'000;  // what there is room for
inline bool reaches(int rows, int columns, int count) {
  return rows >= count || columns >= count || int64_t(rows) * columns >= count;
}
constexpr Text tooLarge{8800171, L"\nA table cannot have so many cells."};
