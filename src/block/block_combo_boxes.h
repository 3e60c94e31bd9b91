// Lists of blocks in dialogs of styles: what is chosen in them gets its block in the drawing at once.
#pragma once
#include "windows/property_combo_boxes.h"

class CKvUiCmdArrowHeadComboBox : public CKvUiArrowHeadComboBox {
 public:
  CKvUiCmdArrowHeadComboBox();

  // Selects the entry of a block, "" = closed and filled. -1: it had none and got one.
  int selectArrowByName(std::wstring_view blockName);
  OdDbObjectId selectedArrowBlockId() const;  // null for the closed and filled one

  // In the Properties palette a block of the user goes to the selected objects instead of the list.
  void setPaletteMode(std::function<void(const CString& block)> useBlock) { useInPalette_ = std::move(useBlock); }

 protected:
  bool OnSelectOther(int item, int code, int& newIndex) override;

 private:
  std::function<void(const CString&)> useInPalette_;
};

class CKvUiCmdPredefBlockCombo : public CKvUiPredefBlockComboBox {
 public:
  CKvUiCmdPredefBlockCombo();

  int selectBlock(std::wstring_view blockName);  // -1: it had no entry and got one
  OdDbObjectId selectedBlockId() const;

 private:
  void chosen();
  void chooseUserBlock();

  int lastPredefBlock_ = 0;
};
