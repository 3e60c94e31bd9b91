/*
 * Keeps the grid of a table, its contents, formats and data links, and brings its block up to date
 * after changes. Cells lie row by row in one vector, beside vectors with the sizes and styles of
 * rows and columns, which must change together. Edits check their arguments, open the table for
 * writing and mostly end in changed(), which marks it stale; subClose() then runs update() to
 * evaluate fields, lay out the table and refresh the block. Inserting and deleting take the merged
 * areas out first, change the vectors, move links and formulas, and merge again last.
 */
#include "tables/table.h"

#include <cmath>
#include <numeric>

#include "core/path.h"
#include "core/scoped_value.h"
#include "core/translation.h"
#include "core/value_format.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/extended_data.h"
#include "database/filer.h"
#include "database/symbol_tables.h"
#include "entities/mirrored_text.h"
#include "entities/mtext.h"
#include "geometry/plane.h"
#include "graphics/text_heights.h"
#include "graphics/text_layout.h"
#include "graphics/text_shape.h"
#include "tables/cell_text.h"
#include "tables/compatibility_data.h"

ODRX_DEFINE(OdDbTable, OdDbBlockReference, L"ACAD_TABLE", L"ObjectDBX Classes", 1025)

namespace {

CellEdge opposite(CellEdge edge) {
  return edge == kTopEdge ? kBottomEdge : edge == kBottomEdge ? kTopEdge : edge == kLeftEdge ? kRightEdge : kLeftEdge;
}

// Adjusts a range for `count` rows or columns inserted at `at`. With two rows inserted at 3, the
// range 2 to 4 grows to 2 to 6, while 3 to 4 moves to 5 to 6. A range that ends right before the
// insertion stays as it is.
void makeRoom(int& first, int& last, int at, int count) {
  if (first >= at) first += count;
  if (last >= at) last += count;
}

// Adjusts a range after `count` rows or columns were removed. False if nothing is left of it.
bool takeOut(int& first, int& last, int at, int count) {
  // Ends that were removed themselves move to the nearest remaining place. After removing 3 to 5,
  // the range 4 to 8 becomes 3 to 5, which are the old 6 to 8. The range 3 to 4 becomes 3 to 2, so
  // it is gone.
  if (first >= at) first = std::max(at, first - count);
  if (last >= at) last = std::max(at - 1, last - count);
  return last >= first;
}

}  // namespace

// ---- The grid ----

OdResult OdDbTable::setGrid(std::vector<double> heights, std::vector<double> widths) {
  // The grid can be replaced only as long as the table has no block. Styles, contents, merged
  // areas and links of the old grid are lost.
  if (blockTableRecord()) return eNotApplicable;
  if (heights.empty() || widths.empty()) return eInvalidInput;
  assertWriteEnabled();
  heights_ = std::move(heights);
  widths_ = std::move(widths);
  rowEnds_.clear();
  growths_.clear();
  // These sizes come from the members, since the parameters have been moved from.
  rowStyles_.assign(heights_.size(), {});
  columnStyles_.assign(widths_.size(), {});
  cells_.assign(heights_.size() * widths_.size(), {});
  links_.clear();
  return eOk;
}

double OdDbTable::width() const { return std::accumulate(widths_.begin(), widths_.end(), 0.0); }
double OdDbTable::height() const { return std::accumulate(heights_.begin(), heights_.end(), 0.0); }

OdResult OdDbTable::setRowHeight(int row, double height) {
  // Written as !(height > 0) so that a NaN is rejected as well.
  if (row < 0 || row >= numRows() || !(height > 0)) return eInvalidInput;
  assertWriteEnabled();
  heights_[size_t(row)] = height;
  rowEnds_.clear();
  // growths_ may be shorter than the table, or empty, when no growth is recorded. A height that is
  // set explicitly replaces the recorded growth of its row.
  if (size_t(row) < growths_.size()) growths_[size_t(row)] = {};
  changed(false);
  return eOk;
}

OdResult OdDbTable::setColumnWidth(int column, double width) {
  if (column < 0 || column >= numColumns() || !(width > 0)) return eInvalidInput;
  if (widths_[size_t(column)] == width) return eOk;
  assertWriteEnabled();
  widths_[size_t(column)] = width;
  // A new width makes what was measured for the cells invalid, so `needs` is reset for all of
  // them. setRowHeight() keeps these values.
  changed(true);
  return eOk;
}

bool OdDbTable::flowsUp() const {
  // A direction set for this table takes precedence over its style. Without either, the table
  // flows down.
  if (ownFlow_) return *ownFlow_;
  auto style = open<OdDbTableStyle>(style_);
  return style && style->flowsUp();
}

OdResult OdDbTable::setFlowsUp(bool up) {
  assertWriteEnabled();
  ownFlow_ = up;
  changed(false);
  return eOk;
}

// Cells store how far they are from the first cell of their merged area, and that first cell
// stores the size. If cell (3, 2) has up 1 and left 2, the first cell is (2, 0); with 2 rows and 3
// columns there, the result is rows 2 to 3 and columns 0 to 2. A separate cell gives a range of
// itself, and a place outside the grid gives a range that isn't given.
CellRange OdDbTable::mergedRange(int row, int column) const {
  if (!has(row, column)) return {};
  const Cell& any = cell(row, column);
  const int top = row - any.up, left = column - any.left;
  const Cell& first = cell(top, left);
  return {top, left, top + first.rows - 1, left + first.columns - 1};
}

// The first cell of a merged area has no offsets, so it doesn't count as covered.
bool OdDbTable::isCovered(int row, int column) const {
  return has(row, column) && (cell(row, column).up || cell(row, column).left);
}

// Returns the merged areas and makes all cells separate. Callers change the list and pass it to
// merge(); until then, mergedRange() and isCovered() know nothing of the areas. This lets cells be
// copied, swapped and moved without dragging along offsets that no longer fit.
std::vector<CellRange> OdDbTable::takeMerged() {
  std::vector<CellRange> areas;
  for (int row = 0; row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) {
      Cell& one = cell(row, column);
      if (one.rows > 1 || one.columns > 1) areas.push_back({row, column, row + one.rows - 1, column + one.columns - 1});
      one.rows = one.columns = 1;
      one.up = one.left = 0;
    }
  }
  return areas;
}

// Expects areas that lie within the grid and don't overlap, and cells that takeMerged() has
// separated: only cells within the areas are written.
void OdDbTable::merge(const std::vector<CellRange>& areas) {
  for (const CellRange& area : areas) {
    for (int row = area.top; row <= area.bottom; ++row) {
      for (int column = area.left; column <= area.right; ++column) {
        cell(row, column).up = row - area.top;
        cell(row, column).left = column - area.left;
      }
    }
    cell(area.top, area.left).rows = area.bottom - area.top + 1;
    cell(area.top, area.left).columns = area.right - area.left + 1;
  }
}

// Moves formulas that refer to a merged cell to the cell that now holds its content.
static void leadTo(OdDbTable& table, int row, int column, int toRow, int toColumn) {
  table.moveInAllFormulas([&](int& top, int& left, int& bottom, int& right, bool isRange) {
    // References to ranges keep their extent. Only a reference to this very cell has to follow the
    // content.
    if (!isRange && top == row && left == column) {
      top = bottom = toRow;
      left = right = toColumn;
    }
    return true;
  });
}

// Merges a range and dissolves merged areas that it touches. A range of a single cell only
// dissolves. The first cell keeps its content or, if it is empty, gets the first content found row
// by row; the other contents are deleted.
OdResult OdDbTable::mergeCells(int top, int left, int bottom, int right) {
  const CellRange range{top, left, bottom, right};
  if (!range.isGiven() || !has(bottom, right)) return eInvalidInput;
  assertWriteEnabled();
  // Counts through the range row by row: with three columns, i = 4 is the second cell of the
  // second row. The loop ends as soon as the first cell has received something.
  for (int i = 1; isEmpty(top, left) && i < (bottom - top + 1) * (right - left + 1); ++i) {
    const int row = top + i / (right - left + 1), column = left + i % (right - left + 1);
    if (isEmpty(row, column)) continue;
    std::swap(cell(top, left).contents, cell(row, column).contents);
    leadTo(*this, row, column, top, left);
  }
  std::vector<CellRange> areas = takeMerged();
  std::erase_if(areas, [&](const CellRange& area) { return area.meets(range); });
  if (!range.isOne()) areas.push_back(range);
  merge(areas);
  // This has to follow merge(), since isCovered() reads the offsets that it stores.
  for (int row = top; row <= bottom; ++row) {
    for (int column = left; column <= right; ++column) {
      if (isCovered(row, column)) cell(row, column).contents.clear();
    }
  }
  changed(true);
  return eOk;
}

OdResult OdDbTable::unmergeCells(int row, int column) {
  const CellRange range = mergedRange(row, column);
  if (!range.isGiven()) return eInvalidInput;
  if (range.isOne()) return eOk;
  assertWriteEnabled();
  std::vector<CellRange> areas = takeMerged();
  std::erase(areas, range);
  merge(areas);
  changed(true);
  return eOk;
}

// Stores the style that each row has by its position, so that it doesn't change when rows are inserted above it.
void OdDbTable::keepRowStyles() {
  // cellStyle() returns the stored style or, if there is none, the one that the table style gives
  // to this position. Storing the result fixes it before rows move.
  for (int row = 0; row < numRows(); ++row) rowStyles_[size_t(row)] = cellStyle(row, -1);
}

// Adjusts links and formulas, also those of other tables, so that they refer to the same cells as before.
void OdDbTable::moveReferences(bool isRows, int at, int count) {
  // A negative count stands for removed rows or columns. The result is false if nothing is left of
  // the range.
  const auto move = [&](int& first, int& last) {
    if (count > 0) {
      makeRoom(first, last, at, count);
      return true;
    }
    return takeOut(first, last, at, -count);
  };
  // A data link whose whole range was removed disappears with it.
  std::erase_if(links_, [&](Link& link) {
    return isRows ? !move(link.range.top, link.range.bottom) : !move(link.range.left, link.range.right);
  });
  const FieldText::Mover moveCells = [&](int& top, int& left, int& bottom, int& right, bool) {
    return isRows ? move(top, bottom) : move(left, right);
  };
  moveInAllFormulas(moveCells);
}

void OdDbTable::moveInAllFormulas(const FieldText::Mover& move) {
  // A null id stands for the table that contains the formula, here this one. Other tables refer to
  // it by its object id, so without an id there are none to look for.
  moveInFormulas({}, move);
  if (!objectId()) return;
  // Goes through a copy of the list, so that changes to the reactors while other tables are open
  // can't disturb the loop. Reactors that don't open as tables are skipped.
  for (OdDbObjectId id : std::vector<OdDbObjectId>(persistentReactors())) {
    if (auto other = open<OdDbTable>(id, OdDb::kForWrite, kOpenOnLockedLayer)) other->moveInFormulas(objectId(), move);
  }
}

void OdDbTable::moveInFormulas(OdDbObjectId table, const FieldText::Mover& move) {
  bool isChanged = false;
  for (Cell& one : cells_) {
    for (TableContent& content : one.contents) {
      if (content.type != TableContent::kField) continue;
      // The move is tried on a copy. A table without affected formulas is thus neither opened for
      // writing nor marked as changed.
      FieldText moved = content.field;
      if (!moved.moveCells(table, move)) continue;
      if (!isChanged) assertWriteEnabled();
      content.field = std::move(moved);
      isChanged = true;
    }
  }
  if (isChanged) changed(false);
}

// A new cell with the same look, but without the lock and text format that a data link has set.
OdDbTable::Cell OdDbTable::emptyLike(int row, int column) const {
  Cell added = cell(row, column);
  added.contents.clear();
  added.needs = -1;
  added.state &= ~kContentLocked;
  // Formats are shared and constant, so the new cell gets a changed copy while the source cell
  // keeps its own.
  if (added.own && isLinked(row, column)) {
    CellFormat own = *added.own;
    own.own &= ~CellFormat::kDataType;
    own.dataType = OdValue::kGeneral;
    added.own = std::make_shared<const CellFormat>(own);
  }
  return added;
}

// Inserts empty rows before row `at`, or below the last one if `at` is the number of rows. They
// take height, row style and cell formats from the row `like`, whose index counts in the table
// before the insertion; that is why these are read before the vectors they come from grow.
OdResult OdDbTable::insertRows(int at, int count, int like) {
  if (at < 0 || at > numRows() || count < 1 || like < 0 || like >= numRows()) return eInvalidInput;
  assertWriteEnabled();
  keepRowStyles();
  std::vector<CellRange> areas = takeMerged();
  // Rows inserted inside a merged area enlarge it, and rows inserted at its top push it down: with
  // two rows, the area 1 to 3 becomes 1 to 5 for `at` 2, but 3 to 5 for `at` 1.
  for (CellRange& area : areas) makeRoom(area.top, area.bottom, at, count);
  std::vector<Cell> row, rows;
  for (int column = 0; column < numColumns(); ++column) row.push_back(emptyLike(like, column));
  for (int i = 0; i < count; ++i) rows.insert(rows.end(), row.begin(), row.end());
  cells_.insert(cells_.begin() + ptrdiff_t(size_t(at) * widths_.size()), std::make_move_iterator(rows.begin()),
                std::make_move_iterator(rows.end()));
  const double height = rowHeight(like);
  const OdString style = rowStyles_[size_t(like)];
  // Fills up a list that is shorter than the table, since the position `at` must exist in it.
  growths_.resize(heights_.size());
  growths_.insert(growths_.begin() + at, size_t(count), {});
  heights_.insert(heights_.begin() + at, size_t(count), height);
  rowEnds_.clear();
  rowStyles_.insert(rowStyles_.begin() + at, size_t(count), style);
  moveReferences(true, at, count);
  // As in workbooks, a total in the row below includes the new rows, and so do all other formulas whose ranges end
  // above them.
  const auto extend = [&](int&, int&, int& bottom, int&, bool isRange) {
    // If row 4 holds the sum of rows 1 to 3 and a row is inserted at 4, moveReferences() leaves
    // that range alone because it ends above. Here its end moves from 3 to 4, while the total
    // itself now is in row 5.
    if (isRange && bottom == at - 1) bottom += count;
    return true;
  };
  // The first pass works on temporary copies and only finds out if the row below the new ones has
  // such a range. If rows were appended at the end, there is no row below and nothing is extended.
  bool isAboveTotal = false;
  for (int column = 0; at + count < numRows() && column < numColumns(); ++column)
    for (const TableContent& content : cell(at + count, column).contents)
      isAboveTotal |= FieldText(content.field).moveCells({}, extend);
  if (isAboveTotal) moveInAllFormulas(extend);
  // New rows within merged cells belong to them.
  const bool mergesRow = numColumns() > 1 && styleFormat(style).mergesRow;
  for (int i = at; mergesRow && i < at + count; ++i) {
    const CellRange whole{i, 0, i, numColumns() - 1};
    if (std::ranges::none_of(areas, [&](const CellRange& area) { return area.meets(whole); })) areas.push_back(whole);
  }
  merge(areas);
  changed(true);
  return eOk;
}

// Works like insertRows(), but has to rebuild the cells, since a column is spread over the whole
// vector. Areas that span the table, such as titles, also get wider when a column is added at
// either edge.
OdResult OdDbTable::insertColumns(int at, int count, int like) {
  if (at < 0 || at > numColumns() || count < 1 || like < 0 || like >= numColumns()) return eInvalidInput;
  assertWriteEnabled();
  std::vector<CellRange> areas = takeMerged();
  // The title of a table with a single column isn't merged yet.
  for (int row = 0; numColumns() == 1 && row < numRows(); ++row) {
    // Recorded as an area of one cell, which the loop below treats as a whole row and widens.
    const CellRange title{row, 0, row, 0};
    const auto isPart = [&](const CellRange& area) { return area.meets(title); };
    if (styleFormat(cellStyle(row, -1)).mergesRow && std::ranges::none_of(areas, isPart)) areas.push_back(title);
  }
  for (CellRange& area : areas) {
    // A merged title stays as wide as the table.
    const bool isWholeRow = area.left == 0 && area.right == numColumns() - 1 &&
                            (at || !isLinked(area.top, 0));  // unless a column is added in front of a linked range
    makeRoom(area.left, area.right, at, count);
    // With four columns, a title covers 0 to 3. A column appended at 4 wouldn't change that, and
    // one inserted at 0 would shift it to 1 to 4; in both cases it becomes 0 to 4. numColumns()
    // still is the old count here, as widths_ grows later.
    if (isWholeRow) {
      area.left = 0;
      area.right = numColumns() - 1 + count;
    }
  }
  std::vector<Cell> cells;
  for (int row = 0; row < numRows(); ++row) {
    // Taken before the cells of this row are moved away, and before moveReferences() shifts the
    // links that emptyLike() looks at.
    const Cell added = emptyLike(row, like);
    const auto first = cells_.begin() + ptrdiff_t(size_t(row) * widths_.size()), last = first + numColumns();
    std::move(first, first + at, std::back_inserter(cells));
    cells.insert(cells.end(), size_t(count), added);
    std::move(first + at, last, std::back_inserter(cells));
  }
  cells_ = std::move(cells);
  const double width = columnWidth(like);
  const OdString style = columnStyles_[size_t(like)];
  widths_.insert(widths_.begin() + at, size_t(count), width);
  columnStyles_.insert(columnStyles_.begin() + at, size_t(count), style);
  moveReferences(false, at, count);
  for (const CellRange& area : areas) {
    // Only columns inserted at the left edge separate a title from its content. With two new
    // columns, the old first cell now is in column 2 and is swapped with the one in column 0. This
    // comes before merge(), as swapping whole cells would swap their offsets, too.
    if (at || area.left || area.right != numColumns() - 1) continue;  // the title's content moves to the new first cell
    std::swap(cell(area.top, 0), cell(area.top, count));
    leadTo(*this, area.top, count, area.top, 0);
  }
  merge(areas);
  changed(true);
  return eOk;
}

OdResult OdDbTable::deleteRows(int first, int count) {
  // At least one row must remain. Comparing with numRows() - count avoids an overflow of first +
  // count.
  if (first < 0 || count < 1 || count >= numRows() || first > numRows() - count) return eInvalidInput;
  assertWriteEnabled();
  keepRowStyles();
  std::vector<CellRange> areas = takeMerged();
  for (const CellRange& area : areas) {
    // Looks for areas that lose their first row but continue below the deleted ones. Their content
    // moves to the first row that stays: for an area of rows 2 to 5 and deleted rows 1 to 3, that
    // is row 4, which then becomes row 1.
    if (area.top < first || area.top >= first + count || area.bottom < first + count) continue;
    std::swap(cell(area.top, area.left), cell(first + count, area.left));
    // Must precede moveReferences(), which would treat a reference to the deleted cell as lost.
    leadTo(*this, area.top, area.left, first + count, area.left);
  }
  std::erase_if(areas, [&](CellRange& area) { return !takeOut(area.top, area.bottom, first, count); });
  const auto begin = cells_.begin() + ptrdiff_t(size_t(first) * widths_.size());
  cells_.erase(begin, begin + ptrdiff_t(size_t(count) * widths_.size()));
  // The list may be shorter than the table, and the range to erase must exist in it.
  growths_.resize(heights_.size());
  growths_.erase(growths_.begin() + first, growths_.begin() + first + count);
  heights_.erase(heights_.begin() + first, heights_.begin() + first + count);
  rowEnds_.clear();
  rowStyles_.erase(rowStyles_.begin() + first, rowStyles_.begin() + first + count);
  moveReferences(true, first, -count);
  merge(areas);
  changed(true);
  return eOk;
}

OdResult OdDbTable::deleteColumns(int first, int count) {
  if (first < 0 || count < 1 || count >= numColumns() || first > numColumns() - count) return eInvalidInput;
  assertWriteEnabled();
  std::vector<CellRange> areas = takeMerged();
  for (const CellRange& area : areas) {
    // The same as for rows: an area that loses its left column but continues behind the deleted
    // ones hands its first cell to the next remaining column.
    if (area.left < first || area.left >= first + count || area.right < first + count) continue;
    std::swap(cell(area.top, area.left), cell(area.top, first + count));
    leadTo(*this, area.top, area.left, area.top, first + count);
  }
  std::erase_if(areas, [&](CellRange& area) { return !takeOut(area.left, area.right, first, count); });
  std::vector<Cell> cells;
  // The column follows from the index only while widths_ has its old size, so the widths are
  // erased after this loop.
  for (size_t i = 0; i < cells_.size(); ++i)
    if (const int column = int(i % widths_.size()); column < first || column >= first + count)
      cells.push_back(std::move(cells_[i]));
  cells_ = std::move(cells);
  widths_.erase(widths_.begin() + first, widths_.begin() + first + count);
  columnStyles_.erase(columnStyles_.begin() + first, columnStyles_.begin() + first + count);
  moveReferences(false, first, -count);
  merge(areas);
  changed(true);
  return eOk;
}

// ---- Contents ----

OdString plainText(const std::vector<TableContent>& contents) {
  OdString text;
  for (const TableContent& content : contents) {
    const bool isText = content.type == TableContent::kValue && content.value.dataType() == OdValue::kString;
    const OdString shown = isText ? content.value.text() : content.shown;  // upper case is a matter of format
    if (content.type != TableContent::kBlock) text += plainText(content.whole.empty() ? shown : content.whole);
  }
  text.replace(L"\r\n", L"\n");
  return withoutControlCodes(text);
}

const std::vector<TableContent>& OdDbTable::contents(int row, int column) const {
  // Places outside the grid yield this shared empty list, so callers needn't check first. The
  // result is a reference into the table: those who want to change contents work on a copy and
  // pass it to setContents().
  static const std::vector<TableContent>& none = *new std::vector<TableContent>;
  return has(row, column) ? cell(row, column).contents : none;
}

bool OdDbTable::isEmpty(int row, int column) const {
  // A field or block counts as content even if it shows nothing. A cell without contents is empty,
  // and so is a place outside the grid.
  return std::ranges::all_of(contents(row, column), [](const TableContent& one) {
    return one.type == TableContent::kValue && one.value.isEmpty();
  });
}

OdResult OdDbTable::setContents(int row, int column, std::vector<TableContent> contents) {
  // Cells covered by a merged area can be cleared but not filled, as their content would be
  // hidden.
  if (!has(row, column) || (isCovered(row, column) && !contents.empty())) return eInvalidInput;
  assertWriteEnabled();
  std::erase_if(contents, [](const TableContent& content) { return content.type == TableContent::kNothing; });
  for (TableContent& content : contents) {
    // Fields keep their last text here; they get a new one when they are evaluated.
    if (content.type == TableContent::kValue) content.shown = content.value.format();
  }
  cell(row, column).contents = std::move(contents);
  cellChanged(row, column);
  return eOk;
}

OdString OdDbTable::textString(int row, int column, int k) const {
  const auto& all = contents(row, column);
  return k >= 0 && k < int(all.size()) && all[size_t(k)].type != TableContent::kBlock ? all[size_t(k)].shown
                                                                                      : OdString();
}

OdValue OdDbTable::value(int row, int column, int k) const {
  const auto& all = contents(row, column);
  return k >= 0 && k < int(all.size()) ? all[size_t(k)].value : OdValue();
}

bool OdDbTable::isBlockCell(int row, int column) const {
  const auto& all = contents(row, column);
  return !all.empty() && all.front().type == TableContent::kBlock;
}

std::vector<std::vector<OdString>> OdDbTable::shownTexts() const {
  // Covered cells stay in the result as empty texts, so that the columns of all rows line up.
  std::vector<std::vector<OdString>> rows(heights_.size(), std::vector<OdString>(widths_.size()));
  for (int row = 0; row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) {
      if (isCovered(row, column)) continue;  // hidden by a merged cell
      OdString& text = rows[size_t(row)][size_t(column)];
      int k = 0;
      for (const TableContent& content : contents(row, column)) {
        if (content.type == TableContent::kBlock) {
          text += OdString(Text{52905, L"Block:"}) + nameOfObject(content.block);
        } else if (auto shown = cellText(row, column, k)) {
          // Without a width, lines aren't wrapped, and only ends of paragraphs become line breaks.
          shown->setWidth(0);
          if (!content.whole.empty()) shown->setContents(content.whole);
          bool isNewLine = false;
          shown->explodeFragments([&](const OdDbMTextFragment& fragment) {
            // The break is written only when another fragment follows, so a text doesn't end with
            // an empty line.
            if (isNewLine) text += L'\n';
            isNewLine = fragment.endsParagraph;
            text += fragment.text;
            return true;
          });
        }
        ++k;
      }
      text = withoutControlCodes(text);
    }
  }
  // Row 0 is at the bottom of a table that flows up. Reversing gives the rows from top to bottom
  // as they are seen.
  if (flowsUp()) std::ranges::reverse(rows);
  return rows;
}

OdResult OdDbTable::setTextString(int row, int column, const OdString& text) {
  if (text.find(L"%<\\Ac") != text.npos) {
    // A table that isn't in a drawing yet takes the drawing of its style to resolve the object
    // numbers in the field code.
    return setField(row, column, FieldText::fromNumbers(text, database() ? database() : style_.database()));
  }
  return setValue(row, column, OdValue(text));
}

// Takes a text as it would be displayed and stores the value behind it, using the data type and
// format of the cell. A text that doesn't convert to this type is refused and leaves the cell
// unchanged.
OdResult OdDbTable::setShownText(int row, int column, const OdString& text) {
  if (text.find(L"%<\\Ac") != text.npos) return setTextString(row, column, text);
  const CellFormat look = format(row, column);
  OdValue value(text);
  value.setFormat(look.format);
  if (!value.convertTo(look.dataType, look.unitType)) return eInvalidInput;
  // The displayed number is the value times this factor, so it is divided out again: with a factor
  // of 1000, typing 1500 stores 1.5. The new value has lost its unit type, which is set again.
  if (const double factor = ValueFormat(look.format).factor; value.isNumber() && factor != 1) {
    value = OdValue(value.real() / factor);
    value.setUnitType(look.unitType);
  }
  value.setFormat(look.formatOf(value));
  return setValue(row, column, value);
}

// Replaces the first content that isn't a block and keeps the rest. A cell that contains only
// blocks is refused. An empty value removes the replaced content.
OdResult OdDbTable::setValue(int row, int column, const OdValue& value) {
  if (!has(row, column)) return eInvalidInput;
  std::vector<TableContent> all = contents(row, column);
  const auto place = std::find_if(all.begin(), all.end(), [](auto& one) { return one.type != TableContent::kBlock; });
  if (place == all.end() && !all.empty()) return eInvalidInput;
  TableContent content;
  content.value = value;
  // A value with a format of its own keeps it. Otherwise it gets the cell's format if the types
  // agree; whole and real numbers count as the same here.
  if (value.getFormat().empty()) {
    const CellFormat look = format(row, column);
    const bool isForNumbers = look.dataType == OdValue::kLong || look.dataType == OdValue::kDouble;
    if (value.isNumber() ? isForNumbers : look.dataType == value.dataType())
      content.value.setFormat(look.formatOf(value));
  }
  if (all.empty()) {
    if (value.isEmpty()) return eOk;
    all.push_back(std::move(content));
  } else if (value.isEmpty()) {
    all.erase(place);
  } else {
    // The format that was set for the replaced content applies to the new one, too.
    content.own = place->own;
    *place = std::move(content);
  }
  return setContents(row, column, std::move(all));
}

OdResult OdDbTable::setField(int row, int column, const FieldText& field) {
  if (!has(row, column) || field.isEmpty()) return eInvalidInput;
  std::vector<TableContent> all = contents(row, column);
  auto place = std::find_if(all.begin(), all.end(), [](auto& one) { return one.type != TableContent::kBlock; });
  // Unlike setValue(), this adds the field to a cell that is empty or has only blocks.
  if (place == all.end()) place = all.emplace(all.end());
  TableContent content;
  content.type = TableContent::kField;
  content.field = field;
  content.own = place->own;
  *place = std::move(content);
  if (OdResult result = setContents(row, column, std::move(all))) return result;
  // Without a block, the result is computed at once. Otherwise update() does that when the table
  // is closed.
  if (!blockTableRecord()) evaluateFields();
  return eOk;
}

void OdDbTable::cellChanged(int row, int column) {
  // What was measured for a merged area belongs to its first cell, so that one is reset.
  const CellRange range = mergedRange(row, column);
  cell(range.top, range.left).needs = -1;
  changed(false);
}

// ---- Looks ----

OdString OdDbTable::cellStyle(int row, int column) const {
  // A negative index selects a whole line: cellStyle(row, -1) is the style of a row and
  // cellStyle(-1, column) that of a column. Only rows get a usual style by position if none is
  // stored; for cells and columns, an empty name means that none is set.
  if (column < 0 && row < 0) return {};
  if (column < 0) {
    if (row >= numRows()) return {};
    if (!rowStyles_[size_t(row)].empty()) return rowStyles_[size_t(row)];
    auto style = open<OdDbTableStyle>(style_);
    return style ? style->usualStyleOfRow(row) : OdDbTableStyle().usualStyleOfRow(row);
  }
  if (row < 0) return column < numColumns() ? columnStyles_[size_t(column)] : OdString();
  return has(row, column) ? cell(row, column).style : OdString();
}

// The cell's own style comes first. Otherwise a column style applies, but only in rows with the
// data style, so that titles and headers keep their look when a column gets a style.
OdString OdDbTable::cellStyleInForce(int row, int column) const {
  if (!has(row, column)) return {};
  const OdString own = cellStyle(row, column), ofRow = own.empty() ? cellStyle(row, -1) : own;
  const OdString ofColumn = own.empty() ? cellStyle(-1, column) : own;
  return !ofColumn.empty() && equalNoCase(ofRow, OdDbTableStyle::kData) ? ofColumn : ofRow;
}

OdResult OdDbTable::setCellStyle(int row, int column, const OdString& name) {
  if ((row < 0 && column < 0) || row >= numRows() || column >= numColumns()) return eInvalidInput;
  OdString& style = row < 0      ? columnStyles_[size_t(column)]
                    : column < 0 ? rowStyles_[size_t(row)]
                                 : cell(row, column).style;
  if (style == name) return eOk;
  assertWriteEnabled();
  style = name;
  if (has(row, column)) {
    cellChanged(row, column);
    return eOk;
  }
  const int last =
      row < 0 ? numRows() - 1 : row;  // for a single row only its own cells: styles of large tables are set row by row
  for (int r = std::max(row, 0); r <= last; ++r) {
    for (int c = std::max(column, 0); c < (column < 0 ? numColumns() : column + 1); ++c) cell(r, c).needs = -1;
  }
  changed(false);
  return eOk;
}

CellFormat OdDbTable::styleFormat(const OdString& name) const {
  auto style = open<OdDbTableStyle>(style_);
  return style ? style->format(name) : OdDbTableStyle().format(name);
}

CellFormat OdDbTable::format(int row, int column) const {
  CellFormat look = styleFormat(cellStyleInForce(row, column));
  // Clears the flags that came from the style. Those set afterwards tell which values the cell
  // itself overrides.
  look.own = 0;
  if (has(row, column) && cell(row, column).own) look.take(*cell(row, column).own);
  return look;
}

CellFormat OdDbTable::format(int row, int column, int k) const {
  CellFormat look = format(row, column);
  const auto& all = contents(row, column);
  // The third layer: the content's own values take precedence over those of the cell, which take
  // precedence over the style. If there is no content k, the format of the cell is returned.
  if (k >= 0 && k < int(all.size()) && all[size_t(k)].own) look.take(*all[size_t(k)].own);
  return look;
}

CellFormat OdDbTable::ownFormat(int row, int column) const {
  return has(row, column) && cell(row, column).own ? *cell(row, column).own : CellFormat();
}

OdResult OdDbTable::setOwnFormat(int row, int column, const CellFormat& format) {
  if (!has(row, column)) return eInvalidInput;
  assertWriteEnabled();
  // Formats can be shared between cells, so they are replaced and not modified. A null pointer
  // means that the cell overrides nothing.
  cell(row, column).own = format.hasValues() ? std::make_shared<const CellFormat>(format) : nullptr;
  cellChanged(row, column);
  return eOk;
}

OdResult OdDbTable::setFormat(int row, int column, const CellFormat& format) {
  // Starts from the present overrides, so values that `format` doesn't set are kept.
  CellFormat own = ownFormat(row, column);
  own.take(format);
  return setOwnFormat(row, column, own);
}

OdResult OdDbTable::setDataFormat(int row, int column, OdValue::DataType type, OdValue::UnitType unit,
                                  const OdString& format) {
  CellFormat own;
  own.own = CellFormat::kDataType | CellFormat::kFormat;
  own.dataType = type;
  own.unitType = unit;
  own.format = format;
  if (OdResult result = setFormat(row, column, own)) return result;
  std::vector<TableContent> all = contents(row, column);
  for (TableContent& content : all) {
    if (content.type != TableContent::kValue) continue;
    if (content.value.dataType() == OdValue::kString) content.value.setFormat(format);  // "7,126" may mean 7.126
    content.value.convertTo(type, unit);
    content.value.setFormat(own.formatOf(content.value));
  }
  // Goes through setContents() so that the displayed texts are made again with the new format.
  return setContents(row, column, std::move(all));
}

// Finds the line at one edge of a cell or of the merged area it belongs to. The `own` flags of the
// result cover only what the cell overrides, which lineBetween() relies on to rank both neighbors.
GridLine OdDbTable::gridLine(int row, int column, CellEdge edge) const {
  const CellRange range = mergedRange(row, column);
  if (!range.isGiven()) return {};
  const OdString style = cellStyleInForce(range.top, range.left);
  // Between cells of the same style, the inner lines of the style apply.
  const int nextRow = edge == kTopEdge ? range.top - 1 : edge == kBottomEdge ? range.bottom + 1 : row;
  const int nextColumn = edge == kLeftEdge ? range.left - 1 : edge == kRightEdge ? range.right + 1 : column;
  // At the border of the table there is no next cell, so the outer line of the style applies.
  const bool isInside = has(nextRow, nextColumn) && equalNoCase(cellStyleInForce(nextRow, nextColumn), style);
  const bool isHorizontal = edge == kTopEdge || edge == kBottomEdge;
  const CellFormat look = styleFormat(style);
  GridLine line = look.line(!isInside ? edge : isHorizontal ? kInsideHorizontal : kInsideVertical);
  line.own = 0;
  if (const auto& own = cell(range.top, range.left).own) line.take(own->line(edge));
  return line;
}

OdResult OdDbTable::setGridLine(int row, int column, CellEdge edge, const GridLine& line) {
  const CellRange range = mergedRange(row, column);
  if (!range.isGiven()) return eInvalidInput;
  assertWriteEnabled();
  // Sets one edge of one cell, or of its merged area, and ignores places outside the grid. The
  // format is copied first because it may be shared.
  const auto set = [&](int r, int c, CellEdge where) {
    if (!has(r, c)) return;
    const CellRange area = mergedRange(r, c);
    Cell& one = cell(area.top, area.left);
    CellFormat own = one.own ? *one.own : CellFormat();
    own.line(where).take(line);
    one.own = std::make_shared<const CellFormat>(own);
  };
  set(range.top, range.left, edge);
  const bool isHorizontal = edge == kTopEdge || edge == kBottomEdge;
  const int count = isHorizontal ? range.right - range.left : range.bottom - range.top;
  // Stores the line on the other side as well, or an older override of a neighbor could contradict
  // it. For the top edge of an area in row 2 and columns 1 to 3, these are the bottom edges of the
  // cells 1 to 3 in row 1.
  for (int i = 0; i <= count; ++i) {
    if (edge == kTopEdge) set(range.top - 1, range.left + i, kBottomEdge);
    if (edge == kBottomEdge) set(range.bottom + 1, range.left + i, kTopEdge);
    if (edge == kLeftEdge) set(range.top + i, range.left - 1, kRightEdge);
    if (edge == kRightEdge) set(range.top + i, range.right + 1, kLeftEdge);
  }
  changed(false);
  return eOk;
}

// Border between two cells: a line that a cell sets itself takes precedence, else a visible one.
GridLine OdDbTable::lineBetween(int row, int column, CellEdge edge) const {
  GridLine line = gridLine(row, column, edge);
  const int nextRow = row + (edge == kBottomEdge) - (edge == kTopEdge);
  const int nextColumn = column + (edge == kRightEdge) - (edge == kLeftEdge);
  if (has(nextRow, nextColumn)) {
    const GridLine other = gridLine(nextRow, nextColumn, opposite(edge));
    // If both cells set the line, the one of the asked cell stays. The second step compares
    // visibility only if neither has set it.
    if (other.own && !line.own) line = other;
    if (!line.own && !line.isVisible && other.isVisible) line = other;
  }
  line.own = 0;
  return line;
}

OdResult OdDbTable::setTableStyle(OdDbObjectId style) {
  assertWriteEnabled();
  // Both styles are needed to carry over a scale that the cells have in relation to the old one.
  // If one of them can't be opened, the overrides stay as they are.
  const auto before = open<OdDbTableStyle>(style_), now = open<OdDbTableStyle>(style);
  style_ = style;
  if (before && now)
    followStyle(*before, *now);
  else
    changed(true);
  return eOk;
}

constexpr int kSizes = CellFormat::kTextHeight | CellFormat::kLeftMargin | CellFormat::kTopMargin |
                       CellFormat::kRightMargin | CellFormat::kBottomMargin | CellFormat::kHorizontalSpacing |
                       CellFormat::kVerticalSpacing;

static void takeSizes(CellFormat& own, const CellFormat& look, double factor) {
  // Marks all sizes as overridden, so that later changes to the style don't affect them.
  own.own |= kSizes;
  own.textHeight = look.textHeight * factor;
  for (size_t i = 0; i < own.margins.size(); ++i) own.margins[i] = look.margins[i] * factor;
}

// Scale factor of a table whose cells all have text heights and margins in the same proportion to the style;
// otherwise 0.
double OdDbTable::scaleOf(const OdDbTableStyle& style) const {
  double scale = 0;
  // `scale` is captured by reference: the first cell determines it, and the others must match it
  // within a relative tolerance of one millionth. With a text height of 5 where the style has 2.5,
  // a margin of 1 has to be 2.
  const auto isScaled = [&](double own, double usual) { return std::abs(own - scale * usual) <= 1e-6 * own; };
  for (int row = 0; row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) {
      const CellFormat own = ownFormat(row, column), look = style.format(cellStyleInForce(row, column));
      // One cell that overrides only some of the sizes, or belongs to a data link, is enough to
      // treat the table as not scaled.
      if ((own.own & kSizes) != kSizes || !(look.textHeight > 0) || isLinked(row, column)) return 0;
      if (!(scale > 0)) scale = own.textHeight / look.textHeight;
      const std::span margins(own.margins), usual(look.margins);
      if (!isScaled(own.textHeight, look.textHeight) ||
          !std::ranges::equal(margins.first(CellFormat::kAcross), usual.first(CellFormat::kAcross), isScaled))
        return 0;
    }
  }
  return scale;
}

void OdDbTable::followStyle(const OdDbTableStyle& before, const OdDbTableStyle& now) {
  assertWriteEnabled();
  const double scale = scaleOf(before);
  // With a scale of 2, a new style with a text height of 3 gives cells a height of 6. A scale of 0
  // skips the loop and leaves the cells' overrides untouched.
  for (int row = 0; scale > 0 && row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) {
      CellFormat own = ownFormat(row, column);
      takeSizes(own, now.format(cellStyleInForce(row, column)), scale);
      setOwnFormat(row, column, own);
    }
  }
  changed(true);
}

// Writes the complete look that each cell has with this style into the cell itself. As all values
// are marked as overridden, the table then no longer depends on the style for them.
void OdDbTable::takeLooksOf(const OdDbTableStyle& style) {
  assertWriteEnabled();
  std::vector<std::shared_ptr<const CellFormat>> looks;
  for (int row = 0; row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) {
      const CellRange range = mergedRange(row, column);
      const OdString name = cellStyleInForce(row, column);
      CellFormat look = style.format(name);
      const auto isSame = [&](int r, int c) { return has(r, c) && equalNoCase(cellStyleInForce(r, c), name); };
      // Between cells of the same style, the style's inner lines apply, as in gridLine(). They
      // have to be stored as the outer edges of the cell.
      if (isSame(range.top - 1, column)) look.line(kTopEdge) = look.line(kInsideHorizontal);
      if (isSame(range.bottom + 1, column)) look.line(kBottomEdge) = look.line(kInsideHorizontal);
      if (isSame(row, range.left - 1)) look.line(kLeftEdge) = look.line(kInsideVertical);
      if (isSame(row, range.right + 1)) look.line(kRightEdge) = look.line(kInsideVertical);
      look.own = CellFormat::kAll;
      for (GridLine& line : look.lines) line.own = GridLine::kAll;
      // Comes last, so that what the cell had overridden before wins over the style.
      if (cell(row, column).own) look.take(*cell(row, column).own);
      looks.push_back(std::make_shared<const CellFormat>(std::move(look)));
    }
  }
  // The looks were collected row by row, in the same order as the cells, so the indexes match.
  for (size_t i = 0; i < cells_.size(); ++i) cells_[i].own = std::move(looks[i]);
  changed(true);
}

int OdDbTable::cellState(int row, int column) const { return has(row, column) ? cell(row, column).state : 0; }

OdResult OdDbTable::setCellState(int row, int column, int state) {
  if (!has(row, column)) return eInvalidInput;
  assertWriteEnabled();
  cell(row, column).state = state;
  dropOtherForms();
  return eOk;
}

// ---- Links ----

CellRange OdDbTable::getDataLinkRange(int row, int column) const {
  for (const Link& link : links_) {
    if (link.range.has(row, column)) return link.range;
  }
  return {};
}

OdDbObjectId OdDbTable::getDataLink(int row, int column) const {
  for (const Link& link : links_) {
    if (link.range.has(row, column)) return link.link;
  }
  return {};
}

OdString OdDbTable::linkChecksum(int row, int column) const {
  for (const Link& link : links_) {
    if (link.range.has(row, column)) return link.checksum;
  }
  return {};
}

OdResult OdDbTable::setDataLink(const CellRange& range, OdDbObjectId link, const OdString& checksum) {
  if (!range.isGiven() || !has(range.bottom, range.right) || !link) return eInvalidInput;
  assertWriteEnabled();
  // A new link replaces those it overlaps, even if they reach beyond its range. The lookups above
  // can therefore stop at the first match.
  std::erase_if(links_, [&](const Link& other) { return other.range.meets(range); });
  links_.push_back({range, link, checksum});
  dropOtherForms();
  return eOk;
}

OdResult OdDbTable::removeDataLink(int row, int column) {
  if (!isLinked(row, column)) return eKeyNotFound;
  assertWriteEnabled();
  // Removes the link from its whole range, not just from this cell.
  std::erase_if(links_, [&](const Link& link) { return link.range.has(row, column); });
  dropOtherForms();
  return eOk;
}

// ---- Following changes ----

void OdDbTable::modified(const OdDbObject*) { followUpLater(objectId()); }
void OdDbTable::erased(const OdDbObject*, bool) { followUpLater(objectId()); }

void OdDbTable::changed(bool isAll) {
  if (isAll) {
    for (Cell& one : cells_) one.needs = -1;
  }
  // While update() runs, its own edits must not mark the table as stale, or closing would start
  // over. Code that needs dropOtherForms() during an update calls it itself.
  if (isUpdating_) return;
  dropOtherForms();
  isStale_ = true;
}

// Files can't store a scale for a whole table, so it is applied to the cells. Cells of linked tables would get their
// old size back from the workbook.
bool OdDbTable::takeInScale() {
  const OdGeScale3d scale = scaleFactors();
  const double factor = scale.sx;
  if (!(factor > 0) || !scale.isProportional() || std::abs(factor - 1) < 1e-9) return false;
  // Checks the whole table before the first change, so that a refusal can't leave it partly
  // scaled.
  for (int row = 0; row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) {
      if (isLinked(row, column)) return false;
    }
  }
  for (int row = 0; row < numRows(); ++row) {
    for (int column = 0; column < numColumns(); ++column) {
      CellFormat own = ownFormat(row, column);
      // Starts from the look in force, including sizes from the style: a text height of 2.5 and a
      // factor of 2 give an override of 5.
      takeSizes(own, format(row, column), factor);
      for (GridLine& line : own.lines) line.spacing *= factor;
      for (TableContent& content : cell(row, column).contents) {
        content.scale *= factor;
        if (content.own) {
          // The format may be shared with other contents, so a copy is scaled.
          auto format = std::make_shared<CellFormat>(*content.own);
          format->textHeight *= factor;
          format->blockScale *= factor;
          content.own = std::move(format);
        }
        if (content.type != TableContent::kValue) continue;
        // Heights written inside the text don't follow the cell format and are scaled separately.
        content.shown = withHeightsScaled(content.shown, factor);
        if (content.value.dataType() != OdValue::kString) continue;
        const OdString format = content.value.getFormat();  // keeps upper case, for example
        content.value = OdValue(withHeightsScaled(content.value.text(), factor));
        content.value.setFormat(format);
      }
      setOwnFormat(row, column, own);
    }
  }
  for (int row = 0; row < numRows(); ++row) setRowHeight(row, rowHeight(row) * factor);
  for (int column = 0; column < numColumns(); ++column) {
    setColumnWidth(column, columnWidth(column) * factor);
  }
  // The cells now contain the scale. If the reference kept it, it would be applied twice.
  setScaleFactors({1, 1, 1});
  return true;
}

void OdDbTable::update(OdDbObjectId sheet) {
  if (isUpdating_) return;
  const ScopedValue updating(isUpdating_, true);
  isStale_ = false;
  // Read before takeInScale(), which resets the scale to 1.
  const double factor = scaleFactors().sx;
  // takeInScale() sets all row heights, and setRowHeight() clears the growths. They are therefore
  // saved, scaled and put back: with a factor of 2, a row that grew from 8 to 12 is recorded as 16
  // to 24.
  std::vector<Growth> growths = growths_;
  if (database() && takeInScale()) {
    for (Growth& growth : growths) {
      growth.from *= factor;
      growth.to *= factor;
    }
    growths_ = std::move(growths);
    breaks_.height *= factor;
    breaks_.spacing *= factor;
    for (TableBreaks::Piece& piece : breaks_.own) {
      piece.place *= factor;
      piece.height *= factor;
    }
    // changed() returns early during an update, so this has to be called here.
    dropOtherForms();
  }
  // The order matters: results of fields influence the layout, and the block is made from the
  // layout.
  evaluateFields(sheet);
  generateLayout();
  updateBlock();
}

void OdDbTable::subAppended() {
  OdDbBlockReference::subAppended();
  // A table filled before it was added to a drawing gets its block now. One that already refers to
  // a block keeps it.
  if (!blockTableRecord() && !cells_.empty()) makeBlock(*database());
  // The block may have been erased together with the table that this one was copied from.
  if (auto block = open<OdDbObject>(blockTableRecord(), OdDb::kForWrite, kOpenErased)) block->erase(false);
}

constexpr wchar_t growthData[] = L"GROWN_TABLE_ROWS";

// Adds the recorded growths to the extended data as groups of three: 1071 with the row, then 1040
// with the height before and 1040 with the height after. Rows that didn't grow are left out. An
// empty application name asks for the data of all applications.
OdResBufList OdDbTable::xData(const OdString& application) const {
  OdResBufList data = OdDbBlockReference::xData(application), own;
  for (size_t row = 0; row < growths_.size(); ++row)
    if (growths_[row].from > 0)
      own.insert(own.end(), {{1071, int32_t(row)}, {1040, growths_[row].from}, {1040, growths_[row].to}});
  if (own.empty() || !(application.empty() || equalNoCase(application, growthData))) return data;
  data.push_back({1001, growthData});
  data.insert(data.end(), own.begin(), own.end());
  return data;
}

OdResult OdDbTable::setXData(const OdResBufList& data) {
  assertWriteEnabled();
  OdResBufList others = data;
  // Takes our part out of the list, so that the base class doesn't store it and xData() doesn't
  // return it twice.
  const OdResBufList own = takeApplication(others, growthData);
  if (!own.empty()) growths_.assign(heights_.size(), {});
  // Starts at 1, behind the application name. Groups with wrong types get an index past the end,
  // as do negative rows after the conversion to size_t, and are ignored. The grid must have its
  // rows by now, as rows outside it are dropped.
  for (size_t i = 1; i + 2 < own.size(); i += 3) {
    const bool isGrowth = own[i].type == 1071 && own[i + 1].type == 1040 && own[i + 2].type == 1040;
    const auto row = isGrowth ? size_t(own[i].integer()) : growths_.size();
    if (row < growths_.size()) growths_[row] = {own[i + 1].real(), own[i + 2].real()};
  }
  return OdDbBlockReference::setXData(others);
}

void OdDbTable::subClose() {
  OdDbBlockReference::subClose();
  if (!database()) return;
  // Several edits while the table is open lead to one update here. A table outside a drawing stays
  // stale and isn't updated.
  if (isStale_) {
    update();
    listenToFields();
  }
  // Extended data needs its application registered in the drawing.
  if (!xData(growthData).empty()) registerApplication(database(), growthData);
}

OdResult OdDbTable::subTransformBy(const OdGeMatrix3d& matrix) {
  // Determined before the transformation, to be compared with the result.
  const bool wasUpright = isUpright(*this, blockTransform() * OdGeVector3d::kXAxis, normal());
  if (OdResult result = OdDbBlockReference::subTransformBy(matrix)) return result;
  // A changed size is taken into the cells by the next update(). The sign is ignored, since
  // mirroring alone doesn't change sizes.
  isStale_ = isStale_ || std::abs(std::abs(scaleFactors().sx) - 1) > 1e-9;
  // The product is negative only if exactly one of both axes is mirrored. With both, the table is
  // just turned.
  if (scaleFactors().sx * scaleFactors().sy >= 0) return eOk;
  // A mirrored table is moved to the mirrored place, but its texts stay readable.
  const bool isTurnedOver = isUpright(*this, blockTransform() * OdGeVector3d::kXAxis, normal()) != wasUpright;
  // Mirrors a second time about the middle of the table, which makes the texts readable again
  // while the table covers the same area. At a width of 10, the plane is at x = 5, and a point at
  // 2 goes to 8. Whether the first mirroring turned the text direction over decides between left
  // to right and top to bottom.
  const OdGePlane middle = isTurnedOver ? OdGePlane({width() / 2, 0, 0}, OdGeVector3d::kXAxis)
                                        : OdGePlane({0, -height() / 2, 0}, OdGeVector3d::kYAxis);
  return setBlockTransform(blockTransform() * OdGeMatrix3d::mirroring(middle));
}
