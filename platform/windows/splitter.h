// Panes one below the other that share the room of their parent.
#pragma once
#include "windows/dialog.h"

class CSplitterWnd : public CWnd {
 public:
  // Fills the parent; call RecalcLayout when that changes its size.
  bool CreateStatic(CWnd* parent, int id = 1);
  bool AddPane(CDialog& pane, int templateNumber, int height = 0);  // 0: an equal part of what is left
  void SetRowInfo(int row, int height);
  void ShowRow(int row, bool on);
  bool IsRowShown(int row) const { return row >= 0 && row < int(rows_.size()) && rows_[size_t(row)].shown; }
  void RecalcLayout();

 protected:
  void OnSize(UINT type, int width, int height) override;

 private:
  struct Row {
    CDialog* pane;
    int height;
    bool shown = true;
  };
  void placeRows();
  std::vector<Row> rows_;
};
