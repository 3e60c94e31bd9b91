// Drag and drop in trees: the insertion mark and automatic scrolling.
#pragma once
#include "windows/tree_view.h"

// Drop position relative to an item. Without an item no mark is shown.
struct InsertMark {
  enum Where { kBefore, kAfter, kInto };
  HTREEITEM item = nullptr;
  Where where = kBefore;
};
void ShowInsertMark(const CTreeCtrl& tree, const InsertMark& mark);
// Scrolls by one row while the mouse is near the upper or lower edge.
void ScrollNearEdge(const CTreeCtrl& tree, CPoint mouse);
