#include "table/cell_editing.h"

#include "database/block_record.h"
#include "database/database.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/input.h"
#include "editor/text_editing.h"
#include "prompts/refusals.h"
#include "tables/table.h"
#include "text/object_texts.h"
#include "windows/resources.h"

namespace {

constexpr Text askText{27434, L"\n输入文字: "};

std::vector<OdString> readCells(const OdDbEntity& entity) {
  const auto& table = static_cast<const OdDbTable&>(entity);
  std::vector<OdString> texts;
  for (int row = 0; row < table.numRows(); ++row) {
    for (int column = 0; column < table.numColumns(); ++column) texts.push_back(table.textString(row, column));
  }
  return texts;
}

bool writeCell(OdDbEntity& entity, size_t index, const OdString& text) {
  auto& table = static_cast<OdDbTable&>(entity);
  return table.setTextString(int(index) / table.numColumns(), int(index) % table.numColumns(), text) == eOk;
}

[[maybe_unused]] const bool known = addTextHolder(OdDbTable::desc(), {TextHolder::kTable, true, readCells, writeCell});

}  // namespace

bool cellUnder(const OdGePoint3d& point, PickedCell& cell) {
  bool isFound = false;
  auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId());
  for (OdDbObjectId id : space->newIterator()) {
    int row, column;
    auto table = open<OdDbTable>(id);
    if (table && table->cellAt(point, row, column)) cell = {id, row, column}, isFound = true;
  }
  return isFound;
}

HostStatus editCellText(OdDbObjectId id, int row, int column) {
  if (refuseLocked(id)) return RTCAN;
  OdString text;
  {
    auto table = open<OdDbTable>(id);
    if (!table || table->isBlockCell(row, column)) return RTERROR;
    text = table->textString(row, column);
  }
  if (lmutads::isCalledLispOrArx()) {
    if (kvedGetStringB(true, askText, text, 1023) != RTNORM || text.empty()) return RTCAN;
  } else if (!editTextLines(text)) {
    return RTCAN;
  }
  auto table = open<OdDbTable>(id, OdDb::kForWrite);
  return table && table->setTextString(row, column, text) == eOk ? RTNORM : RTERROR;
}
