#include "blocks/block_places.h"

#include <algorithm>
#include <cmath>

#include "graphics/view.h"

// With more than a million positions, only a regular selection of them is displayed.
size_t BlockPlaces::shown(const EvenSteps& line) const {
  constexpr int64_t most = 1000000;
  constexpr int manyInOneDirection = 1000;
  const bool isImmense = int64_t(rows_.count) * columns_.count > most;
  return size_t(isImmense ? std::min(line.count, manyInOneDirection) : line.count);
}

OdGeVector3d BlockPlaces::shift(size_t place) const {
  const auto along = [&](const EvenSteps& line, size_t i) {
    const size_t count = size_t(line.count), some = shown(line);
    return line.step * double(size_t(line.from) + (some < count ? i * (count - 1) / (some - 1) : i));
  };
  const size_t inRow = shown(columns_);
  return along(rows_, place / inRow) + along(columns_, place % inRow);
}

BlockPlaces BlockPlaces::outermost() const {
  const auto ends = [](const EvenSteps& line) {
    return EvenSteps{line.step * double(line.count - 1), std::min(line.count, 2)};
  };
  return BlockPlaces(first_, ends(rows_), ends(columns_));
}

void BlockPlaces::keepTo(const ViewPrism& region, OdGeExtents3d box) {
  box.transformBy(region.toView);
  OdGeVector2d row = (region.toView * rows_.step).convert2d(), column = (region.toView * columns_.step).convert2d();
  if (rows_.count == 1) row = column.perpVector();
  if (columns_.count == 1) column = row.perpVector();
  const double area = column.crossProduct(row);
  if (region.perspective.distance || std::abs(area) <= 1e-9 * row.length() * column.length()) return;
  OdGeExtents2d window, steps;  // number of steps: Y for rows, X for columns
  for (const OdGePoint2d& p : region.polygon) window.addPoint(p);
  for (const double x : {window.minPoint.x - box.maxPoint.x, window.maxPoint.x - box.minPoint.x})
    for (const double y : {window.minPoint.y - box.maxPoint.y, window.maxPoint.y - box.minPoint.y}) {
      const OdGeVector2d direction(x, y);
      steps.addPoint({direction.crossProduct(row) / area, column.crossProduct(direction) / area});
    }
  const auto keep = [](EvenSteps& line, double first, double last) {
    constexpr double hair = 1e-6;
    const double end = line.from + line.count;
    const int from = int(std::clamp(std::ceil(first - hair), double(line.from), end));
    line.count = int(std::clamp(std::floor(last + hair) + 1, double(from), end)) - from;
    line.from = from;
  };
  keep(rows_, steps.minPoint.y, steps.maxPoint.y);
  keep(columns_, steps.minPoint.x, steps.maxPoint.x);
}
