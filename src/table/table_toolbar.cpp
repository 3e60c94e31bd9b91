#include "table/table_toolbar.h"

#include "core/variables.h"
#include "services/host_services.h"

void showTableToolbar(OdDbObjectId table, const CellRange& range) {
  auto* cells = CLmSystem::instance().find<TableSelectionUi>(L"TableSelectionUi");
  if (cells) cells->beginRangeSelection(table, shortVariable(L"TABLETOOLBAR") != 0, range);
}
