#include "block/block_combo_boxes.h"

#include "block/standard_blocks.h"
#include "block/user_block_dialog.h"
#include "prompts/block_names.h"

// ---- Arrowheads ----

CKvUiCmdArrowHeadComboBox::CKvUiCmdArrowHeadComboBox() {
  SetUseOrigin2(true);
  reflect(CBN_SELCHANGE, [this] {
    createStandardArrowBlock(int(GetCurrentItemCargo()));
    return false;  // also notify the dialog
  });
}

int CKvUiCmdArrowHeadComboBox::selectArrowByName(std::wstring_view blockName) {
  const int known = FindArrowHead(blockName);
  SetCurSel(known >= 0 ? known : AddArrowHeadToMRU(blockName));
  return known;
}

OdDbObjectId CKvUiCmdArrowHeadComboBox::selectedArrowBlockId() const {
  const LPARAM arrow = GetCurrentItemCargo();
  return arrow >= kFirstUserArrow ? findBlockRecordId(GetArrowHeadBlock(GetCurSel()))
                                  : createStandardArrowBlock(int(arrow));
}

void CKvUiCmdArrowHeadComboBox::addOtherItem() {
  if (FindItemByCargo(kOther) < 0) AddString(GetOtherName(), kOther);
  SetCurSel(FindItemByCargo(kOther));
}

bool CKvUiCmdArrowHeadComboBox::OnSelectOther(int, int code, int& newIndex) {
  constexpr int valueShown = 20;  // code for a user block in the palette, which is only displayed
  if (useInPalette_ && code == valueShown) return false;
  CKvUserDimArrowsDlg dialog;
  if (dialog.DoModal() != IDOK || dialog.blockName.empty()) return false;
  if (useInPalette_) {
    useInPalette_(dialog.blockName);
  } else {
    newIndex = AddArrowHeadToMRU(dialog.blockName);
  }
  return true;
}

// ---- Callouts and tags ----

CKvUiCmdPredefBlockCombo::CKvUiCmdPredefBlockCombo() {
  reflect(CBN_SELCHANGE, [this] {
    chosen();
    return false;  // also notify the dialog
  });
}

void CKvUiCmdPredefBlockCombo::chosen() {
  const int block = int(GetCurrentItemCargo());
  if (block == kUserBlock) return chooseUserBlock();
  if (block >= 0 && block < kUserBlock) createPredefBlock((lastPredefBlock_ = block) + 1);
}

void CKvUiCmdPredefBlockCombo::chooseUserBlock() {
  SetCurSel(FindItemByCargo(lastPredefBlock_));  // shown while the dialog is open, and kept if the user cancels
  CKvUserDimArrowsDlg dialog;
  if (dialog.DoModal() == IDOK && !dialog.blockName.empty()) SetCurSel(AddPredefBlockToMRU(dialog.blockName));
}

int CKvUiCmdPredefBlockCombo::selectBlock(std::wstring_view blockName) {
  const auto at = std::ranges::find(predefBlocks, blockName);
  const int count = GetCount();
  const int entry = at == std::end(predefBlocks) ? AddPredefBlockToMRU(blockName) : FindItemByCargo(at - predefBlocks);
  SetCurSel(entry);
  return GetCount() > count ? -1 : entry;
}

OdDbObjectId CKvUiCmdPredefBlockCombo::selectedBlockId() const {
  const int block = int(GetCurrentItemCargo());
  return block > kUserBlock ? findBlockRecordId(GetLBText(GetCurSel())) : createPredefBlock(block + 1);
}
