// A grid of cells with values, formulas and blocks. What it looks like stands in an anonymous block as well, so that
// programs without tables show it too.
//
//   auto table = std::make_unique<OdDbTable>();
//   table->setGrid({9, 9, 9}, {63.5, 63.5});          // heights from the first row on, widths; all cells empty
//   table->mergeCells(0, 0, 0, 1);
//   table->makeBlock(drawing);                        // then it can be shown and stored
//   table->setTextString(0, 0, L"Parts");             // the row grows with its text
//   table->setValue(1, 0, OdValue(12.5));
//   table->setField(2, 0, {L"%<\\AcExpr (A2*2)>%"});  // worked out when a cell changes
//
// A stored table brings its block up to date when it is closed; a free one with a block at once.
#pragma once
#include <unordered_set>

#include "blocks/block_reference.h"
#include "database/follow_up.h"
#include "tables/field_text.h"
#include "tables/table_breaks.h"
#include "tables/table_style.h"

class OdDbBlockTableRecord;
class OdDbMText;

struct CellRange {
  int top = -1, left = -1, bottom = -1, right = -1;  // -1: not given
  bool isGiven() const { return top >= 0 && left >= 0 && bottom >= top && right >= left; }
  bool isOne() const { return top == bottom && left == right; }
  bool has(int row, int column) const { return row >= top && row <= bottom && column >= left && column <= right; }
  bool meets(const CellRange& o) const {
    return top <= o.bottom && bottom >= o.top && left <= o.right && right >= o.left;
  }
  bool operator==(const CellRange&) const = default;
};

// One of the things that a cell holds.
struct TableContent {
  enum Type { kNothing = 0, kValue = 1, kField = 2, kBlock = 4 };
  Type type = kValue;
  OdValue value;   // of a field the last one
  OdString shown;  // what the value shows, with format codes
  OdString whole;  // a text before its long words were broken to fit the cell; empty: it is as it shows
  FieldText field;
  OdString problem;  // what is wrong with the field
  OdDbObjectId block;
  double scale = 1, rotation = 0;                             // of a block
  bool fitsCell = true;                                       // the scale follows the cell
  std::vector<std::pair<OdDbObjectId, OdString>> attributes;  // definitions and values
  std::shared_ptr<const CellFormat> own;                      // a text that doesn't look like its cell; null: it does
  bool operator==(const TableContent&) const = default;
};
OdString plainText(const std::vector<TableContent>& contents);  // without format codes, long words in one piece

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
  OdResult setRowHeight(int row, double height);  // never lower than its contents
  OdResult setColumnWidth(int column, double width);
  bool flowsUp() const;  // the first row is the lowest
  OdResult setFlowsUp(bool up);
  const TableBreaks& breaks() const { return breaks_; }
  OdResult setBreaks(TableBreaks breaks);

  OdResult setGrid(std::vector<double> heights, std::vector<double> widths);  // only while there is no block
  OdResult makeBlock(OdDbDatabase& drawing);
  // New ones look like another one; merged cells grow and shrink with what they hold.
  OdResult insertRows(int at, int count, int like);
  OdResult insertColumns(int at, int count, int like);
  OdResult deleteRows(int first, int count);  // never all
  OdResult deleteColumns(int first, int count);
  // Only the first cell keeps what it holds. Merged ones in the way are split.
  OdResult mergeCells(int top, int left, int bottom, int right);
  OdResult unmergeCells(int row, int column);        // the merged ones that this one belongs to
  CellRange mergedRange(int row, int column) const;  // of a cell that isn't merged the cell alone
  bool isMerged(int row, int column) const { return !mergedRange(row, column).isOne(); }
  bool isCovered(int row, int column) const;  // by the first one of its merged cells

  // Contents. Most cells hold one or none; k counts from 0.
  const std::vector<TableContent>& contents(int row, int column) const;
  bool isEmpty(int row, int column) const;
  OdResult setContents(int row, int column, std::vector<TableContent> contents);
  OdString textString(int row, int column, int k = 0) const;  // as it shows, with format codes; of a block nothing
  std::vector<std::vector<OdString>> shownTexts() const;  // of all cells, the highest row first; without format codes
  OdResult setTextString(int row, int column, const OdString& text);  // in place of a value or field; not of a block
  OdValue value(int row, int column, int k = 0) const;
  OdResult setValue(int row, int column, const OdValue& value);
  using OdDbObject::setField;
  OdResult setField(int row, int column, const FieldText& field);
  bool isBlockCell(int row, int column) const;

  // What a cell looks like: its cell style, and what it says itself.
  CellFormat format(int row, int column) const;         // all of it
  CellFormat format(int row, int column, int k) const;  // of one content
  CellFormat ownFormat(int row, int column) const;
  OdResult setFormat(int row, int column, const CellFormat& format);     // takes what this one says itself
  OdResult setOwnFormat(int row, int column, const CellFormat& format);  // in place of what the cell said
  // Its values show in it at once, those that can be of this type become so.
  OdResult setDataFormat(int row, int column, OdValue::DataType type, OdValue::UnitType unit, const OdString& format);
  GridLine gridLine(int row, int column, CellEdge edge) const;
  OdResult setGridLine(int row, int column, CellEdge edge, const GridLine& line);  // also of the neighbour

  // Row or column -1: of the whole column or row. A cell without a style of its own follows its row, then its column.
  OdString cellStyle(int row, int column) const;  // its own; of a row never empty
  OdString cellStyleInForce(int row, int column) const;
  OdResult setCellStyle(int row, int column, const OdString& name);
  OdDbObjectId tableStyle() const { return style_; }
  OdResult setTableStyle(OdDbObjectId style);
  void followStyle();                             // shows what has changed in it
  void takeLooksOf(const OdDbTableStyle& style);  // cells say themselves how they look in a style that isn't stored

  enum State { kContentLocked = 1, kContentReadOnly = 2, kFormatLocked = 0x10, kFormatReadOnly = 0x20 };
  int cellState(int row, int column) const;
  OdResult setCellState(int row, int column, int state);
  bool isContentEditable(int row, int column) const { return !(cellState(row, column) & 3); }
  bool isFormatEditable(int row, int column) const { return !(cellState(row, column) & 0x30); }

  // Links to data elsewhere. Whoever links a range fills it.
  bool isLinked(int row, int column) const { return getDataLinkRange(row, column).isGiven(); }
  OdDbObjectId getDataLink(int row, int column) const;
  CellRange getDataLinkRange(int row, int column) const;
  // Other links in the way go. The checksum tells whether the source still is as it was read last.
  OdResult setDataLink(const CellRange& range, OdDbObjectId link, const OdString& checksum = {});
  OdString linkChecksum(int row, int column) const;
  OdResult removeDataLink(int row, int column);
  void moveInAllFormulas(const FieldText::Mover& move);  // that refer to cells of this table

  // The cell that covers a point of the world for who looks along the direction; of merged ones the first.
  bool cellAt(const OdGePoint3d& point, const OdGeVector3d& sight, int& row, int& column) const;
  // Top left, top right, bottom left, bottom right in the world; of merged cells all of them.
  OdResult getCellExtents(int row, int column, OdGePoint3dArray& corners) const;
  // A text as the cell would show it, in the space of the block.
  std::unique_ptr<OdDbMText> cellText(int row, int column, int k = 0) const;
  // An empty text in the world, where one for the cell comes to stand.
  std::unique_ptr<OdDbMText> emptyText(int row, int column) const;

  void generateLayout();  // rows grow until everything fits, and shrink again with what they hold
  void evaluateFields();  // also those that follow other objects
  // Those that tell of the drawing, and in a block of the sheet with that one; formulas follow them.
  void updateFields(FieldMoment moment, OdDbObjectId sheet);
  FieldResult evaluate(int row, int column, const FieldText& field);  // what it would come to in the cell
  void followUp() override { evaluateFields(); }

  OdResult subExplode(OdDbEntityArray& pieces) const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;
  OdResult getGripPoints(OdGePoint3dArray& points) const override;
  OdResult moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) override;
  OdResult dxfOutFields(OdDbDxfFiler& filer) const override;
  OdResult dxfInFields(OdDbDxfFiler& filer) override;
  OdResBufList xData(const OdString& application = {}) const override;  // also how high grown rows were
  OdResult setXData(const OdResBufList& data) override;

  // All that cells say, as other programs keep it in an object of its own, with the marks of its classes or without.
  OdResBufList contentGroups(bool withMarkers) const;
  bool readContents(const OdResBufList& groups);  // also into an empty table; false: they don't fit
  // Each field and each of these objects belongs to one cell or table: what another one has taken isn't here.
  void takeOtherForms(std::unordered_set<const void*>& taken);
  void makeOtherForms();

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
    std::shared_ptr<const CellFormat> own;  // null: it says nothing; shared with copies, never changed in place
    OdString style;
    int state = 0;
    int rows = 1, columns = 1, up = 0, left = 0;  // of merged cells: how many, and where their first one is
    double needs = -1;                            // the height of its contents; -1: to be found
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
  struct Placed;  // a content with its size and place
  struct Piece {
    std::vector<int> rows;  // from the first corner on, with the labels that are repeated
    OdGeVector3d place;
  };
  class Formulas;

  bool has(int row, int column) const { return row >= 0 && column >= 0 && row < numRows() && column < numColumns(); }
  Cell& cell(int row, int column) { return cells_[size_t(row) * widths_.size() + size_t(column)]; }
  const Cell& cell(int row, int column) const { return const_cast<OdDbTable*>(this)->cell(row, column); }
  double rowEdge(int row) const;         // the Y of the edge where the row begins
  Area area(int row, int column) const;  // in a table that isn't broken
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
  void changed(bool isAll);  // the block has to follow
  bool takeInScale();
  void update(OdDbObjectId sheet = {});
  void updateBlock();
  OdDbObjectId ownBlock();
  void dropOtherForms();
  void listenToFields() const;

  bool needsContents() const;
  void writeGridCell(OdDbDxfFiler& filer, int row, int column, const wchar_t* rowStyle, const CellFormat& ofRow) const;
  OdResBufList ownGridGroups(int row, int column, const CellFormat& ofRow, int& bits) const;
  class ContentsWriter;
  void writeContents(OdDbDxfFiler& filer) const;  // as contentGroups, without markers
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
  std::vector<Growth> growths_;                     // of rows that what they hold made higher than was asked for
  mutable std::vector<double> rowEnds_;             // sums of the heights; empty: to be added up anew
  std::vector<OdString> rowStyles_, columnStyles_;  // empty: the usual one
  std::vector<Cell> cells_;
  std::vector<Link> links_;
  TableBreaks breaks_;
  bool isStale_ = false, isUpdating_ = false;
};

// Of several visible tables in a space the one on top. False: the point, WCS, is on no cell.
bool tableCellAt(OdDbObjectId space, const OdGePoint3d& point, const OdGeVector3d& sight, OdDbObjectId& table, int& row,
                 int& column);
