// Selects cells of the selected table with the mouse and the keyboard, as in a spreadsheet. Palettes work on the same
// cells (tables/selected_cells.h).
#pragma once
#include "cell_bar.h"
#include "services/host_services.h"
#include "tables/table.h"

class CDC;
struct MSG;

class CellSelection final : public TableSelectionUi {
 public:
  CellSelection();
  ~CellSelection() override;

  bool press(const OdGePoint3d& point);  // in UCS; false if the click isn't meant for a cell
  void drag(CPoint pixel);
  void release() { isDragging_ = false; }
  bool takeKey(const MSG& key);
  void follow();  // shows, moves and hides the toolbar
  void paint(CDC& dc) const;

  void beginRangeSelection(OdDbObjectId table, bool showsToolbar, const CellRange& range) override;
  int beginSelection(OdDbObjectId table, bool showsToolbar, const OdArray<OdGePoint3d>& points) override;
  void endSelection() override;
  bool isSelectionActive() const override { return selectedRange().isGiven(); }
  bool extendSelection(const OdGePoint3d& first, const OdGePoint3d& second) override;
  void setSelectedRange(const CellRange& range, bool tellsPalettes) override;
  void afterEdit() override;
  void setSelectionTable(OdDbObjectId table) override;
  OdDbObjectId selectionTable() const override;
  void clearSelectedCells() override { endSelection(); }
  CellRange selectedRange() const override;

 private:
  struct Cell {
    int row = 0, column = 0;
  };
  static std::optional<Cell> cellAt(const OdDbTable& table, const OdGePoint3d& point);
  static Cell nearestCell(const OdDbTable& table, CPoint pixel);
  void select(OdDbObjectId table, Cell first, Cell last);
  void move(int down, int right, bool extends);
  void edit(const MSG* letter);
  void copy(bool isCut) const;
  void paste() const;
  void clear() const;
  CRect placeOnScreen() const;

  Cell first_, last_;  // the cell where the selection begins, and where the mouse or Shift has taken it
  bool isDragging_ = false, showsToolbar_ = false;
  std::unique_ptr<CellBar> bar_;
};
