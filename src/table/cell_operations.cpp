#include "table/cell_operations.h"

#include "editor/command_stack.h"
#include "prompts/refusals.h"
#include "table/borders_dialog.h"
#include "table/cell_requests.h"
#include "table/save_cell_style.h"
#include "tablestyle/format_dialog.h"
#include "tablestyle/style_editor.h"
#include "tablestyle/table_styles.h"
#include "windows/message_box.h"
#include "windows/resources.h"

namespace {

constexpr Text badTypeTitle{28394, L"Invalid Table Cell Datatype"};
constexpr Text badType{
    28395,
    L"The value defined in the table cell is not valid, and will be converted to match the selected data "
    L"type.Some values may not convert precisely. Click OK to convert the value. "};

template <class F>
void forEachCell(const OdDbTable& table, const CellRange& range, F what) {
  for (int row = range.top; row <= range.bottom; ++row) {
    for (int column = range.left; column <= range.right; ++column) {
      if (!table.isCovered(row, column)) what(row, column);
    }
  }
}

// A field keeps its type, and a block has none: then only the format is asked for, or nothing.
void editDataFormat(OdDbObjectId id, const CellRange& range) {
  CellDataFormat format;
  OdValue example;
  int cells = 0, values = 0, fields = 0, blocks = 0;
  {
    auto table = open<OdDbTable>(id);
    forEachCell(*table, range, [&](int row, int column) {
      const CellFormat look = table->format(row, column);
      const OdValue value = table->value(row, column);
      if (!cells++) {
        format = {look.dataType, look.unitType, look.format};
        example = value;
      }
      for (const TableContent& content : table->contents(row, column)) {
        ++(content.type == TableContent::kField ? fields : content.type == TableContent::kBlock ? blocks : values);
      }
    });
    if ((cells > 1 && (blocks || (fields && values))) || (blocks && !values)) return;
  }
  const bool isLocked = !open<OdDbTable>(id)->isContentEditable(range.bottom, range.right);
  if (!editCellDataFormat(nullptr, format, example, !(fields && !values) && !isLocked)) return;
  auto table = open<OdDbTable>(id, OdDb::kForWrite);
  bool fits = true;
  forEachCell(*table, range, [&](int row, int column) {
    OdValue value = table->value(row, column);
    fits &= value.convertTo(format.type, format.unit);
  });
  if (!fits && KvUiMessageBox(OdString(badTypeTitle).c_str(), badType, MB_OKCANCEL) != IDOK) return;
  forEachCell(*table, range, [&](int row, int column) {
    if (table->isFormatEditable(row, column))
      table->setDataFormat(row, column, format.type, format.unit, format.format);
  });
}

// On the style of the table, beginning with that of the first cell.
void editStyles(OdDbObjectId id, const CellRange& range, bool isNew) {
  OdDbObjectId styleId;
  OdString name;
  {
    auto table = open<OdDbTable>(id);
    styleId = table->tableStyle();
    name = table->cellStyleInForce(range.top, range.left);
  }
  std::unique_ptr<OdDbTableStyle> edited;
  if (auto stored = open<OdDbTableStyle>(styleId)) edited = std::make_unique<OdDbTableStyle>(*stored);
  if (!edited) return;
  const bool isWanted =
      isNew ? createCellStyle(nullptr, *edited, name, name) : manageCellStyles(nullptr, *edited, styleId, name);
  if (isWanted) storeTableStyle(styleId, *edited);
}

}  // namespace

bool runCellOperation(OdDbObjectId id, const CellRange& range, int code) {
  {
    auto table = open<OdDbTable>(id);
    if (!table || !range.isGiven() || range.bottom >= table->numRows() || range.right >= table->numColumns())
      return false;
  }
  if (code != int(CellOperation::kProperties) && refuseLocked(id)) return true;
  static constexpr const wchar_t* functions[] = {L"Sum", L"Average", L"Count", L"Cel", L"Formula"};
  switch (CellOperation(code)) {
    case CellOperation::kBorders:
      return editCellBorders(nullptr, id, range), true;
    case CellOperation::kDataFormat:
      return editDataFormat(id, range), true;
    case CellOperation::kProperties:
      return kvedMenuMacro(L"_PROPERTIES;"), true;
    case CellOperation::kMatch:
      return requestCell(CellRequest::kMatch, {id, range}), true;
    case CellOperation::kManageStyles:
    case CellOperation::kNewStyle:
      return editStyles(id, range, CellOperation(code) == CellOperation::kNewStyle), true;
    case CellOperation::kSum:
    case CellOperation::kAverage:
    case CellOperation::kCount:
    case CellOperation::kCell:
    case CellOperation::kFormula:
      return requestCell(CellRequest::kFormula,
                         {id, range, -1, false, false, functions[code - int(CellOperation::kSum)]}),
             true;
    case CellOperation::kSaveAsStyle:
      return saveAsCellStyle(id, range), true;
    default:
      return false;
  }
}
