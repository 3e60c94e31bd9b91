// Service through which menus and palettes edit table cells.
#include "app/registration.h"
#include "datalink/linked_table.h"
#include "services/module_interfaces.h"
#include "table/cell_operations.h"
#include "table/cell_requests.h"
#include "table/table_toolbar.h"

namespace {

class CLmTableServiceImpl final : public CLmTableService {
 public:
  bool insertBlock(OdDbObjectId table, const CellRange& range, int content) override {
    if (!open<OdDbTable>(table)) return false;
    requestCell(CellRequest::kInsertBlock, {table, range, content});
    return true;
  }
  bool editCell(OdDbObjectId table, int row, int column, int content, bool startsEmpty, bool startsFormula) override {
    if (!open<OdDbTable>(table)) return false;
    requestCell(CellRequest::kEditText, {table, {row, column, row, column}, content, startsEmpty, startsFormula, true});
    return true;
  }
  bool fillCells(OdDbObjectId table, int row, int column, const std::vector<std::vector<OdString>>& texts) override {
    if (!open<OdDbTable>(table)) return false;
    requestCell(CellRequest::kEditText, {.table = table, .range = {row, column, row, column}, .texts = texts});
    return true;
  }
  bool runCellOperation(OdDbObjectId table, const CellRange& range, int code) override {
    const bool isDone = ::runCellOperation(table, range, code);
    if (isDone) showTableToolbar(table, range);
    return isDone;
  }
  std::unique_ptr<OdDbTable> createTableFromFile(const OdString& workbook) override {
    return ::createTableFromFile(workbook);
  }
};

REGISTER_CLASS(CLmTableServiceImpl, CLmUnknown);

}  // namespace
