#include "tablestyle/table_styles.h"

#include "database/database.h"
#include "database/entity_lists.h"
#include "database/objects_of_class.h"
#include "editor/new_entity.h"
#include "tablestyle/table_words.h"

OdDbObjectIdArray tablesOfStyle(OdDbObjectId style) {
  OdDbObjectIdArray users;
  if (!style) return users;
  for (OdDbObjectId id : objectsOfClass(*style.database(), OdDbTable::desc())) {
    if (open<OdDbTable>(id)->tableStyle() == style) users.append(id);
  }
  return users;
}

static bool usesCellStyle(const OdDbTable& table, const OdString& name) {
  for (int row = 0; row < table.numRows(); ++row) {
    for (int column = 0; column < table.numColumns(); ++column) {
      if (equalNoCase(table.cellStyleInForce(row, column), name)) return true;
    }
  }
  return false;
}

bool isCellStyleUsed(OdDbObjectId id, const OdString& name) {
  const auto style = open<OdDbTableStyle>(id);
  const auto start = style ? style->startingTable() : nullptr;
  if (start && usesCellStyle(*start, name)) return true;
  const OdDbObjectIdArray users = tablesOfStyle(id);
  return std::any_of(users.begin(), users.end(),
                     [&](OdDbObjectId user) { return usesCellStyle(*open<OdDbTable>(user), name); });
}

static std::unique_ptr<OdDbTable> sample(const OdDbTableStyle& style, std::vector<OdString> rows, int columns,
                                         double height, double width) {
  auto table = newEntity<OdDbTable>();
  table->setGrid(std::vector<double>(rows.size(), height), std::vector<double>(size_t(columns), width));
  table->setFlowsUp(style.flowsUp());
  for (int row = 0; row < int(rows.size()); ++row) {
    table->setCellStyle(row, -1, rows[size_t(row)]);
    if (style.format(rows[size_t(row)]).mergesRow) table->mergeCells(row, 0, row, columns - 1);
    for (int column = 0; column < columns; ++column) {
      if (!table->isCovered(row, column)) table->setTextString(row, column, shownCellStyle(rows[size_t(row)]));
    }
  }
  table->takeLooksOf(style);
  table->generateLayout();
  return table;
}

std::unique_ptr<OdDbTable> sampleOfStyle(const OdDbTableStyle& style, const OdString (&rows)[3]) {
  constexpr int rowCount = 10, columnCount = 3;
  double height = 0;
  std::vector<OdString> all;
  for (int row = 0; row < rowCount; ++row) {
    all.push_back(rows[std::min(row, 2)]);
    height = std::max(height, style.format(all.back()).textHeight);
  }
  return sample(style, std::move(all), columnCount, 2 * height, 6 * height);
}

std::unique_ptr<OdDbTable> sampleOfStyle(const OdDbTableStyle& style) {
  if (auto start = style.startingTable()) {
    start->takeLooksOf(style);
    start->generateLayout();
    return start;
  }
  return sampleOfStyle(style, {OdDbTableStyle::kTitle, OdDbTableStyle::kHeader, OdDbTableStyle::kData});
}

std::unique_ptr<OdDbTable> sampleOfCellStyle(const OdDbTableStyle& style, const OdString& name) {
  const double height = style.format(name).textHeight;
  const double size = std::max<size_t>(shownCellStyle(name).size(), 4) * height * 1.1;
  return sample(style, {name, name}, 2, size, size);
}

// Old and new names; the new name is empty if the style was deleted.
using Renamed = std::vector<std::pair<OdString, OdString>>;

static void renameCellStyles(OdDbTable& table, const Renamed& renamed) {
  for (int row = -1; row < table.numRows(); ++row) {
    for (int column = -1; column < table.numColumns(); ++column) {
      const OdString name = table.cellStyle(row, column);
      const auto found = std::ranges::find_if(renamed, [&](const auto& one) { return equalNoCase(one.first, name); });
      if (!name.empty() && found != renamed.end()) table.setCellStyle(row, column, found->second);
    }
  }
}

void storeTableStyle(OdDbObjectId id, const OdDbTableStyle& edited) {
  if (!open<OdDbTableStyle>(id)) return;
  const OdDbTableStyle before(*open<OdDbTableStyle>(id));
  if (haveSameGroups(before, edited)) return;
  Renamed renamed;
  {
    auto stored = open<OdDbTableStyle>(id, OdDb::kForWrite);
    for (const TableCellStyle& old : stored->cellStyles()) {
      const auto now = std::find_if(edited.cellStyles().begin(), edited.cellStyles().end(),
                                    [&](const TableCellStyle& style) { return style.id == old.id; });
      const OdString name = now == edited.cellStyles().end() ? OdString() : now->name;
      if (name != old.name) renamed.push_back({old.name, name});
    }
    stored->takeFrom(edited);
    if (const auto start = renamed.empty() ? nullptr : stored->startingTable()) {
      renameCellStyles(*start, renamed);
      stored->setStartingTable(start.get());
    }
  }
  for (OdDbObjectId user : tablesOfStyle(id)) {
    auto table = open<OdDbTable>(user, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!table) continue;
    if (!renamed.empty()) renameCellStyles(*table, renamed);
    table->followStyle(before, edited);
  }
}
