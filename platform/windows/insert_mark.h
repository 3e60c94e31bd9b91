// For things that are dragged over a tree.
#pragma once
#include "windows/tree_view.h"

// Where they would go. Nothing shows without an item.
struct InsertMark {
  enum Where { kBefore, kAfter, kInto };
  HTREEITEM item = nullptr;
  Where where = kBefore;
};
void ShowInsertMark(const CTreeCtrl& tree, const InsertMark& mark);
void ScrollNearEdge(const CTreeCtrl& tree, CPoint mouse);  // by a row, while the mouse rests there
