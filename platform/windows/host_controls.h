// Small application controls: edits for distances and angles, picture buttons, flat buttons, and a placeholder for
// empty lists.
#pragma once
#include "windows/controls.h"
#include "windows/list_view.h"

class CPwUiEdit : public CEdit {
 public:
  enum StyleMask { kText = 0, kNumber = 4, kAngle = 8 };
  void SetStyleMask(int mask) { mask_ = mask; }
  // Reformats a number in the drawing's units, with enough digits to read back the same value. Other text is unchanged.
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

// A button that finds its picture by its caption, e.g. "IDB_ARRAY_PICK" or "Select objects". In a layout file: button …
// picture.
class CPwUiBitmapButton : public CButton {
 public:
  void AutoLoad() const;
  void Reload() const { AutoLoad(); }  // call after the caption has changed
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

// Placeholder shown instead of an empty list: heading, title and text.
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
