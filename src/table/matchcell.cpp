// MATCHCELL: other cells look like the one picked first. What they hold stays.
#include "app/command.h"
#include "core/variables.h"
#include "prompts/prompts.h"
#include "prompts/refusals.h"
#include "table/cell_editing.h"
#include "table/cell_requests.h"
#include "windows/resources.h"

namespace {

constexpr Text askSource{27435, L"选择源单元: "}, askTarget{27436, L"\n选择目标单元: "};

class CKvMatchCellCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"matchcellcmd"; }
  int execute() override;
};

// What a cell looks like beyond its own table: taken out, because both may lie in one.
struct Look {
  OdString style;
  CellFormat own;
  std::vector<TableContent> contents;
  int state = 0;
};

// A lock that the target has already stays; one of the source joins it.
int mergedLocks(int target, int source) {
  constexpr int content = OdDbTable::kContentLocked | OdDbTable::kContentReadOnly;
  constexpr int format = OdDbTable::kFormatLocked | OdDbTable::kFormatReadOnly;
  if (!target) return source;
  if (target & format) return source & content ? target | OdDbTable::kContentLocked : target;
  return (target & content) && (source & format) ? target | OdDbTable::kFormatLocked : target;
}

void matchCell(const Look& look, OdDbTable& table, int row, int column) {
  if (table.isFormatEditable(row, column)) {
    constexpr int copied = CellFormat::kTextHeight | CellFormat::kTextStyle | CellFormat::kColor |
                           CellFormat::kRotation | CellFormat::kAlignment | CellFormat::kBackground;
    CellFormat own = look.own;
    own.own &= copied;
    for (GridLine& line : own.lines) line.own = 0;
    std::vector<TableContent> contents = table.contents(row, column);
    if (look.contents.size() > 1 && contents.size() > 1) {
      own.own |= look.own.own & (CellFormat::kHorizontalSpacing | CellFormat::kVerticalSpacing | CellFormat::kLayout);
    }
    table.setCellStyle(row, column, look.style);
    table.setFormat(row, column, own);
    bool isChanged = false;
    for (size_t k = 0; k < std::min(contents.size(), look.contents.size()); ++k) {
      const TableContent& source = look.contents[k];
      if (source.type != TableContent::kBlock || contents[k].type != TableContent::kBlock) continue;
      if (source.fitsCell && !contents[k].fitsCell) contents[k].fitsCell = isChanged = true;
    }
    if (isChanged) table.setContents(row, column, std::move(contents));
  }
  table.setCellState(row, column, mergedLocks(table.cellState(row, column), look.state));
}

int CKvMatchCellCmd::execute() {
  std::optional<CellRequest> request = takeCellRequest(CellRequest::kMatch);
  saveSysVar(L"OSMODE");
  lmutads::setVar(L"OSMODE", 0);
  PickedCell source, target;
  OdGePoint3d point;
  if (request && request->range.isOne()) {
    source = {request->table, request->range.top, request->range.left};
  } else {
    kvedInitGet(0);
    if (askPoint(askSource, point) != RTNORM || !takeCellUnder(point, source)) return RTNORM;
  }
  Look look;
  {
    auto table = open<OdDbTable>(source.table);
    if (!table) return RTNORM;
    look = {table->cellStyleInForce(source.row, source.column), table->ownFormat(source.row, source.column),
            table->contents(source.row, source.column), table->cellState(source.row, source.column)};
  }
  while (true) {
    kvedInitGet(0);
    if (askPoint(askTarget, point) != RTNORM || !takeCellUnder(point, target)) return RTNORM;
    if (refuseLocked(target.table)) continue;
    auto table = open<OdDbTable>(target.table, OdDb::kForWrite);
    if (!table) return RTNORM;
    if (target == source) continue;
    const CellRange range = table->mergedRange(target.row, target.column);
    if (table->isContentEditable(range.top, range.left)) table->unmergeCells(range.top, range.left);
    for (int row = range.top; row <= range.bottom; ++row) {
      for (int column = range.left; column <= range.right; ++column) matchCell(look, *table, row, column);
    }
  }
}

ANNOUNCE_COMMAND(CKvMatchCellCmd);

}  // namespace
