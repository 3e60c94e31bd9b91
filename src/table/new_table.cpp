#include "table/new_table.h"

#include <numeric>

#include "app/command_services.h"
#include "database/database.h"
#include "database/styles/layer_record.h"
#include "datalink/linked_table.h"
#include "datalink/place_table.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "editor/new_entity.h"
#include "table/cell_editing.h"

std::shared_ptr<const OdDbTable> startingTableOf(OdDbObjectId styleId, int leftOut) {
  auto style = open<OdDbTableStyle>(styleId);
  std::shared_ptr<OdDbTable> table = style ? style->startingTable() : nullptr;
  if (!table) return nullptr;
  table->setTableStyle(styleId);
  const auto mergesWell = [&](int row) {  // whether merging would lose no content
    for (int column = 0; column < table->numColumns(); ++column) {
      const CellRange merged = table->mergedRange(row, column);
      if (merged.top != merged.bottom || (column && merged.left == column && !table->isEmpty(row, column)))
        return false;
    }
    return table->numColumns() > 1;
  };
  for (int row = 0; row < table->numRows(); ++row) {
    if (leftOut & kNoOwnFormats) {
      static constexpr const wchar_t* kinds[] = {OdDbTableStyle::kTitle, OdDbTableStyle::kHeader,
                                                 OdDbTableStyle::kData};
      table->setCellStyle(row, -1, kinds[std::min(row, 2)]);
    }
    for (int column = 0; column < table->numColumns(); ++column) {
      const TableCellStyle* look = style->cellStyle(table->cellStyleInForce(row, column));
      const bool isLabel = look && look->cellClass == TableCellStyle::kLabel;
      std::vector<TableContent> contents = table->contents(row, column);
      std::erase_if(contents, [&](const TableContent& content) {
        if (content.type == TableContent::kBlock) return (leftOut & kNoBlocks) != 0;
        const bool isFormula = content.field.code.find(L"\\AcExpr") != content.field.code.npos;
        if (content.type == TableContent::kField) return (leftOut & (isFormula ? kNoFormulas : kNoFields)) != 0;
        return (leftOut & (isLabel ? kNoLabelTexts : kNoDataTexts)) != 0;
      });
      table->setContents(row, column, std::move(contents));
      if (leftOut & kNoOwnFormats) table->setOwnFormat(row, column, {});
      if (leftOut & kNoLinks) table->removeDataLink(row, column);
    }
    const OdString kind = table->cellStyleInForce(row, 0);
    if (style->format(kind).mergesRow && mergesWell(row)) table->mergeCells(row, 0, row, table->numColumns() - 1);
  }
  return table;
}

std::unique_ptr<OdDbTable> NewTable::make(const OdGePoint3d& place, const OdGePoint3d* corner) const {
  if (start) {
    auto table = newEntity<OdDbTable>();
    const EntityProperties usual = table->properties();
    *table = *start;
    table->setProperties(usual);
    table->setTableStyle(style);
    if (rows > 0) table->insertRows(table->numRows(), rows, table->numRows() - 1);
    const int first = table->numColumns();
    if (columns > 0) table->insertColumns(first, columns, first - 1);
    for (int column = first; columnWidth > 0 && column < table->numColumns(); ++column) {
      table->setColumnWidth(column, columnWidth);
    }
    placeNewTable(*table, place);
    return table;
  }
  auto currentStyle = open<OdDbTableStyle>(style);
  const OdDbTableStyle standard;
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
    topLeft = kvdbUcs2Wcs(
        OdGePoint3d(std::min(a.x, b.x), heightsOf.flowsUp() ? std::min(a.y, b.y) : std::max(a.y, b.y), a.z));
    constexpr double rounding = 1e-9;
    const auto fitting = [&](double length, double size) {
      return int(std::clamp(length / size + rounding, 0.0, double(kManyCells)));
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
  placeNewTable(*table, topLeft);
  return table;
}

int NewTable::askPlace(const OdString& prompt, const OdString& keywords, OdGePoint3d& place, bool beginsWindow) const {
  NewTable shownAs = *this;
  if (beginsWindow) {
    shownAs.columns = 3;
    shownAs.rows = 1;
  }
  TableDrag drag(*shownAs.make({}, nullptr));
  drag->setDispPrompt(prompt);
  drag->setKeywordList(keywords);
  drag->setUserInputControls(KvEdJig::kAccept3dPoints);
  const int status = drag->drag();
  place = drag->point();
  return status;
}

int NewTable::askCorner(const OdString& prompt, const OdGePoint3d& place, OdGePoint3d& corner) const {
  const auto shown = make(place, &place);
  FollowingDrag drag(*shown, [&](const OdGePoint3d& point) { *shown = *make(place, &point); });
  drag.setDispPrompt(prompt);
  drag.setUserInputControls(KvEdJig::kAccept3dPoints);
  const int status = drag.drag();
  corner = drag.point();
  return status;
}

HostStatus NewTable::insert(const OdGePoint3d& place, const OdGePoint3d* corner) const {
  auto table = make(place, corner);
  const OdDbObjectId id = table ? appendEntityToCurrentSpace(std::move(table)) : OdDbObjectId();
  if (!id) return RTERROR;
  const OdDbObjectId layerId = open<OdDbTable>(id)->layerId();
  // Invisible: there is nothing to edit.
  if (const auto layer = open<OdDbLayerTableRecord>(layerId); layer && layer->isOff()) return RTNORM;
  const int content = firstNonBlockContent(*open<OdDbTable>(id), 0, 0);
  editCellText(id, 0, 0, {content});  // Esc leaves the cell unchanged
  return RTNORM;
}
