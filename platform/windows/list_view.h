// CListCtrl: tables with columns and headings. Rows and columns are counted from 0.
//
//   list.AddColumn(L"Name", 130);
//   list.AddColumn(L"Size", 80, LVCFMT_RIGHT);
//   for (const File& file : files) list.AddRow({file.name, fileSizeText(file.size)});
//
// A column that is read, changed or compared later gets a name: enum Column { kName, kSize }, in the order above.
#pragma once
#include "windows/cwnd.h"
#include "windows/image_list.h"

enum ColumnFormat : int { LVCFMT_LEFT = 0, LVCFMT_RIGHT = 1, LVCFMT_CENTER = 2 };
// Fit to the rows, or also to the heading.
enum ColumnWidth : int { LVSCW_AUTOSIZE = -1, LVSCW_AUTOSIZE_USEHEADER = -2 };

class CEdit;

class CHeaderCtrl : public CWnd {
 public:
  int GetItemCount() const;
  void SetSortArrow(int column, int direction) const;  // 1 up, -1 down, 0 none
  CRect GetItemRect(int column) const;
};

class CListCtrl : public CWnd {
 public:
  int AddColumn(std::wstring_view heading, int width = 100, int format = LVCFMT_LEFT) const;
  void DeleteColumn(int column) const;
  int GetColumnCount() const;
  OdString GetColumnText(int column) const;
  void SetColumnText(int column, std::wstring_view heading) const;
  int GetColumnWidth(int column) const;
  void SetColumnWidth(int column, int width) const;
  CHeaderCtrl& GetHeaderCtrl() const;

  // Adds a row at the end and returns its number. The image is shown in the first column.
  int AddRow(std::vector<OdString> texts, LPARAM data = 0, int image = -1) const;
  void SetRow(int row, std::vector<OdString> texts) const;  // replaces the texts of all columns
  int InsertItem(int row, std::wstring_view text) const;    // `text` is for the first column
  bool DeleteItem(int row) const;
  void DeleteAllItems() const;
  int GetItemCount() const;
  OdString GetItemText(int row, int column = 0) const;
  void SetItemText(int row, int column, std::wstring_view text) const;
  LPARAM GetItemData(int row) const;
  void SetItemData(int row, LPARAM data) const;
  void SetItemImage(int row, int column, int image) const;
  int GetItemImage(int row, int column = 0) const;
  UINT GetItemState(int row, UINT mask) const;
  void SetItemState(int row, UINT state, UINT mask) const;  // row -1: all rows
  bool GetCheck(int row) const;
  void SetCheck(int row, bool on = true) const;

  int GetNextItem(int after, UINT state) const;  // next row with one of these LVIS_… states, or -1
  int GetSelectedRow() const { return GetNextItem(-1, LVIS_SELECTED); }  // the first one, or -1
  void SelectRow(int row) const;                                         // with the focus, and scrolls to it
  std::vector<int> GetSelectedItems() const;
  int GetSelectedCount() const;
  int GetSelectionMark() const;
  void SetSelectionMark(int row) const;
  int FindItem(std::wstring_view text, int after = -1) const;  // compares the first column's whole text, ignoring case
  int FindItemData(LPARAM data) const;
  // `before` is called with the item data of two rows and returns whether the first one precedes the second.
  void SortItems(const std::function<bool(LPARAM, LPARAM)>& before) const;
  // `before` is called with row numbers from before the sort.
  void SortItemsByRow(const std::function<bool(int, int)>& before) const;

  int HitTest(CPoint point, int* column = nullptr) const;  // -1 if there is no row
  CRect GetItemRect(int row) const;
  CRect GetSubItemRect(int row, int column) const;
  void EnsureVisible(int row) const;
  int GetTopIndex() const;
  int GetStringWidth(std::wstring_view text) const;

  CEdit* EditLabel(int row) const;  // null if a handler refused
  CEdit* GetEditControl() const;
  void SetExtendedStyle(DWORD style) const;
  void SetImageList(const CImageList& images) const;
  void SetRowHeight(int height) const;
};

// For very many rows, whose texts are computed only when they are visible: replaces all rows. `textsOf` is called
// whenever a row is drawn, until the list is refilled.
void showRows(const CListCtrl& list, int count, std::function<std::vector<OdString>(int row)> textsOf);
