// The window behind CListCtrl.
#pragma once
#include "windows/label_edit.h"
#include "windows/list_view.h"
#include "windows/notification.h"
#include "windows/slim_scroll_bar.h"
#include "windows/typed_name.h"

class ListViewWindow;
using CellSample = std::function<void(CDC& dc, const CRect& place, const OdString& text)>;

// The row of headings. Dragging a divider resizes a column; dragging a heading moves the column, if the list allows it.
class HeaderWindow final : public Window {
 public:
  ListViewWindow* list = nullptr;
  LRESULT respond(UINT message, WPARAM w, LPARAM l) override;
  void paint(CDC& dc) override;
  int itemCount() const override;
  OdString itemText(int column, int = 0) const override;
  CRect revealItem(int column, int = 0) override;
  OdString tipAt(CPoint point) const override;
  void changeWidth(int column, int width);

 private:
  LRESULT sendNotification(int code, int column) {
    Notification n;
    n.code = code;
    n.item = column;
    return notify(n);
  }
  CRect headingAt(int column) const;
  int dividerAt(CPoint p) const;
  int columnAt(CPoint p) const;
  size_t placeAt(int x) const;  // display position at which a dragged column would be inserted
  void dropColumn(int x);
  int dragged_ = -1;                 // column whose right edge is being dragged
  int down_ = -1, downAt_ = 0;       // heading where the mouse button was pressed, and the x position
  std::optional<int> movedTo_ = {};  // current x position of the dragged heading
};

class ListViewWindow final : public Window {
 public:
  static constexpr int headerHeight = 24, cellPadding = 6, arrowWidth = 12, checkWidth = 20, sampleWidth = 24,
                       headerId = 0;
  static constexpr UINT unchecked = 0x1000, checked = 0x2000;  // check state in the notifications of a row

  struct Column {
    OdString heading;
    int width = 100, format = LVCFMT_LEFT, arrow = 0;
    bool isGiven = false;  // the user has set the width
    CellSample sample{};
    std::map<OdString, int> pictures{};  // images shown instead of these texts
    OdString tip{};                      // tooltip of the heading
  };

  struct Row {
    std::vector<OdString> texts;
    std::vector<int> images;
    LPARAM data = 0;
    UINT state = 0;
    bool check = false;
  };
  std::vector<Column> columns;
  std::vector<int> order;  // display order of the columns after the user moved one; column numbers don't change
  std::vector<Row> rows;
  // For very long lists: called to get the texts of a row that has none stored.
  std::function<std::vector<OdString>(int row)> textsOf;
  DWORD extended = LVS_EX_FULLROWSELECT;
  CImageList images;
  int top = 0, scrolled = 0, mark = -1, height = 0;
  int markedColumn = -1;  // shows the selection only in this column; -1: depends on the style
  HeaderWindow* header = nullptr;
  LabelEdit label;

  bool has(int row) const { return row >= 0 && row < int(rows.size()); }
  bool hasChecks() const { return extended & LVS_EX_CHECKBOXES; }
  int rowHeight() const {
    return height ? height
                  : std::max(fontMetrics(font).height + 3, images.GetImageCount() ? images.GetSize().cy + 1 : 0);
  }
  int rowsTop() const { return style & LVS_NOCOLUMNHEADER ? 1 : headerHeight + 1; }
  int width() const {
    int sum = 2;
    for (const Column& column : columns) sum += column.width;
    return sum;
  }
  bool isTooWide() const { return width() > frame.Width() + 2; }
  int rowsBottom() const { return frame.Height() - (isTooWide() ? SlimScrollBar::width : 1); }
  int perPage() const { return std::max(1, (rowsBottom() - rowsTop()) / rowHeight()); }

  int sendNotification(int code, int row, int column = 0, CPoint at = {}) {
    Notification n;
    n.code = code;
    n.item = row;
    n.subItem = column;
    n.point = at;
    if (has(row)) n.data = rows[size_t(row)].data;
    return int(notify(n));
  }

  void setState(int row, UINT state, UINT mask) {
    Row& r = rows[size_t(row)];
    const UINT next = (r.state & ~mask) | (state & mask);
    if (next == r.state) return;
    Notification n;
    n.code = LVN_ITEMCHANGED;
    n.item = row;
    n.oldState = r.state;
    n.newState = next;
    n.data = r.data;
    r.state = next;
    invalidate();
    notify(n);
  }

  void setCheck(int row, bool on) {
    Row& r = rows[size_t(row)];
    if (r.check == on) return;
    r.check = on;
    invalidate();
    Notification n;
    n.code = LVN_ITEMCHANGED;
    n.item = row;
    n.data = r.data;
    n.oldState = on ? unchecked : checked;
    n.newState = on ? checked : unchecked;
    notify(n);
  }

  void selectOnly(int row) {
    for (int i = 0; i < int(rows.size()); ++i)
      if (i != row) setState(i, 0, LVIS_SELECTED | LVIS_FOCUSED);
    if (!has(row)) return;
    setState(row, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    reveal(row);
  }

  void remove(int row) {
    if (row == edited_) label.finish(false);
    sendNotification(LVN_DELETEITEM, row);
    if (!has(row)) return;
    rows.erase(rows.begin() + row);
    if (row < edited_) --edited_;
    top = std::clamp(top, 0, std::max(0, int(rows.size()) - 1));
    invalidate();
  }

  void selectFromMark(int to) {
    for (int i = 0; i < int(rows.size()); ++i)
      setState(i, i >= std::min(mark, to) && i <= std::max(mark, to) ? LVIS_SELECTED : 0, LVIS_SELECTED);
  }

  void reveal(int row) {
    isRefilled_ = false;
    if (row < top) top = std::max(row, 0);
    if (row >= top + perPage()) top = row - perPage() + 1;
    invalidate();
  }

  void scrollSideways(int to) {
    scrolled = std::clamp(to, 0, std::max(0, width() - frame.Width()));
    invalidate();
    header->invalidate();
  }

  void revealColumn(int column) {
    const CRect place = cell(0, column);
    if (place.right <= frame.Width() && place.left >= 0) return;
    const int left = place.left - 1, right = place.right + 1 - frame.Width();
    scrollSideways(scrolled + (left < 0 ? left : std::min(left, right)));
  }

  void scroll(int code, int position) {
    const int to = code == SB_LINEUP     ? top - 1
                   : code == SB_LINEDOWN ? top + 1
                   : code == SB_PAGEUP   ? top - perPage()
                   : code == SB_PAGEDOWN ? top + perPage()
                                         : position;
    if (code == SB_ENDSCROLL) return;
    top = std::clamp(to, 0, std::max(0, int(rows.size()) - perPage()));
    invalidate();
  }

  int focused() const {
    for (int i = 0; i < int(rows.size()); ++i)
      if (rows[size_t(i)].state & LVIS_FOCUSED) return i;
    return -1;
  }

  int columnAt(int place) const { return order.empty() ? place : order[size_t(place)]; }
  CRect cell(int row, int column) const {
    int x = 1 - scrolled;
    for (int i = 0; i < int(columns.size()) && columnAt(i) != column; ++i) x += columns[size_t(columnAt(i))].width;
    const int y = rowsTop() + (row - top) * rowHeight();
    const int width = column < int(columns.size()) ? columns[size_t(column)].width : 0;
    return {x, y, x + width, y + rowHeight()};
  }
  CRect rowRect(int row) const {
    CRect r = cell(row, columns.empty() ? 0 : columnAt(0));
    r.right = r.left + width() - 2;
    return r;
  }

  int hit(CPoint p, int* column = nullptr) const {
    if (p.y < rowsTop() || p.y >= rowsBottom()) return -1;
    const int row = top + (p.y - rowsTop()) / rowHeight();
    if (!has(row)) return -1;
    for (int i = 0; i < int(columns.size()); ++i) {
      if (!cell(row, i).PtInRect(p)) continue;
      if (column) *column = i;
      return i == 0 || extended & LVS_EX_FULLROWSELECT || column ? row : -1;
    }
    return -1;
  }

  void setFont(const CFont& next) override {
    Window::setFont(next);
    if (header) header->setFont(next);
  }
  int itemCount() const override { return int(rows.size()); }
  OdString itemText(int row, int column = 0) const override {
    if (!has(row) || column < 0) return {};
    const Row& r = rows[size_t(row)];
    const auto textIn = [&](const std::vector<OdString>& texts) {
      return column < int(texts.size()) ? texts[size_t(column)] : OdString();
    };
    return r.texts.empty() && textsOf ? textIn(textsOf(row)) : textIn(r.texts);
  }
  CRect revealItem(int row, int column = 0) override {
    if (!has(row) || column < 0 || column >= std::max(int(columns.size()), 1)) return {};
    reveal(row);
    if (columns.empty()) return rowRect(row);
    revealColumn(column);
    CRect r = cell(row, column);
    if (hasChecks() && column == 0) r.left += checkWidth;
    return r;
  }
  CRect checkBox(int row, bool& on) override {
    if (!hasChecks() || !has(row) || columns.empty()) return {};
    on = rows[size_t(row)].check;
    reveal(row);
    scrollSideways(0);
    const CRect r = cell(row, 0);
    return {r.left, r.top, r.left + checkWidth, r.bottom};
  }
  OdString tipAt(CPoint point) const override {
    int column = 0;
    const int row = hit(point, &column);
    if (!has(row)) return tip;
    const OdString text = itemText(row, column);
    const Column& shown = columns[size_t(column)];
    if (shown.pictures.contains(text)) return (shown.tip.empty() ? shown.heading : shown.tip) + L": " + text;
    const CRect room = textRoom(row, column, cell(row, column));
    return textExtent(font, text).cx > room.Width() ? text : tip;
  }
  OdString state() const override {
    OdString chosen;
    for (int row = 0; row < itemCount(); ++row)
      if (rows[size_t(row)].state & LVIS_SELECTED) chosen += (chosen.empty() ? L"" : L", ") + itemText(row);
    return chosen.empty() ? formatText(L"%d rows", rows.size()) : chosen;
  }

  LRESULT respond(UINT message, WPARAM w, LPARAM l) override;
  void paint(CDC& dc) override;

 private:
  void click(CPoint at);
  void press(int key);
  void tickLike(int row, bool on);
  void editLabelNow(int row);
  void fitHeadings();
  void showSelected();
  void drawRow(CDC& dc, int row, bool itemDraw);
  // bright: the cell is drawn on the active selection colour.
  void drawCell(CDC& dc, int row, int column, COLORREF text, const CRect& place, bool bright);
  CRect textRoom(int row, int column, CRect cell) const;  // room for the text beside check box and image
  bool isFitted_ = false, isRefilled_ = true;
  bool editsNext_ = false;  // releasing the mouse button starts editing the label
  int pressed_ = -1;
  int edited_ = -1;  // row whose label is being edited
  int down_ = -1;    // row where the mouse button was pressed
  CPoint downAt_;
  SlimScrollBar mark_, sideMark_{true};
  TypedName typed_;
  friend class CListCtrl;
};
