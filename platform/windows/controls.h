// Wrappers for the standard controls: buttons, static texts, edits, lists, combo boxes, tabs, spins, sliders, progress
// bars. Lists with columns are in windows/list_view.h, trees in windows/tree_view.h.
#pragma once
#include "windows/cwnd.h"

class CButton : public CWnd {
 public:
  int GetCheck() const { return int(SendMessage(BM_GETCHECK)); }
  void SetCheck(int state) const { SendMessage(BM_SETCHECK, WPARAM(state)); }  // 0, 1, or 2 for indeterminate
  void SetButtonStyle(int style) const { SendMessage(BM_SETSTYLE, WPARAM(style), 1); }
  void SetBitmap(const HBITMAP& picture) const;
};

class CStatic : public CWnd {
 public:
  HBITMAP SetBitmap(const HBITMAP& picture) const;  // returns the previous one
  HICON SetIcon(const HICON& icon) const { return SetBitmap(icon); }
};

class CEdit : public CWnd {
 public:
  void SetSel(int from, int to) const;  // (0, -1) selects all, (-1, 0) nothing
  void GetSel(int& from, int& to) const;
  void ReplaceSel(std::wstring_view text, bool undoable = false) const;
  void LimitText(int characters) const;
  void SetReadOnly(bool on = true) const;
  bool GetModify() const { return SendMessage(EM_GETMODIFY); }
  void SetModify(bool on = true) const { SendMessage(EM_SETMODIFY, on); }
  bool Undo() const;
  void Cut() const { SendMessage(WM_CUT); }
  void Copy() const { SendMessage(WM_COPY); }
  void Paste() const { SendMessage(WM_PASTE); }
  void Clear() const { SendMessage(WM_CLEAR); }
};

// A list of entries, each with a text and a value for the program. Errors return LB_ERR.
class CListBox : public CWnd {
 public:
  int AddString(std::wstring_view text, LPARAM data = 0) const;
  int InsertString(int index, std::wstring_view text, LPARAM data = 0) const;  // -1 = the end
  // Returns the number of remaining entries.
  int DeleteString(int index) const;
  void ResetContent() const;
  int GetCount() const;
  int GetCurSel() const;
  int SetCurSel(int index) const;  // -1 = none
  bool GetSel(int index) const;
  int SetSel(int index, bool on = true) const;  // -1 = all
  int GetSelCount() const;
  std::vector<int> GetSelItems() const;  // ascending
  int GetCaretIndex() const;
  void SetCaretIndex(int index) const;
  OdString GetText(int index) const;
  LPARAM GetItemData(int index) const;
  int SetItemData(int index, LPARAM data) const;
  int FindString(int after, std::wstring_view start) const;
  int FindStringExact(int after, std::wstring_view text) const;
  CRect GetItemRect(int index) const;
  int ItemFromPoint(CPoint point) const;  // -1 if there is no entry
  void SetTabStops(int dialogUnits) const;
  void SetPicture(int index, const HBITMAP& picture) const;  // picture in front of the text
};

class CCheckListBox : public CListBox {
 public:
  void SetCheck(int index, int state) const;
  int GetCheck(int index) const;

 protected:
  void PreSubclassWindow() override;
};

class CComboBox : public CWnd {
 public:
  int AddString(std::wstring_view text, LPARAM data = 0) const;
  int InsertString(int index, std::wstring_view text, LPARAM data = 0) const;  // -1 = the end
  int DeleteString(int index) const;
  void ResetContent() const;
  int GetCount() const;
  int GetCurSel() const;
  int SetCurSel(int index) const;  // -1 deselects and empties the edit field
  OdString GetLBText(int index) const;
  LPARAM GetItemData(int index) const;
  int SetItemData(int index, LPARAM data) const;
  int FindString(int after, std::wstring_view start) const;
  int FindStringExact(int after, std::wstring_view text) const;
  int SelectString(int after, std::wstring_view start) const;
  void LimitText(int characters) const;
  void SetEditSel(int from, int to) const;
  bool GetDroppedState() const;
  void ShowDropDown(bool on = true) const;
  void SetDroppedWidth(int width) const;
  int GetDroppedWidth() const;
  // The windows inside the combo box; the program may subclass them.
  CEdit& edit() const;     // has no window in a plain drop-down list
  CListBox& list() const;  // the list that drops down
  void SetPicture(int index, const HBITMAP& picture, int indent = 0) const;
};
using CComboBoxEx = CComboBox;
// Draws a line above this entry, to set off commands such as "Browse..." at the end of the list.
void addSeparatorAbove(const CComboBox& list, int index);

class CTabCtrl : public CWnd {
 public:
  // Sent to the tab control itself, between TCN_SELCHANGING and TCN_SELCHANGE of its parent.
  // kPageLeaving: return TRUE to stay on the page.
  enum PageMessage : UINT { kPageLeaving = 0x7F01, kPageShown = 0x7F02 };

  int InsertItem(int index, std::wstring_view text, LPARAM data = 0) const;
  using CWnd::DeleteItem;
  void DeleteItem(int index) const;
  void DeleteAllItems() const;
  int GetItemCount() const;
  int GetCurSel() const;
  int SetCurSel(int index) const;  // returns the previous page; sends no notification
  OdString GetItemText(int index) const;
  void SetItemText(int index, std::wstring_view text) const;
  LPARAM GetItemData(int index) const;
  CRect GetDisplayRect() const;  // area for the pages, in client coordinates
};

class CSpinButtonCtrl : public CWnd {
 public:
  void SetBuddy(CWnd* edit) const;
  void SetRange(int low, int high) const;
  void GetRange(int& low, int& high) const;
  int SetPos(int position) const;
  int GetPos() const;
};

class CSliderCtrl : public CWnd {
 public:
  void SetRange(int low, int high) const;
  int GetRangeMin() const;
  int GetRangeMax() const;
  void SetPos(int position) const;
  int GetPos() const;
  void SetLineSize(int step) const;
  int GetLineSize() const;
  void SetPageSize(int step) const;
  void SetTicFreq(int distance) const;
};

class CScrollBar : public CWnd {
 public:
  void SetScrollRange(int low, int high) const;
  void SetScrollPage(int page) const;
  int SetScrollPos(int position) const;
};

class CProgressCtrl : public CWnd {
 public:
  void SetRange(int low, int high) const;
  int SetPos(int position) const;
  int GetPos() const;
};

// An edit with partly bold text.
class CRichEditCtrl : public CEdit {
 public:
};
