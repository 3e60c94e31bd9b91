// A combo box with tooltips for its entries: custom ones, or the full text of entries that are cut off. Entries can be
// disabled, and the list can be aligned to the right. In the layout file it must be "drawn".
#pragma once
#include "windows/controls.h"

class CPwUiTextTip;

class CLMTipComboBox : public CComboBox {
 public:
  CLMTipComboBox();
  ~CLMTipComboBox() override;

  bool setItemTip(int index, const wchar_t* text);  // null removes the tip
  bool setItemDisabled(int index, bool keep);       // without `keep`, a disabled entry is enabled again
  enum DropAlign { kLeftEdges, kRightEdges, kCentered };
  void setDropAlign(int align) { dropAlign_ = align; }
  void setShowTips(bool on) { showTips_ = on; }
  static void setTipDisplayTime(int milliseconds) { tipDisplayTime = milliseconds; }
  static int getTipDisplayTime() { return tipDisplayTime; }

  OdString GetToolTip(CPoint point) const override;

 protected:
  void PreSubclassWindow() override;
  void DrawItem(const DRAWITEMSTRUCT& item) override;
  void OnMouseMove(UINT keys, CPoint point) override;
  void OnMouseHover(CPoint point) override;
  void OnMouseLeave() override;
  BOOL OnMouseWheel(int delta, CPoint point) override;

 private:
  class List;
  class Field;
  bool isDisabled(int index) const;
  CRect fieldRect() const;
  void alignDropList() const;

  static int tipDisplayTime;
  int dropAlign_ = kLeftEdges;
  bool showTips_ = true;
  std::vector<int> disabledItems_;
  std::map<int, CString> tipTexts_;
  std::unique_ptr<List> list_;
  std::unique_ptr<Field> field_;
  std::unique_ptr<CPwUiTextTip> tip_;
};
