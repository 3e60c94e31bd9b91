// Lists with columns. Rows are counted from 0, and so are columns.
#pragma once
#include "windows/cwnd.h"
#include "windows/image_list.h"

enum ColumnFormat : int { LVCFMT_LEFT = 0, LVCFMT_RIGHT = 1, LVCFMT_CENTER = 2 };
enum ColumnWidth : int { LVSCW_AUTOSIZE = -1, LVSCW_AUTOSIZE_USEHEADER = -2 };  // to the rows; also to the heading

class CEdit;

class CHeaderCtrl : public CWnd {
 public:
  int GetItemCount() const;
  void SetSortArrow(int column, int direction) const;  // 1 up, -1 down, 0 none
  CRect GetItemRect(int column) const;
};

class CListCtrl : public CWnd {
 public:
  int InsertColumn(int column, std::wstring_view heading, int width = 100, int format = LVCFMT_LEFT) const;
  void DeleteColumn(int column) const;
  int GetColumnCount() const;
  OdString GetColumnText(int column) const;
  void SetColumnText(int column, std::wstring_view heading) const;
  int GetColumnWidth(int column) const;
  void SetColumnWidth(int column, int width) const;
  CHeaderCtrl& GetHeaderCtrl() const;

  int InsertItem(int row, std::wstring_view text, int image = -1, LPARAM data = 0) const;
  bool DeleteItem(int row) const;
  void DeleteAllItems() const;
  int GetItemCount() const;
  OdString GetItemText(int row, int column) const;
  void SetItemText(int row, int column, std::wstring_view text) const;
  LPARAM GetItemData(int row) const;
  void SetItemData(int row, LPARAM data) const;
  void SetItemImage(int row, int column, int image) const;
  int GetItemImage(int row, int column = 0) const;
  UINT GetItemState(int row, UINT mask) const;
  void SetItemState(int row, UINT state, UINT mask) const;  // row -1 = all
  bool GetCheck(int row) const;
  void SetCheck(int row, bool on = true) const;

  int GetNextItem(int after, UINT state) const;  // with one of these states (LVIS_…), -1 = none
  std::vector<int> GetSelectedItems() const;
  int GetSelectedCount() const;
  int GetSelectionMark() const;
  void SetSelectionMark(int row) const;
  int FindItem(std::wstring_view text, int after = -1) const;  // whole text of the first column, case ignored
  int FindItemData(LPARAM data) const;
  // before(a, b) gets the data of two rows and tells whether the first comes earlier.
  void SortItems(const std::function<bool(LPARAM, LPARAM)>& before) const;
  void SortItemsByRow(const std::function<bool(int, int)>& before) const;  // the rows as they stood

  int HitTest(CPoint point, int* column = nullptr) const;  // -1 off the rows
  CRect GetItemRect(int row) const;
  CRect GetSubItemRect(int row, int column) const;
  void EnsureVisible(int row) const;
  int GetTopIndex() const;
  int GetStringWidth(std::wstring_view text) const;

  CEdit* EditLabel(int row) const;  // null when a handler refused
  CEdit* GetEditControl() const;
  void SetExtendedStyle(DWORD style) const;
  DWORD GetExtendedStyle() const;
  void SetImageList(const CImageList& images) const;
  void SetRowHeight(int height) const;
};
