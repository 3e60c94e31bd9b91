// The cells of tables: picked, and their texts edited in place.
#pragma once
#include "core/resbuf.h"
#include "database/id.h"
#include "geometry/point.h"

struct PickedCell {
  OdDbObjectId table;
  int row = 0, column = 0;
  bool operator==(const PickedCell&) const = default;
};
// In the current space, WCS; of several tables the one on top.
bool cellUnder(const OdGePoint3d& point, PickedCell& cell);

HostStatus editCellText(OdDbObjectId table, int row, int column);  // RTCAN: it stays as it was
