// Stacked panes that share the height of their parent window. The user can drag the dividers.
#pragma once
#include "windows/dialog.h"

class CSplitterWnd : public CWnd {
 public:
  bool AddPane(CDialog& pane, int templateNumber, int height = 0);  // height 0: an equal share of the remaining height
  void SetRowInfo(int row, int height);
  int GetRowInfo(int row) const { return rows_.at(size_t(row)).height; }
  void ShowRow(int row, bool on);
  bool IsRowShown(int row) const { return row >= 0 && row < int(rows_.size()) && rows_[size_t(row)].shown; }
  void RecalcLayout();
  std::function<void()> onDragged;  // called while the user drags a divider

 protected:
  void OnSize(UINT type, int width, int height) override;
  LRESULT WindowProc(UINT message, WPARAM w, LPARAM l) override;
  void OnLButtonDown(UINT flags, CPoint at) override;
  void OnMouseMove(UINT flags, CPoint at) override;
  void OnLButtonUp(UINT flags, CPoint at) override;

 private:
  struct Row {
    CDialog* pane;
    int height;
    bool shown = true;
  };
  void placeRows();
  std::vector<Row> rows_;
  int dragged_ = -1;  // row above the dragged divider
};
