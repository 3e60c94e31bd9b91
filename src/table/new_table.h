// Tables as commands make them: so many columns and rows, or as many as a window holds.
#pragma once
#include "core/resbuf.h"
#include "tables/table.h"

struct NewTable {
  enum Sizing { kColumnsFollow = 1, kRowsFollow = 2 };  // the window
  int sizing = 0;
  int columns = 2, rows = 3;  // of data; a title and heads come above them
  double columnWidth = 63.5;
  int lines = 1;  // as many fit into a row
  OdDbObjectId style;
  OdString kinds[3] = {OdDbTableStyle::kTitle, OdDbTableStyle::kHeader, OdDbTableStyle::kData};

  // At the first point, WCS, or filling the window to the corner.
  std::unique_ptr<OdDbTable> make(const OdGePoint3d& place, const OdGePoint3d* corner) const;
  // Puts it into the drawing and lets the user write its first cell.
  HostStatus insert(const OdGePoint3d& place, const OdGePoint3d* corner) const;
};

constexpr int kMostCells = 2000;  // more only if the user wants them
inline bool isLarge(int rows, int columns) {
  return rows > kMostCells || columns > kMostCells || int64_t(rows) * columns > kMostCells;
}
