// CTreeCtrl: a tree of items that can be expanded.
#pragma once
#include "windows/cwnd.h"
#include "windows/image_list.h"

class CEdit;

enum : int { TVN_ITEMCHANGED = -419 };  // sent when the user has changed a check box

class CTreeCtrl : public CWnd {
 public:
  // Inserts after `after`, or at the end of the parent's children. Null parent: top level.
  HTREEITEM InsertItem(std::wstring_view text, HTREEITEM parent = nullptr, HTREEITEM after = nullptr) const;
  void DeleteItem(HTREEITEM item) const;
  void DeleteAllItems() const;
  int GetCount() const;

  HTREEITEM GetRootItem() const;  // first top-level item
  HTREEITEM GetChildItem(HTREEITEM item) const;
  HTREEITEM GetNextSiblingItem(HTREEITEM item) const;
  HTREEITEM GetParentItem(HTREEITEM item) const;

  OdString GetItemText(HTREEITEM item) const;
  void SetItemText(HTREEITEM item, std::wstring_view text) const;
  LPARAM GetItemData(HTREEITEM item) const;
  void SetItemData(HTREEITEM item, LPARAM data) const;
  void SetItemImage(HTREEITEM item, int image, int selectedImage = -1) const;
  void SetItemBold(HTREEITEM item, bool on = true) const;
  bool GetCheck(HTREEITEM item) const;
  void SetCheck(HTREEITEM item, bool on = true) const;
  void SetCheckable(HTREEITEM item, bool on) const;  // whether the item has a check box, in a tree with check boxes

  void Expand(HTREEITEM item, bool on = true) const;
  bool IsExpanded(HTREEITEM item) const;
  HTREEITEM GetSelectedItem() const;
  std::vector<HTREEITEM> GetSelectedItems() const;
  void SelectItem(HTREEITEM item) const;  // sends TVN_SELCHANGED if the selection changes
  void EnsureVisible(HTREEITEM item) const;
  HTREEITEM HitTest(CPoint point) const;
  CRect GetItemRect(HTREEITEM item) const;
  void SortChildren(HTREEITEM parent) const;  // by text
  CEdit* EditLabel(HTREEITEM item) const;
  void SetImageList(const CImageList& images) const;
};

// Where a dragged item would be dropped, relative to another item. Without an item no mark is shown.
struct InsertMark {
  enum Where { kBefore, kAfter, kInto };
  HTREEITEM item = nullptr;
  Where where = kBefore;
};
void ShowInsertMark(const CTreeCtrl& tree, const InsertMark& mark);
// Scrolls by one row while the mouse is near the upper or lower edge.
void ScrollNearEdge(const CTreeCtrl& tree, CPoint mouse);
