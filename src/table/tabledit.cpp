// TABLEDIT: the text of the cell under a point.
#include "app/command.h"
#include "prompts/prompts.h"
#include "table/cell_editing.h"
#include "windows/resources.h"

namespace {

constexpr Text askCell{27118, L"\n拾取表格单元:"};

class CKvTableditCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"Tableditcmd"; }
  int execute() override;
};

int CKvTableditCmd::execute() {
  OdGePoint3d point;
  kvedInitGet(0);
  if (HostStatus status = askPoint(askCell, point); status != RTNORM) return status;
  PickedCell cell;
  return cellUnder(point, cell) ? editCellText(cell.table, cell.row, cell.column) : RTCAN;
}

ANNOUNCE_COMMAND(CKvTableditCmd);

}  // namespace
