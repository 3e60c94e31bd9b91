// Toolbar for the selected cells of a table: menus with everything that commands can do with them.
#pragma once
#include "tables/table.h"
#include "windows/controls.h"

class CellBar final : public CWnd {
 public:
  CellBar();
  ~CellBar() override { DestroyWindow(); }
  void show(OdDbObjectId table, const CellRange& cells, const CRect& place);  // `place` on the screen

 private:
  void OnPaint() override;
  void offer(int menu);

  OdDbObjectId table_;
  CellRange cells_;
  std::vector<std::unique_ptr<CButton>> buttons_;
};
