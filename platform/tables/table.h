// A grid of cells with values, formulas and blocks. An anonymous block holds its graphics, so that programs that don't
// know tables can show it.
//
//   auto table = std::make_unique<OdDbTable>();
//   table->setGrid({9, 9, 9}, {63.5, 63.5});    // row heights from the first row on, column widths
//   table->mergeCells(0, 0, 0, 1);
//   table->makeBlock(drawing);                  // required before it can be drawn and stored
//   table->setTextString(0, 0, L"Parts");       // the row grows with its text
//   table->setValue(1, 0, OdValue(12.5));
//   table->setField(2, 0, {L"%<\\AcExpr (A2*2)>%"});  // evaluated when a cell changes
//
// The block is updated when a table in the drawing is closed.
#pragma once
#include <unordered_set>

#include "blocks/block_reference.h"
#include "database/follow_up.h"
#include "tables/field_text.h"
#include "tables/table_breaks.h"
#include "tables/table_style.h"

class OdDbBlockTableRecord;
class OdDbMText;
struct FieldResult;

struct CellRange {
  int top = -1, left = -1, bottom = -1, right = -1;  // -1: not set
  bool isGiven() const { return top >= 0 && left >= 0 && bottom >= top && right >= left; }
  bool isOne() const { return top == bottom && left == right; }
  bool has(int row, int column) const { return row >= top && row <= bottom && column >= left && column <= right; }
  bool meets(const CellRange& o) const {
    return top <= o.bottom && bottom >= o.top && left <= o.right && right >= o.left;
  }
  bool operator==(const CellRange&) const = default;
};

// One of the contents of a cell.
struct TableContent {
  enum Type : int { kNothing = 0, kValue = 1, kField = 2, kBlock = 4 };
  Type type = kValue;
  OdValue value;   // last result of a field
  OdString shown;  // the formatted value, with format codes
  OdString whole;  // the text before long words were broken to fit the cell; empty if none were
  FieldText field;
  OdString problem;  // error message of the field
  OdDbObjectId block;
  double scale = 1, rotation = 0;                             // for a block
  bool fitsCell = true;                                       // the block is scaled to fit the cell
  std::vector<std::pair<OdDbObjectId, OdString>> attributes;  // definitions and values
  // Format that differs from that of the cell; null if there is none.
  std::shared_ptr<const CellFormat> own;
  bool operator==(const TableContent&) const = default;
};
OdString plainText(const std::vector<TableContent>& contents);  // without format codes and without breaks in long words

class OdDbTable : public OdDbBlockReference, public Follower {
  ODRX_CLASS(OdDbTable, OdDbBlockReference)
 public:
  static constexpr wchar_t kContentMark[] = L"Table";

  int numRows() const { return int(heights_.size()); }
  int numColumns() const { return int(widths_.size()); }
  double rowHeight(int row) const { return heights_[size_t(row)]; }
  double columnWidth(int column) const { return widths_[size_t(column)]; }
  double width() const;
  double height() const;
  OdResult setRowHeight(int row, double height);  // at least the height that its contents need
  OdResult setColumnWidth(int column, double width);
  bool flowsUp() const;  // the first row is at the bottom
  OdResult setFlowsUp(bool up);
  const TableBreaks& breaks() const { return breaks_; }
  OdResult setBreaks(TableBreaks breaks);

  OdResult setGrid(std::vector<double> heights, std::vector<double> widths);  // fails once the table has a block
  OdResult makeBlock(OdDbDatabase& drawing);
  // New rows and columns copy the format of `like`. Merged cells around them grow and shrink.
  OdResult insertRows(int at, int count, int like);
  OdResult insertColumns(int at, int count, int like);
  OdResult deleteRows(int first, int count);  // fails for all rows
  OdResult deleteColumns(int first, int count);
  // Keeps the contents of the first cell that has any. Merged cells that overlap the range are split first.
  OdResult mergeCells(int top, int left, int bottom, int right);
  OdResult unmergeCells(int row, int column);        // splits the merged cell that contains this one
  CellRange mergedRange(int row, int column) const;  // only the cell itself if it isn't merged
  bool isMerged(int row, int column) const { return !mergedRange(row, column).isOne(); }
  bool isCovered(int row, int column) const;  // hidden by the first cell of a merged range

  // Contents. Most cells have none or one; k is the index, from 0.
  const std::vector<TableContent>& contents(int row, int column) const;
  bool isEmpty(int row, int column) const;
  OdResult setContents(int row, int column, std::vector<TableContent> contents);
  OdString textString(int row, int column, int k = 0) const;  // as shown, with format codes; empty for a block
  std::vector<std::vector<OdString>> shownTexts() const;      // of all cells, topmost row first; no format codes
  OdResult setTextString(int row, int column, const OdString& text);  // replaces a value or field; fails for a block
  OdResult setShownText(int row, int column, const OdString& text);   // reads it as the cell shows its values
  OdValue value(int row, int column, int k = 0) const;
  OdResult setValue(int row, int column, const OdValue& value);
  using OdDbObject::setField;
  OdResult setField(int row, int column, const FieldText& field);
  bool isBlockCell(int row, int column) const;

  // Format of a cell: its cell style plus its own overrides.
  CellFormat format(int row, int column) const;         // complete format
  CellFormat format(int row, int column, int k) const;  // format of one content
  CellFormat ownFormat(int row, int column) const;
  OdResult setFormat(int row, int column, const CellFormat& format);     // adds the values that are set in `format`
  OdResult setOwnFormat(int row, int column, const CellFormat& format);  // replaces all own values of the cell
  // Also converts the values that can be of this type and updates the text.
  OdResult setDataFormat(int row, int column, OdValue::DataType type, OdValue::UnitType unit, const OdString& format);
  GridLine gridLine(int row, int column, CellEdge edge) const;
  // Also sets the edge of the neighbouring cell.
  OdResult setGridLine(int row, int column, CellEdge edge, const GridLine& line);

  // Row or column -1 means the whole column or row. A cell without its own style uses that of its row, then of its
  // column.
  OdString cellStyle(int row, int column) const;  // only the cell's own style; for a row never empty
  OdString cellStyleInForce(int row, int column) const;
  OdResult setCellStyle(int row, int column, const OdString& name);
  OdDbObjectId tableStyle() const { return style_; }
  OdResult setTableStyle(OdDbObjectId style);
  // Updates the table after its style has changed. A scaled table keeps its scale.
  void followStyle(const OdDbTableStyle& before, const OdDbTableStyle& now);
  void takeLooksOf(const OdDbTableStyle& style);  // copies the formats into the cells, for a style that isn't stored

  enum State { kContentLocked = 1, kContentReadOnly = 2, kFormatLocked = 0x10, kFormatReadOnly = 0x20 };
  int cellState(int row, int column) const;
  OdResult setCellState(int row, int column, int state);
  bool isContentEditable(int row, int column) const { return !(cellState(row, column) & 3); }
  bool isFormatEditable(int row, int column) const { return !(cellState(row, column) & 0x30); }

  // Links to external data. The caller fills the cells of a linked range.
  bool isLinked(int row, int column) const { return getDataLinkRange(row, column).isGiven(); }
  OdDbObjectId getDataLink(int row, int column) const;
  CellRange getDataLinkRange(int row, int column) const;
  // Replaces overlapping links. The checksum shows whether the source has changed since it was read.
  OdResult setDataLink(const CellRange& range, OdDbObjectId link, const OdString& checksum = {});
  OdString linkChecksum(int row, int column) const;
  OdResult removeDataLink(int row, int column);
  void moveInAllFormulas(const FieldText::Mover& move);  // in all formulas of the drawing that refer to this table

  // Finds the cell under a point in world coordinates, seen in the given direction. For merged cells, returns the
  // first.
  bool cellAt(const OdGePoint3d& point, const OdGeVector3d& sight, int& row, int& column) const;
  // Top left, top right, bottom left, bottom right in world coordinates; for merged cells of the whole range.
  OdResult getCellExtents(int row, int column, OdGePoint3dArray& corners) const;
  // The text as the cell shows it, in block coordinates.
  std::unique_ptr<OdDbMText> cellText(int row, int column, int k = 0) const;
  // An empty text in world coordinates, placed where the cell would show one.
  std::unique_ptr<OdDbMText> emptyText(int row, int column) const;

  void generateLayout();  // fits row heights to their contents; rows that had grown also shrink
  // Also those that depend on other objects. `sheet` is the layout for a table within a block.
  void evaluateFields(OdDbObjectId sheet = {});
  // Updates fields about the drawing and the formulas that depend on them.
  void updateFields(FieldMoment moment, OdDbObjectId sheet);
  FieldResult evaluate(int row, int column, const FieldText& field);  // result that the field would have in this cell
  void followUp() override { evaluateFields(); }

  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  // Also stores the original heights of rows that have grown.
  OdResBufList xData(const OdString& application = {}) const override;
  OdResult setXData(const OdResBufList& data) override;

  // All contents in the form that other programs store in an object of its own, optionally with subclass markers.
  OdResBufList contentGroups(bool withMarkers) const;
  bool readContents(const OdResBufList& groups);  // also sets the size of an empty table; false: wrong size
  // Reads the second form (tables/compatibility_data.h). `taken` contains the objects that other tables have used,
  // since each belongs to one table or cell only.
  void readCompatibilityData(std::unordered_set<const void*>& taken);
  void writeCompatibilityData(bool always);

 protected:
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  void describe(Facts& facts) const override;
  void subAppended() override;
  void subErase(bool erasing) override;
  void subClose() override;
  void modified(const OdDbObject* notifier) override;
  void erased(const OdDbObject* notifier, bool erasing) override;

 private:
  struct Cell {
    std::vector<TableContent> contents;
    // Null: no overrides; shared between copies, so replace it and never change it.
    std::shared_ptr<const CellFormat> own;
    OdString style;
    int state = 0;
    int rows = 1, columns = 1, up = 0, left = 0;  // for merged cells: size of the range and offset of its first cell
    double needs = -1;                            // height of its contents; -1: to be computed
  };
  struct Link {
    CellRange range;
    OdDbObjectId link;
    OdString checksum{};
  };
  struct Area {
    double left, top, right, bottom;
    bool holds(const OdGePoint3d& p) const { return p.x >= left && p.x <= right && p.y <= top && p.y >= bottom; }
  };
  struct Placed;  // a content with its size and position
  struct Piece {
    std::vector<int> rows;  // including repeated header and footer rows
    OdGeVector3d place;
  };
  class Formulas;

  bool has(int row, int column) const { return row >= 0 && column >= 0 && row < numRows() && column < numColumns(); }
  Cell& cell(int row, int column) { return cells_[size_t(row) * widths_.size() + size_t(column)]; }
  const Cell& cell(int row, int column) const { return const_cast<OdDbTable*>(this)->cell(row, column); }
  double rowEdge(int row) const;         // Y coordinate at which the row begins
  Area area(int row, int column) const;  // ignoring table breaks
  int labels(bool atEnd) const;
  std::vector<Piece> pieces() const;
  double heightOf(const Piece& piece) const;
  OdGeVector3d shiftOf(int row) const;
  bool cellIn(const OdGePoint3d& point, int& row, int& column) const;

  CellFormat styleFormat(const OdString& name) const;
  GridLine lineBetween(int row, int column, CellEdge edge) const;
  std::vector<Placed> place(int row, int column) const;
  double neededHeight(int row, int column) const;
  using Entities = std::vector<std::unique_ptr<OdDbEntity>>;
  Entities picture() const;
  void addLines(Entities& entities, const Piece& piece) const;

  std::vector<CellRange> takeMerged();  // and splits them
  void merge(const std::vector<CellRange>& areas);
  void keepRowStyles();
  Cell emptyLike(int row, int column) const;
  void moveReferences(bool isRows, int at, int count);
  void moveInFormulas(OdDbObjectId table, const FieldText::Mover& move);
  void cellChanged(int row, int column);
  void changed(bool isAll);  // marks the block as out of date
  bool takeInScale();
  double scaleOf(const OdDbTableStyle& style) const;
  void update(OdDbObjectId sheet = {});
  void updateBlock();
  OdDbObjectId ownBlock();
  void dropOtherForms();
  void listenToFields() const;

  bool needsContents() const;
  void writeGridCell(OdDbDxfFiler& filer, int row, int column, const wchar_t* rowStyle, const CellFormat& ofRow) const;
  OdResBufList ownGridGroups(int row, int column, const CellFormat& ofRow, int& bits) const;
  class ContentsWriter;
  void writeContents(OdDbDxfFiler& filer) const;  // like contentGroups(), without subclass markers
  class ContentsReader;
  void readGrid(const OdResBufList& head, const std::vector<OdResBufList>& all);
  static Cell readGridCell(const OdResBufList& groups, const CellFormat& ofKind, int& rows, int& columns);
  static void takeGridValue(const OdResBuf& group, CellFormat& own);

  OdDbObjectId style_;
  std::optional<bool> ownFlow_;
  std::vector<double> heights_, widths_;
  struct Growth {
    double from = 0, to = 0;
  };
  std::vector<Growth> growths_;                     // rows that have grown to fit their contents
  mutable std::vector<double> rowEnds_;             // cached cumulative row heights; empty: to be computed
  std::vector<OdString> rowStyles_, columnStyles_;  // empty: default style
  std::vector<Cell> cells_;
  std::vector<Link> links_;
  TableBreaks breaks_;
  bool isStale_ = false, isUpdating_ = false;
};

// Finds the topmost visible table in a space that has a cell at this point (world coordinates). False if there is none.
bool tableCellAt(OdDbObjectId space, const OdGePoint3d& point, const OdGeVector3d& sight, OdDbObjectId& table, int& row,
                 int& column);
