// A combo box that shows an entry whole while the mouse is on it when the box is too narrow, or a tip of its own.
// Entries may be disabled, and the list may open to the left. In its layout file it is "drawn".
#pragma once
#include "windows/controls.h"

class CPwUiTextTip;

class CLMTipComboBox : public CComboBox {
 public:
  CLMTipComboBox();
  ~CLMTipComboBox() override;

  bool setItemTip(int index, const wchar_t* text);  // null: none any more
  bool setItemDisabled(int index, bool keep);       // one that is disabled already is enabled again, unless kept
  enum DropAlign { kLeftEdges, kRightEdges, kCentered };
  void setDropAlign(int align) { dropAlign_ = align; }
  static void setTipDisplayTime(int milliseconds) { tipDisplayTime = milliseconds; }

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
  std::vector<int> disabledItems_;
  std::map<int, CString> tipTexts_;
  std::unique_ptr<List> list_;
  std::unique_ptr<Field> field_;
  std::unique_ptr<CPwUiTextTip> tip_;
};
