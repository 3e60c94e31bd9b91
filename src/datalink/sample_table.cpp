#include "datalink/sample_table.h"

#include "database/database.h"
#include "editor/document.h"
#include "windows/resources.h"

static constexpr std::pair<const wchar_t*, Text> builtIn[] = {{OdDbTableStyle::kTitle, {27201, L"标题"}},
                                                              {OdDbTableStyle::kHeader, {27202, L"表头"}},
                                                              {OdDbTableStyle::kData, {27203, L"数据"}}};

OdString shownCellStyle(const OdString& name) {
  for (const auto& [own, shown] : builtIn) {
    if (name == own) return shown;
  }
  return name;
}

OdString mapCellStyleName(const OdString& name) {
  for (const auto& [own, shown] : builtIn) {
    if (name == OdString(shown)) return own;
  }
  return name;
}

std::unique_ptr<OdDbTable> sampleTable(OdDbObjectId id, const RowStyles& rows) {
  const auto style = open<OdDbTableStyle>(id);
  if (!style) return nullptr;
  constexpr int rowCount = 10, columnCount = 3;
  double height = 0;
  size_t letters = 0;
  for (int row = 0; row < 3; ++row) {
    height = std::max(height, style->format(rows.of(row)).textHeight);
    if (row) letters = std::max(letters, shownCellStyle(rows.of(row)).size());
  }
  auto table = std::make_unique<OdDbTable>();
  table->setDatabaseDefaults(curDatabase());
  table->setGrid(std::vector<double>(rowCount, 2 * height),
                 std::vector<double>(columnCount, double(letters + 1) * height));
  table->setTableStyle(id);
  for (int row = 0; row < rowCount; ++row) {
    const OdString& name = rows.of(row);
    table->setCellStyle(row, -1, name);
    const bool merges = style->format(name).mergesRow;
    if (merges) table->mergeCells(row, 0, row, columnCount - 1);
    for (int column = 0; column < (merges ? 1 : columnCount); ++column) {
      table->setTextString(row, column, shownCellStyle(name));
    }
  }
  return table;
}
