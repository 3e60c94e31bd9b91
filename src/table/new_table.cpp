#include "table/new_table.h"

#include <numeric>

#include "app/command_services.h"
#include "app/new_entity.h"
#include "database/database.h"
#include "editor/document.h"
#include "table/cell_editing.h"

std::unique_ptr<OdDbTable> NewTable::make(const OdGePoint3d& place, const OdGePoint3d* corner) const {
  auto currentStyle = open<OdDbTableStyle>(style);
  const OdDbTableStyle standard({}, false);
  const OdDbTableStyle& heightsOf = currentStyle ? *currentStyle : standard;
  const auto kindAt = [&](int row) { return kinds[std::min(row, 2)]; };
  std::vector<double> heights;
  for (int row = 0; row < rows + 2; ++row) heights.push_back(heightsOf.rowHeight(kindAt(row), lines));
  int columnCount = columns;
  double width = columnWidth;
  OdGePoint3d topLeft = place;
  if (corner) {
    const OdGePoint3d a = kvdbWcs2Ucs(place), b = kvdbWcs2Ucs(*corner);
    const double dx = std::abs(a.x - b.x), dy = std::abs(a.y - b.y);
    topLeft = kvdbUcs2Wcs(OdGePoint3d(std::min(a.x, b.x), std::max(a.y, b.y), a.z));
    constexpr double rounding = 1e-9;
    const auto fitting = [&](double length, double size) {
      return int(std::clamp(length / size + rounding, 0.0, double(kMostCells)));
    };
    if (sizing & kColumnsFollow) {
      columnCount = std::max(1, fitting(dx, width));
    } else if (dx > 0) {
      width = dx / columnCount;
    }
    if (sizing & kRowsFollow) {
      heights.resize(3, heights.back());
      const double least = std::accumulate(heights.begin(), heights.end(), 0.0), last = heights.back();
      if (dy > least) heights.resize(size_t(3 + fitting(dy - least, last)), last);
    } else {
      const double own = std::accumulate(heights.begin(), heights.end(), 0.0);
      for (double& height : heights) height *= std::max(1.0, dy / own);
    }
  }
  auto table = newEntity<OdDbTable>();
  table->setGrid(heights, std::vector<double>(size_t(columnCount), width));
  table->setTableStyle(style);
  for (int row = 0; row < table->numRows(); ++row) {
    if (heightsOf.format(kindAt(row)).mergesRow) table->mergeCells(row, 0, row, columnCount - 1);
    if (kindAt(row) != table->cellStyle(row, -1)) table->setCellStyle(row, -1, kindAt(row));
  }
  table->setPosition(topLeft);
  const OdGeVector3d along = kvdbWcs2Ecs(ucsXDir(), table->normal());
  table->setRotation(std::atan2(along.y, along.x));
  return table->makeBlock(*curDatabase()) == eOk ? std::move(table) : nullptr;
}

HostStatus NewTable::insert(const OdGePoint3d& place, const OdGePoint3d* corner) const {
  auto table = make(place, corner);
  const OdDbObjectId id = table ? appendEntityToCurrentSpace(std::move(table)) : OdDbObjectId();
  if (!id) return RTERROR;
  editCellText(id, 0, 0);  // Esc leaves it empty
  return RTNORM;
}
