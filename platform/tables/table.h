// A grid of texts. What it looks like stands in an anonymous block, so that programs without tables show it too; the
// cells keep all that their file said of them, also what isn't used here.
//
//   auto table = std::make_unique<OdDbTable>();
//   table->setGrid({9, 9, 9}, {63.5, 63.5});          // heights from the first row on, widths; all cells empty
//   table->mergeCells(0, 0, 0, 1);
//   table->makeBlock(drawing);                        // then it can be shown and stored
//   table->setTextString(0, 0, L"Parts");             // the row grows with its text
#pragma once
#include "blocks/block_reference.h"
#include "tables/table_style.h"

class OdDbBlockTableRecord;
class OdDbMText;

class OdDbTable : public OdDbBlockReference {
  ODRX_CLASS(OdDbTable, OdDbBlockReference)
 public:
  int numRows() const { return int(heights_.size()); }
  int numColumns() const { return int(widths_.size()); }
  double rowHeight(int row) const { return heights_[size_t(row)]; }
  bool flowsUp() const;  // the first row is the lowest
  double columnWidth(int column) const { return widths_[size_t(column)]; }

  OdResult setGrid(std::vector<double> heights, std::vector<double> widths);  // only while there is no block
  // These refuse a table whose block has more than lines and texts: it comes from elsewhere and can't be drawn anew.
  OdResult mergeCells(int top, int left, int bottom, int right);  // merged ones in the way are split
  // New ones look like another one; merged cells grow and shrink with what they hold.
  OdResult insertRows(int at, int count, int like);
  OdResult insertColumns(int at, int count, int like);
  OdResult deleteRows(int first, int count);  // never all
  OdResult deleteColumns(int first, int count);
  OdResult makeBlock(OdDbDatabase& drawing);

  OdDbObjectId tableStyle() const;
  OdResult setTableStyle(OdDbObjectId style);
  void followStyle();                              // shows what has changed in it
  OdString textString(int row, int column) const;  // with format codes
  OdResult setTextString(int row, int column, const OdString& text);
  bool isBlockCell(int row, int column) const;
  OdString blockNameOf(int row, int column) const;  // of a cell that shows a block

  // How a cell looks: as its row, unless it says otherwise itself.
  OdDbTableStyle::RowKind kindOf(int row) const;
  TableRowLook look(int row, int column) const;
  OdResult setLook(int row, int column, const TableRowLook& look);
  int rowsOf(int row, int column) const;  // that a merged cell covers, from this one on; else 1
  int columnsOf(int row, int column) const;
  OdResult unmergeCells(int row, int column);  // the merged ones that this one is the first of

  // The cell under a point of the world; of merged ones the first.
  bool cellAt(const OdGePoint3d& point, int& row, int& column) const;
  // A text as the cell would show it, in the space of the block.
  std::unique_ptr<OdDbMText> cellText(int row, int column) const;

  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;

 private:
  struct Area {
    double left, top, right, bottom;
    bool holds(const OdGePoint3d& p) const { return p.x >= left && p.x <= right && p.y <= top && p.y >= bottom; }
  };
  using Cell = OdResBufList;  // its groups, in their order
  const Cell* cell(int row, int column) const;
  Cell& cell(int row, int column) { return cells_[size_t(row) * widths_.size() + size_t(column)]; }
  double rowEdge(int row) const;  // the Y of the edge where the row begins
  Area area(int row, int column) const;
  OdGePoint3d inBlock(const OdGePoint3d& world) const;
  bool cellIn(const OdGePoint3d& point, int& row, int& column) const;
  void refreshText(int row, int column);
  void placeText(OdDbMText& text, int row, int column) const;
  struct Merged {
    int top, left, bottom, right;
  };
  std::vector<Merged> takeMerged();  // and splits them
  void merge(const std::vector<Merged>& areas);
  bool canBeDrawnAnew() const;
  void sizeChanged(const std::vector<Merged>& areas);
  void draw(OdDbBlockTableRecord& block) const;
  OdDbObjectId ownBlock();
  void growRow(OdDbBlockTableRecord& block, int row, double by);
  void dropOtherForms();

  OdResBufList head_;  // what stands before the cells, without sizes and direction
  std::vector<double> heights_, widths_;
  std::vector<Cell> cells_;
};
