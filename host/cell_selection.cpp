/*
 * Lets the user select, navigate and change table cells directly in the drawing, without a
 * command. Mouse, keyboard and calls from other modules all lead to select(), which widens the
 * range to whole merged cells and stores it with selectCells(). The stored range counts only as
 * long as its table is the sole selected object. Besides it, first_ and last_ remember where the
 * selection began and ended, so that dragging and Shift can extend it. Changes of contents go
 * through the table service, and follow() keeps the toolbar in step with the selection.
 */
#include "cell_selection.h"

#include <cfloat>

#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/picking.h"
#include "editor/screen_picture.h"
#include "editor/selection.h"
#include "editor/session.h"
#include "editor/views.h"
#include "packages/comma_text.h"
#include "services/module_interfaces.h"
#include "tables/selected_cells.h"
#include "text_editor.h"
#include "windows/clipboard.h"
#include "windows/device_context.h"
#include "windows/main_window.h"
#include "windows/message_loop.h"

static constexpr wchar_t name[] = L"TableSelectionUi";

// Other modules find this object by its name. The registration holds a plain pointer, so the
// destructor has to remove it.
CellSelection::CellSelection() { CLmSystem::instance().registerInterface(name, this); }
CellSelection::~CellSelection() { CLmSystem::instance().removeInterface(name); }

static bool wantsToolbar() { return shortVariable(L"TABLETOOLBAR") != 0; }

// ---- The cells

// The table must be the only selected object.
OdDbObjectId CellSelection::selectionTable() const {
  // Otherwise returns a null id, which makes selectedRange() empty, although the cells may still
  // be stored until follow() or endSelection() clears them.
  const OdDbObjectId table = tableOfSelectedCells();
  return table && session().pickfirst.ids() == OdDbObjectIdArray{table} ? table : OdDbObjectId();
}

CellRange CellSelection::selectedRange() const {
  const auto table = open<OdDbTable>(selectionTable());
  return table ? selectedCellsOf(*table) : CellRange();
}

// The table must already be known from an earlier selectCells() or setSelectionTable(), because
// only the range is passed.
void CellSelection::setSelectedRange(const CellRange& range, bool tellsPalettes) {
  const OdDbObjectId table = tableOfSelectedCells();
  selectCells(table, range);
  if (tellsPalettes) kvedSSSetFirst(SelectionSet(OdDbObjectIdArray{table}));
  drawingView()->Invalidate();
}

void CellSelection::setSelectionTable(OdDbObjectId table) { selectCells(table, {}); }

// Merged cells are selected as a whole.
void CellSelection::select(OdDbObjectId id, Cell first, Cell last) {
  // Kept as given, unsorted and not widened: first_ is the fixed end, last_ the one that moves. A
  // selection from row 5 up to row 2 can so be extended further up, while the range below is
  // sorted.
  first_ = first;
  last_ = last;
  CellRange range{std::min(first.row, last.row), std::min(first.column, last.column), std::max(first.row, last.row),
                  std::max(first.column, last.column)};
  {
    const auto table = open<OdDbTable>(id);
    // Repeats until nothing grows, because a widened range can touch further merged cells.
    // Example: (0,0) to (0,1) is selected, and (0,1) is merged with (1,1). The first pass adds row
    // 1; the second finds (1,0) merged with (2,0) and adds row 2; the third changes nothing and
    // ends the loop.
    for (CellRange before; before != range;) {
      before = range;
      for (int row = before.top; row <= before.bottom; ++row) {
        for (int column = before.left; column <= before.right; ++column) {
          const CellRange merged = table->mergedRange(row, column);
          range = {std::min(range.top, merged.top), std::min(range.left, merged.left),
                   std::max(range.bottom, merged.bottom), std::max(range.right, merged.right)};
        }
      }
    }
  }
  // Dragging within one cell gets here on every mouse move; this spares the palettes and the
  // drawing an update.
  if (id == selectionTable() && range == selectedRange()) return;
  // Comes first because setSelectedRange() takes the table from the stored selection.
  selectCells(id, range);
  setSelectedRange(range, true);
}

void CellSelection::beginRangeSelection(OdDbObjectId id, bool showsToolbar, const CellRange& range) {
  const auto table = open<OdDbTable>(id);
  if (!table || !range.isGiven()) return;
  showsToolbar_ = showsToolbar;
  const auto within = [&](int row, int column) {  // rows and columns may have been deleted
    // In a table that now has 5 rows, a remembered row 7 becomes row 4, the last one.
    return Cell{std::min(row, table->numRows() - 1), std::min(column, table->numColumns() - 1)};
  };
  select(id, within(range.top, range.left), within(range.bottom, range.right));
}

// The point is in world coordinates. The direction to the viewer is needed to find the cell that
// appears under the point when the table is seen at an angle.
std::optional<CellSelection::Cell> CellSelection::cellAt(const OdDbTable& table, const OdGePoint3d& point) {
  Cell cell;
  const bool isFound =
      isInActiveViewport(point) && table.cellAt(point, directionToViewer(point), cell.row, cell.column);
  return isFound ? std::optional(cell) : std::nullopt;
}

// Returns 0 on success and -1 if there is no table, no point or no cell at the first point. If
// only the last point misses the table, the first cell is selected alone.
int CellSelection::beginSelection(OdDbObjectId id, bool showsToolbar, const OdArray<OdGePoint3d>& points) {
  const auto table = open<OdDbTable>(id);
  const auto first = table && !points.isEmpty() ? cellAt(*table, points.first()) : std::nullopt;
  if (!first) return -1;
  showsToolbar_ = showsToolbar;
  select(id, *first, cellAt(*table, points.last()).value_or(*first));
  return 0;
}

// The new range spans the two points and replaces the old one, so the first point has to be where
// the selection should begin.
bool CellSelection::extendSelection(const OdGePoint3d& first, const OdGePoint3d& second) {
  return isSelectionActive() && beginSelection(selectionTable(), showsToolbar_, {first, second}) == 0;
}

void CellSelection::endSelection() {
  if (!isSelectionActive()) return;
  selectCells({}, {});
  // Sets the same objects again: the table stays selected, only its cells don't.
  kvedSSSetFirst(SelectionSet(session().pickfirst));  // updates the palettes
  drawingView()->Invalidate();
}

// The edit may have changed row heights or column widths, so the toolbar may have to move.
void CellSelection::afterEdit() {
  drawingView()->Invalidate();
  follow();
}

// ---- The mouse

static CRect cellOnScreen(const OdDbTable& table, int row, int column) {
  OdGePoint3dArray corners;
  table.getCellExtents(row, column, corners);
  // Starts inside out, so that the first corner sets all four sides. The result is the upright box
  // around the cell, even if the table is rotated on the screen.
  CRect place{INT_MAX, INT_MAX, INT_MIN, INT_MIN};
  for (const OdGePoint3d& corner : corners) {
    const OdGePoint2d at = lmtfWorld2Screen(corner);
    place = {std::min(place.left, int(at.x)), std::min(place.top, int(at.y)), std::max(place.right, int(at.x)),
             std::max(place.bottom, int(at.y))};
  }
  place.OffsetRect(currentTile().left, currentTile().top);
  return place;
}

// The mouse may have left the table.
CellSelection::Cell CellSelection::nearestCell(const OdDbTable& table, CPoint pixel) {
  Cell nearest;
  double best = DBL_MAX;
  for (int row = 0; row < table.numRows(); ++row) {
    for (int column = 0; column < table.numColumns(); ++column) {
      const CRect place = cellOnScreen(table, row, column);
      // The distance is 0 inside a cell. For a cell that ends at x = 180 and y = 70, the pixel
      // (183, 74) is 3 and 4 away, which gives 5.
      const double distance = std::hypot(std::max({place.left - pixel.x, 0, pixel.x - place.right}),
                                         std::max({place.top - pixel.y, 0, pixel.y - place.bottom}));
      // With equal distances the earlier cell wins, for instance on a shared border.
      if (distance >= best) continue;
      best = distance;
      nearest = {row, column};
    }
  }
  return nearest;
}

// A click into the selected table selects a cell, with Shift all cells up to there.
bool CellSelection::press(const OdGePoint3d& point) {
  // Returns true if the click has been used up. While a command runs, the click belongs to the
  // command and the cells stay as they are.
  if (session().isBusy() || session().opensWindow) return false;
  const OdDbObjectIdArray selected = session().pickfirst.ids();
  const auto table = open<OdDbTable>(selected.length() == 1 ? selected[0] : OdDbObjectId());
  const bool extends = GetKeyState(VK_SHIFT) < 0;
  const auto cell = table ? cellAt(*table, kvdbUcs2Wcs(point)) : std::nullopt;
  // Grips lie on the table but must remain usable. In these cases the cell selection ends and the
  // click is handled as usual.
  if (!cell || (extends && !isSelectionActive()) || isOnGrip(session(), point)) {
    endSelection();
    return false;
  }
  showsToolbar_ = wantsToolbar();
  isDragging_ = true;
  select(table->objectId(), extends ? first_ : *cell, *cell);
  return true;
}

void CellSelection::drag(CPoint pixel) {
  if (!isDragging_ || !isSelectionActive()) return;
  const OdDbObjectId table = selectionTable();
  // Always starts from first_, so the range also shrinks when the mouse comes back.
  select(table, first_, nearestCell(*open<OdDbTable>(table), pixel));
}

// ---- The keyboard

bool CellSelection::takeKey(const MSG& key) {
  // Returns true if the key has been used up; false leaves it to the usual handling.
  if (session().isBusy() || !isSelectionActive()) return false;
  const bool isCtrl = GetKeyState(VK_CONTROL) < 0, isShift = GetKeyState(VK_SHIFT) < 0;
  if (GetKeyState(VK_MENU) < 0) return false;
  if (isCtrl) {
    // Without text on the clipboard, Ctrl+V stays the ordinary paste command.
    if (key.wParam == 'V' && !clipboardHasText()) return false;
    if (key.wParam == 'C' || key.wParam == 'X') copy(key.wParam == 'X');
    // Only after the copy above, which reads the cells.
    if (key.wParam == 'X') clear();
    if (key.wParam == 'V') paste();
    return key.wParam == 'C' || key.wParam == 'X' || key.wParam == 'V';
  }
  switch (key.wParam) {
    case VK_UP:
      move(-1, 0, isShift);
      return true;
    case VK_DOWN:
      move(1, 0, isShift);
      return true;
    case VK_LEFT:
      move(0, -1, isShift);
      return true;
    case VK_RIGHT:
      move(0, 1, isShift);
      return true;
    case VK_TAB:
      move(0, isShift ? -1 : 1, false);
      return true;
    case VK_RETURN:
      edit(nullptr);
      return true;
    case VK_DELETE:
      clear();
      return true;
    default:
      // lParam is taken as the typed character here; values below the space (32) are control
      // characters and don't start an edit.
      if (wchar_t(key.lParam) < L' ') return false;
      edit(&key);
      return true;
  }
}

void CellSelection::move(int down, int right, bool extends) {
  const OdDbObjectId id = selectionTable();
  const auto table = open<OdDbTable>(id);
  // In such a table, the next row lies above, and the arrow keys should follow the screen.
  if (table->flowsUp()) down = -down;
  const Cell from = extends ? last_ : first_;
  const CellRange merged = table->mergedRange(from.row, from.column);
  // Steps over the whole merged cell: if it covers rows 2 to 4, down leads to row 5 and up to row
  // 1, from whichever of its rows. A target outside the table is ignored, so Tab doesn't wrap to
  // the next row.
  const Cell to{down > 0   ? merged.bottom + 1
                : down < 0 ? merged.top - 1
                           : from.row,
                right > 0   ? merged.right + 1
                : right < 0 ? merged.left - 1
                            : from.column};
  const bool isThere = to.row >= 0 && to.column >= 0 && to.row < table->numRows() && to.column < table->numColumns();
  if (isThere) select(id, extends ? first_ : to, to);
}

// Can be null, so callers test it before use.
static CLmTableService* service() { return CLmSystem::instance().find<CLmTableService>(L"CLmTableService"); }

// A letter replaces the old text.
void CellSelection::edit(const MSG* letter) {
  if (!service()) return;
  const CellRange cells = selectedRange();
  const OdDbObjectId table = selectionTable();
  const auto contents = open<OdDbTable>(table)->contents(cells.top, cells.left);
  const auto text = std::ranges::find_if(contents, [](const auto& one) { return one.type != TableContent::kBlock; });
  const bool hasOnlyBlocks = text == contents.end() && !letter;
  // Edits the first content that isn't a block. If a cell has two blocks and nothing else, Enter
  // opens content 0, but a letter gets index 2, behind the last block.
  service()->editCell(table, cells.top, cells.left, hasOnlyBlocks ? 0 : int(text - contents.begin()), letter, false);
  if (letter) TextEditor::beginWith(*letter);
}

// As tab-separated text for spreadsheets.
void CellSelection::copy(bool isCut) const {
  const auto table = open<OdDbTable>(selectionTable());
  const CellRange cells = selectedRange();
  OdString text;
  for (int row = cells.top; row <= cells.bottom; ++row)
    for (int column = cells.left; column <= cells.right; ++column)
      text += exportedValue(plainText(table->contents(row, column)), L'\t') + (column < cells.right ? L"\t" : L"\n");
  setClipboardText(text);
  // Splits the exported text again with the same separator, so that the remembered rows match what
  // is on the clipboard.
  CommaText texts;
  texts.separator = L'\t';
  texts.take(text);
  rememberCopiedCells(*table, cells, std::move(texts.rows), isCut);
}

// A single text fills all selected cells.
void CellSelection::paste() const {
  const CellRange cells = selectedRange();
  std::vector<std::vector<OdString>> texts = copiedCells();
  // With rows 2 to 4 and columns 1 to 2 selected, one text becomes 3 rows of 2 texts. Larger
  // contents keep their own size and start at the top left selected cell, whatever the size of the
  // selection.
  if (texts.size() == 1 && texts[0].size() == 1)
    texts.assign(size_t(cells.bottom - cells.top) + 1, {size_t(cells.right - cells.left) + 1, texts[0][0]});
  if (service()) service()->fillCells(selectionTable(), cells.top, cells.left, texts);
}

// Fills the range with empty texts, in the same way as pasting.
void CellSelection::clear() const {
  const CellRange cells = selectedRange();
  const std::vector<OdString> row(size_t(cells.right - cells.left) + 1);
  if (service())
    service()->fillCells(selectionTable(), cells.top, cells.left, {size_t(cells.bottom - cells.top) + 1, row});
}

// ---- What is shown

void CellSelection::paint(CDC& dc) const {
  if (session().isBusy() || !isSelectionActive()) return;
  const auto table = open<OdDbTable>(selectionTable());
  const CellRange cells = selectedRange();
  dc.SelectObject(CPen{PS_SOLID, 2, RGB(255, 170, 0)});
  for (int row = cells.top; row <= cells.bottom; ++row) {
    for (int column = cells.left; column <= cells.right; ++column) {
      OdGePoint3dArray corners;
      // A merged cell is outlined once, by the cell that covers the others.
      if (table->isCovered(row, column) || table->getCellExtents(row, column, corners) != eOk) continue;
      std::vector<CPoint> outline;
      // The corners come in rows, so 0, 1, 2, 3 would cross the cell diagonally. This order goes
      // around it and back to the start.
      for (size_t i : {0, 1, 3, 2, 0}) {
        const OdGePoint2d at = lmtfWorld2Screen(corners[i]);
        outline.push_back(currentTile().TopLeft() + CPoint{int(std::lround(at.x)), int(std::lround(at.y))});
      }
      dc.Polyline(outline);
    }
  }
}

void CellSelection::follow() {
  // During a command the selected objects can differ for a while, so the cells are kept until it
  // ends; only the toolbar goes away.
  if (!session().isBusy() && !selectionTable()) selectCells({}, {});  // the table is no longer selected
  const CellRange cells = selectedRange();
  if (!showsToolbar_ || !cells.isGiven() || session().isBusy()) return bar_.reset();
  if (!bar_) bar_ = std::make_unique<CellBar>();
  // Also moves an existing toolbar, which stays beside the top left selected cell.
  bar_->show(selectionTable(), cells, cellOnScreen(*open<OdDbTable>(selectionTable()), cells.top, cells.left));
}
