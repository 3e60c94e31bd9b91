// MATCHCELL: other cells look like the one picked first.
#include "app/command.h"
#include "core/variables.h"
#include "prompts/prompts.h"
#include "prompts/refusals.h"
#include "table/cell_editing.h"
#include "tables/table.h"
#include "windows/resources.h"

namespace {

constexpr Text askSource{27435, L"选择源单元: "}, askTarget{27436, L"\n选择目标单元: "};

class CKvMatchCellCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"matchcellcmd"; }
  int execute() override;
};

int CKvMatchCellCmd::execute() {
  saveSysVar(L"OSMODE");
  lmutads::setVar(L"OSMODE", 0);
  PickedCell source, target;
  OdGePoint3d point;
  kvedInitGet(0);
  if (askPoint(askSource, point) != RTNORM || !cellUnder(point, source)) return RTNORM;
  const TableRowLook look = open<OdDbTable>(source.table)->look(source.row, source.column);
  while (true) {
    kvedInitGet(0);
    if (askPoint(askTarget, point) != RTNORM || !cellUnder(point, target)) return RTNORM;
    if (refuseLocked(target.table)) continue;
    auto table = open<OdDbTable>(target.table, OdDb::kForWrite);
    if (!table) return RTNORM;
    if (target == source) continue;
    const int rows = table->rowsOf(target.row, target.column), columns = table->columnsOf(target.row, target.column);
    table->unmergeCells(target.row, target.column);
    for (int row = target.row; row < target.row + rows; ++row) {
      for (int column = target.column; column < target.column + columns; ++column) table->setLook(row, column, look);
    }
  }
}

ANNOUNCE_COMMAND(CKvMatchCellCmd);

}  // namespace
