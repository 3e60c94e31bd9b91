// TABLEDIT: the text of the cell under a point.
#include "app/command.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/document.h"
#include "prompts/prompts.h"
#include "table/cell_editing.h"
#include "tables/table.h"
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
  OdDbObjectId picked;
  int row = 0, column = 0;
  if (auto space = open<OdDbBlockTableRecord>(curDatabase()->currentSpaceId())) {
    for (OdDbObjectId id : space->newIterator()) {
      int r, c;
      auto table = open<OdDbTable>(id);
      if (table && table->cellAt(point, r, c)) picked = id, row = r, column = c;  // the last is on top
    }
  }
  return picked ? editCellText(picked, row, column) : RTCAN;
}

ANNOUNCE_COMMAND(CKvTableditCmd);

}  // namespace
