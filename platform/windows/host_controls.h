// Small controls of the program's own: edits for distances and angles, buttons with pictures.
#pragma once
#include "windows/controls.h"
#include "windows/list_view.h"

class CPwUiEdit : public CEdit {
 public:
  enum StyleMask { kText = 0, kNumber = 4, kAngle = 8 };
  void SetStyleMask(int mask) { mask_ = mask; }
  // Rewrites a value as the drawing shows it, exact enough to be read back unchanged. Other text stays.
  void Convert() const;

 private:
  int mask_ = kText;
};
using CKvUiEdit = CPwUiEdit;
using CKvUiStringEdit = CPwUiEdit;
struct CKvUiNumericEdit : CPwUiEdit {
  CKvUiNumericEdit() { SetStyleMask(kNumber); }
};
struct CKvUiAngleEdit : CPwUiEdit {
  CKvUiAngleEdit() { SetStyleMask(kAngle); }
};

// A button whose picture follows from its text: "IDB_ARRAY_PICK", "Select objects". In a layout file: button … picture.
class CPwUiBitmapButton : public CButton {
 public:
  void AutoLoad() const;
  void Reload() const { AutoLoad(); }  // after a new text
};
using CPwUiOwnerDrawButton = CPwUiBitmapButton;
using CKvUiBitmapButton = CPwUiBitmapButton;
using CKvUiPickButton = CPwUiBitmapButton;
using CKvUiSelectButton = CPwUiBitmapButton;

// A flat button with a picture.
class CButtonST : public CButton {
 public:
  void SetIcon(const HICON& icon) const { SetBitmap(icon); }
};

// A note that stands where a list has nothing to show: heading, title and text.
class CKvInforCtrl : public CWnd {
 public:
  void SetTexts(std::wstring_view heading, std::wstring_view title, std::wstring_view text);
  bool Create(const CRect& place, CWnd* parent, int id = -1) {
    return CWnd::Create(L"Note", text_, WS_CHILD | WS_VISIBLE, place, parent, id);
  }

 protected:
  void OnPaint() override;

 private:
  OdString heading_, title_, text_;
};

using CPwUiListCtrl = CListCtrl;
using CKvPreviewStatic = CStatic;
