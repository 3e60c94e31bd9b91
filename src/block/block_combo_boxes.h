// Combo boxes for the blocks in style dialogs. Choosing an entry creates its block in the drawing at once.
#pragma once
#include "windows/property_combo_boxes.h"

class CKvUiCmdArrowHeadComboBox : public CKvUiArrowHeadComboBox {
 public:
  CKvUiCmdArrowHeadComboBox();

  // Selects the entry of a block; "" is the closed filled arrowhead. Returns -1 if a new entry had to be added.
  int selectArrowByName(std::wstring_view blockName);
  OdDbObjectId selectedArrowBlockId() const;  // null for the closed filled arrowhead
  void addOtherItem();                        // adds the entry for user blocks, if the list lacks it, and selects it

  // For the Properties palette: a user block is applied to the selected objects and not added to the list.
  void setPaletteMode(std::function<void(const CString& block)> useBlock) { useInPalette_ = std::move(useBlock); }

 protected:
  bool OnSelectOther(int item, int code, int& newIndex) override;

 private:
  std::function<void(const CString&)> useInPalette_;
};

class CKvUiCmdPredefBlockCombo : public CKvUiPredefBlockComboBox {
 public:
  CKvUiCmdPredefBlockCombo();

  int selectBlock(std::wstring_view blockName);  // -1 if a new entry had to be added
  OdDbObjectId selectedBlockId() const;

 private:
  void chosen();
  void chooseUserBlock();

  int lastPredefBlock_ = 0;
};
