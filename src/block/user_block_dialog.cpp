#include "block/user_block_dialog.h"

#include "annotation/annotative.h"
#include "block/standard_blocks.h"
#include "database/block_record.h"
#include "database/database.h"
#include "editor/document.h"
#include "prompts/block_names.h"
#include "windows/data_exchange.h"

CKvUserDimArrowsDlg::CKvUserDimArrowsDlg() : CKvUiDialog(342) { SetDialogName(L"dimension_styles_userblock"); }

void CKvUserDimArrowsDlg::DoDataExchange(CDataExchange& dx) { DDX_Control(dx, 1000, blocks_); }

static bool isUserBlock(const OdDbBlockTableRecord& block) {
  return block.isOrdinary() && !getObjectAnnotative(&block) && isNotReservedBlockName(block.getName());
}

BOOL CKvUserDimArrowsDlg::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  LockDialogHeight();
  LockDialogWidth();
  const OdDbDatabase* database = curDatabase();
  const auto table = database ? database->getBlockTable() : Opened<OdDbBlockTable>();
  if (!table) return TRUE;
  for (auto at = table->newIterator(); !at.done(); at.step()) {
    const auto block = open<OdDbBlockTableRecord>(at.objectId());
    if (block && isUserBlock(*block)) blocks_.AddString(block->getName());
  }
  blocks_.SetCurSel(std::max(blocks_.FindStringExact(-1, blockName), 0));
  return TRUE;
}

void CKvUserDimArrowsDlg::OnOK() {
  blockName = blocks_.GetLBText(blocks_.GetCurSel());
  CKvUiDialog::OnOK();
}
