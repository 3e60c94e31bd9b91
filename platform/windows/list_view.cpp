#include "windows/list_view.h"

#include <numeric>

#include "windows/controls.h"
#include "windows/edit_window.h"
#include "windows/label_edit.h"
#include "windows/message_loop.h"
#include "windows/notification.h"
#include "windows/scroll_mark.h"

namespace {

constexpr int headerHeight = 24, cellPadding = 6, checkWidth = 20, headerId = 0, unchecked = 0x1000, checked = 0x2000;

struct Column {
  OdString heading;
  int width = 100, format = LVCFMT_LEFT, arrow = 0;
};

struct Row {
  std::vector<OdString> texts;
  std::vector<int> images;
  LPARAM data = 0;
  UINT state = 0;
  bool check = false;
};

class ListViewWindow;

class HeaderWindow final : public Window {
 public:
  ListViewWindow* list = nullptr;
  LRESULT respond(UINT message, WPARAM w, LPARAM l) override;
  void paint(CDC& dc) override;
  int itemCount() const override;
  OdString itemText(int column, int = 0) const override;
  CRect revealItem(int column, int = 0) override;
  void changeWidth(int column, int width);

 private:
  LRESULT tell(int code, int column) {
    Notification n;
    n.code = code, n.item = column;
    return notify(n);
  }
  int dividerAt(CPoint p) const;
  int dragged_ = -1;  // the column whose right edge the mouse holds
};
const WindowKind<HeaderWindow> headerKind(L"Header");

class ListViewWindow final : public Window {
 public:
  std::vector<Column> columns;
  std::vector<Row> rows;
  DWORD extended = 0;
  CImageList images;
  int top = 0, scrolled = 0, mark = -1, height = 0;
  HeaderWindow* header = nullptr;
  LabelEdit label;

  bool has(int row) const { return row >= 0 && row < int(rows.size()); }
  bool hasChecks() const { return extended & LVS_EX_CHECKBOXES; }
  int rowHeight() const {
    return height ? height
                  : std::max(fontMetrics(font).height + 3, images.GetImageCount() ? images.GetSize().cy + 1 : 0);
  }
  int rowsTop() const { return style & LVS_NOCOLUMNHEADER ? 1 : headerHeight + 1; }
  int perPage() const { return std::max(1, (frame.Height() - rowsTop() - 1) / rowHeight()); }

  int tell(int code, int row, int column = 0, CPoint at = {}) {
    Notification n;
    n.code = code, n.item = row, n.subItem = column, n.point = at;
    if (has(row)) n.data = rows[size_t(row)].data;
    return int(notify(n));
  }

  void setState(int row, UINT state, UINT mask) {
    Row& r = rows[size_t(row)];
    const UINT next = (r.state & ~mask) | (state & mask);
    if (next == r.state) return;
    Notification n;
    n.code = LVN_ITEMCHANGED, n.item = row, n.oldState = r.state, n.newState = next, n.data = r.data;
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
    n.code = LVN_ITEMCHANGED, n.item = row, n.data = r.data;
    n.oldState = UINT(on ? unchecked : checked), n.newState = UINT(on ? checked : unchecked);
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
    tell(LVN_DELETEITEM, row);
    if (!has(row)) return;
    rows.erase(rows.begin() + row);
    if (row < edited_) --edited_;
    top = std::clamp(top, 0, std::max(0, int(rows.size()) - 1));
    invalidate();
  }

  void reveal(int row) {
    if (row < top) top = std::max(row, 0);
    if (row >= top + perPage()) top = row - perPage() + 1;
    invalidate();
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

  CRect cell(int row, int column) const {
    int x = 1 - scrolled;
    for (int i = 0; i < column; ++i) x += columns[size_t(i)].width;
    const int y = rowsTop() + (row - top) * rowHeight();
    const int width = column < int(columns.size()) ? columns[size_t(column)].width : 0;
    return {x, y, x + width, y + rowHeight()};
  }
  CRect rowRect(int row) const {
    CRect r = cell(row, 0);
    for (size_t i = 1; i < columns.size(); ++i) r.right += columns[i].width;
    return r;
  }

  int hit(CPoint p, int* column = nullptr) const {
    if (p.y < rowsTop() || p.y >= frame.Height()) return -1;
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
    const bool there = has(row) && column >= 0 && column < int(rows[size_t(row)].texts.size());
    return there ? rows[size_t(row)].texts[size_t(column)] : OdString();
  }
  CRect revealItem(int row, int column = 0) override {
    if (!has(row) || column < 0 || column >= std::max(int(columns.size()), 1)) return {};
    reveal(row);
    if (columns.empty()) return rowRect(row);
    CRect r = cell(row, column);
    if (r.right > frame.Width() || r.left < 0)
      scrolled = std::max(0, scrolled + r.right - frame.Width()), r = cell(row, column);
    if (hasChecks() && column == 0) r.left += checkWidth;
    return r;
  }
  CRect checkBox(int row, bool& on) override {
    if (!hasChecks() || !has(row) || columns.empty()) return {};
    on = rows[size_t(row)].check;
    reveal(row);
    scrolled = 0;
    const CRect r = cell(row, 0);
    return {r.left, r.top, r.left + checkWidth, r.bottom};
  }
  OdString tipAt(CPoint point) const override {
    int column = 0;
    const int row = hit(point, &column);
    if (!has(row)) return tip;
    const OdString text = itemText(row, column);
    const CRect room = textRoom(row, column, cell(row, column));
    return textExtent(font, text).cx > room.Width() ? text : tip;
  }
  OdString state() const override {
    OdString chosen;
    for (const Row& row : rows)
      if (row.state & LVIS_SELECTED && !row.texts.empty()) chosen += (chosen.empty() ? L"" : L", ") + row.texts[0];
    return chosen.empty() ? formatText(L"%d rows", rows.size()) : chosen;
  }

  LRESULT respond(UINT message, WPARAM w, LPARAM l) override;
  void paint(CDC& dc) override;

 private:
  void click(CPoint at);
  void press(int key);
  void editLabelNow(int row);
  void drawRow(CDC& dc, int row, bool itemDraw);
  void drawCell(CDC& dc, int row, int column, COLORREF text, const CRect& room);
  CRect textRoom(int row, int column, CRect cell) const;  // beside check box and picture
  int pressed_ = -1;
  int edited_ = -1;  // the row whose label is being edited
  int down_ = -1;    // the row on which the button went down
  CPoint downAt_;
  friend class ::CListCtrl;
};
const WindowKind<ListViewWindow> listViewKind(L"ListView");

int HeaderWindow::itemCount() const { return list ? int(list->columns.size()) : 0; }
OdString HeaderWindow::itemText(int column, int) const {
  return column >= 0 && column < itemCount() ? list->columns[size_t(column)].heading : OdString();
}
CRect HeaderWindow::revealItem(int column, int) {
  if (column < 0 || column >= itemCount()) return {};
  const CRect c = list->cell(0, column);
  return {c.left - 1, 0, c.right - 1, frame.Height()};
}

void HeaderWindow::changeWidth(int column, int width) {
  if (tell(HDN_ITEMCHANGING, column)) return;
  list->columns[size_t(column)].width = std::max(width, 0);
  list->invalidate();
  invalidate();
  tell(HDN_ITEMCHANGED, column);
}

int HeaderWindow::dividerAt(CPoint p) const {
  for (int i = itemCount(); i-- > 0;)
    if (std::abs(p.x - (list->cell(0, i).right - 1)) <= 3) return i;
  return -1;
}

LRESULT HeaderWindow::respond(UINT message, WPARAM w, LPARAM l) {
  const CPoint p = pointFrom(l);
  if (message == WM_LBUTTONDOWN) {
    const int divider = dividerAt(p);
    if (divider >= 0 && !tell(HDN_BEGINTRACK, divider)) dragged_ = divider, setCapture(this);
    return 0;
  }
  if (message == WM_MOUSEMOVE && dragged_ >= 0) return changeWidth(dragged_, p.x + 1 - list->cell(0, dragged_).left), 0;
  if (message == WM_LBUTTONUP) {
    if (dragged_ >= 0) return setCapture(nullptr), tell(HDN_ENDTRACK, std::exchange(dragged_, -1));
    for (int i = 0; i < itemCount() && dividerAt(p) < 0; ++i)
      if (revealItem(i).PtInRect(p)) return list->tell(LVN_COLUMNCLICK, -1, i);
  }
  return Window::respond(message, w, l);
}

void HeaderWindow::paint(CDC& dc) {
  dc.FillSolidRect(client(), 0xFFFFFF);
  dc.FillSolidRect({0, frame.Height() - 1, frame.Width(), frame.Height()}, 0xD0D0D0);
  dc.SelectObject(font);
  dc.SetBkMode(TRANSPARENT);
  dc.SetTextColor(0x404040);
  for (int i = 0; i < itemCount(); ++i) {
    const Column& c = list->columns[size_t(i)];
    CRect r = revealItem(i);
    dc.FillSolidRect({r.right - 1, 3, r.right, r.bottom - 4}, 0xD8D8D8);
    const int x = (r.left + r.right) / 2, tip = c.arrow;
    dc.SelectObject(CPen{PS_SOLID, 1, 0x606060});
    if (tip) dc.Polyline({{x - 3, 3 + tip}, {x, 3 - tip}, {x + 3, 3 + tip}});
    r.DeflateRect(cellPadding, 0);
    const UINT align = c.format == LVCFMT_RIGHT ? DT_RIGHT : c.format == LVCFMT_CENTER ? DT_CENTER : DT_LEFT;
    dc.DrawText(c.heading, r, DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | DT_NOPREFIX | align);
  }
}

LRESULT ListViewWindow::respond(UINT message, WPARAM w, LPARAM l) {
  const CPoint p = pointFrom(l);
  switch (message) {
    case WM_CREATE: {
      Plan plan{L"Header", handle, headerId, WS_CHILD | WS_VISIBLE, 0, L"", {1, 1, frame.Width() - 1, headerHeight + 1},
                font};
      if (style & LVS_NOCOLUMNHEADER) plan.style &= ~DWORD(WS_VISIBLE);
      header = static_cast<HeaderWindow*>(make(plan));
      header->list = this;
      return 0;
    }
    case WM_DESTROY:
      while (!rows.empty()) remove(int(rows.size()) - 1);
      return 0;
    case WM_SIZE:
      if (header) header->move({1, 1, frame.Width() - 1, headerHeight + 1});
      return Window::respond(message, w, l);
    case WM_NOTIFY: {  // of the heading
      auto& n = *reinterpret_cast<Notification*>(l);
      return parent ? SendMessage(parent->handle, WM_NOTIFY, WPARAM(n.idFrom), l) : 0;
    }
    case WM_COMMAND:
      if (label.isEditing() && HIWORD(w) == EN_KILLFOCUS) label.finish(true);
      return 0;
    case WM_LBUTTONDOWN:
      setFocus(this);
      if (focusWindow() != this) return 0;
      down_ = hit(p), downAt_ = p;
      return click(p), 0;
    case WM_MOUSEMOVE:
      if (w & MK_LBUTTON && has(down_) && isDragged(downAt_, p))
        tell(LVN_BEGINDRAG, std::exchange(down_, -1), 0, downAt_);
      return 0;
    case WM_LBUTTONUP: {
      int column = 0;
      const int row = hit(p, &column);
      return tell(NM_CLICK, row, column, p);
    }
    case WM_LBUTTONDBLCLK: {
      int column = 0;
      const int row = hit(p, &column);
      return tell(NM_DBLCLK, row, column, p);
    }
    case WM_RBUTTONDOWN: {
      setFocus(this);
      const int row = hit(p);
      if (has(row) && !(rows[size_t(row)].state & LVIS_SELECTED)) selectOnly(row);
      return 0;
    }
    case WM_RBUTTONUP: {
      int column = 0;
      const int row = hit(p, &column);
      if (tell(NM_RCLICK, row, column, p) || !parent) return 0;
      const CPoint at = p + screenOrigin();
      return SendMessage(parent->handle, WM_CONTEXTMENU, WPARAM(handle), MAKELPARAM(at.x, at.y));
    }
    case WM_MOUSEWHEEL: {  // its object may refuse to scroll
      const int to = std::max(top + (short(HIWORD(w)) > 0 ? -3 : 3), 0);
      return SendMessage(handle, WM_VSCROLL, MAKEWPARAM(SB_THUMBPOSITION, to));
    }
    case WM_VSCROLL:
      return scroll(LOWORD(w), HIWORD(w)), 0;
    case WM_KEYDOWN: {
      Notification n;
      n.code = LVN_KEYDOWN, n.key = int(w);
      notify(n);
      return press(int(w)), 0;
    }
    case WM_CHAR:
      for (int i = 0, from = focused() + 1; i < int(rows.size()) && w > ' '; ++i) {
        const int row = (from + i) % int(rows.size());
        if (!itemText(row).empty() && foldCase(itemText(row)[0]) == foldCase(wchar_t(w))) return selectOnly(row), 0;
      }
      return 0;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      return invalidate(), tell(message == WM_SETFOCUS ? NM_SETFOCUS : NM_KILLFOCUS, -1);
    case WM_DRAWITEM: {
      const auto& item = *reinterpret_cast<DRAWITEMSTRUCT*>(l);
      if (has(item.itemID)) drawRow(*item.dc, item.itemID, false);
      return 0;
    }
    default:
      return Window::respond(message, w, l);
  }
}

void ListViewWindow::click(CPoint p) {
  int column = 0;
  const int row = hit(p, &column);
  if (has(row) && hasChecks() && column == 0 && p.x < cell(row, 0).left + checkWidth)
    return setCheck(row, !rows[size_t(row)].check);
  const int target = hit(p);
  const bool single = style & LVS_SINGLESEL, control = GetKeyState(VK_CONTROL) < 0, shift = GetKeyState(VK_SHIFT) < 0;
  if (!has(target)) {
    if (!control && !shift) selectOnly(-1);
  } else if (control && !single) {
    setState(target, ~rows[size_t(target)].state & LVIS_SELECTED, LVIS_SELECTED);
    mark = target;
  } else if (shift && !single && has(mark)) {
    for (int i = 0; i < int(rows.size()); ++i)
      setState(i, i >= std::min(mark, target) && i <= std::max(mark, target) ? LVIS_SELECTED : 0, LVIS_SELECTED);
  } else {
    // A second click on the selected row edits its label.
    const bool again =
        style & LVS_EDITLABELS && column == 0 && rows[size_t(target)].state & LVIS_SELECTED && pressed_ == target;
    selectOnly(target);
    pressed_ = mark = target;
    if (again) editLabelNow(target);
  }
}

void ListViewWindow::press(int key) {
  const int last = int(rows.size()) - 1;
  int to = focused();
  switch (key) {
    case VK_UP:
      --to;
      break;
    case VK_DOWN:
      ++to;
      break;
    case VK_HOME:
      to = 0;
      break;
    case VK_END:
      to = last;
      break;
    case VK_PRIOR:
      to -= perPage();
      break;
    case VK_NEXT:
      to += perPage();
      break;
    case VK_F2:
      return style & LVS_EDITLABELS && has(to) ? editLabelNow(to) : void();
    case VK_SPACE:
      return hasChecks() && has(to) ? setCheck(to, !rows[size_t(to)].check) : void();
    case 'A':
      if (GetKeyState(VK_CONTROL) < 0 && !(style & LVS_SINGLESEL))
        for (int i = 0; i <= last; ++i) setState(i, LVIS_SELECTED, LVIS_SELECTED);
      return;
    default:
      return;
  }
  if (last >= 0) mark = std::clamp(to, 0, last), selectOnly(mark);
}

void ListViewWindow::editLabelNow(int row) {
  Notification n;
  n.code = LVN_BEGINLABELEDIT, n.item = row, n.data = rows[size_t(row)].data;
  if (notify(n) || !has(row)) return;
  reveal(row);
  CRect place = columns.empty() ? rowRect(row) : cell(row, 0);
  if (hasChecks()) place.left += checkWidth;
  label.begin(this, place, itemText(row), [this](const wchar_t* text) {
    const int row = std::exchange(edited_, -1);
    Notification end;
    end.code = LVN_ENDLABELEDIT, end.item = row, end.text = text;
    if (has(row)) end.data = rows[size_t(row)].data;
    if (notify(end) && text && has(row)) rows[size_t(row)].texts[0] = text;
    invalidate();
  });
  edited_ = row;
}

CRect ListViewWindow::textRoom(int row, int column, CRect place) const {
  const Row& r = rows[size_t(row)];
  if (column == 0 && hasChecks()) place.left += checkWidth;
  // Texts of the first column stand in line, with a picture or without.
  const bool hasImage = column < int(r.images.size()) && images.GetImage(r.images[size_t(column)]);
  if (hasImage || (column == 0 && images.GetImageCount())) place.left += images.GetSize().cx + 2;
  place.left += column == 0 ? 4 : cellPadding, place.right -= cellPadding - 2;
  return place;
}

void ListViewWindow::drawCell(CDC& dc, int row, int column, COLORREF text, const CRect& place) {
  const Row& r = rows[size_t(row)];
  const bool check = column == 0 && hasChecks();
  if (check) dc.DrawCheckBox({place.left, place.top, place.left + checkWidth, place.bottom}, r.check, isEnabled());
  if (column < int(r.images.size()))
    images.Draw(dc, r.images[size_t(column)],
                {place.left + (check ? checkWidth : 0) + 2, place.top + (place.Height() - images.GetSize().cy) / 2});
  const int format = columns[size_t(column)].format;
  const UINT align = format == LVCFMT_RIGHT ? DT_RIGHT : format == LVCFMT_CENTER ? DT_CENTER : DT_LEFT;
  dc.SetTextColor(text);
  dc.DrawText(itemText(row, column), textRoom(row, column, place),
              DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS | align);
}

void ListViewWindow::drawRow(CDC& dc, int row, bool itemDraw) {
  const Row& r = rows[size_t(row)];
  const bool shown = r.state & LVIS_SELECTED && (focusWindow() == this || style & LVS_SHOWSELALWAYS);
  const bool full = extended & LVS_EX_FULLROWSELECT;
  Notification n;
  n.code = NM_CUSTOMDRAW, n.dc = &dc, n.item = row, n.data = r.data, n.rect = rowRect(row);
  n.stage = CDDS_ITEMPREPAINT, n.textColor = isEnabled() ? 0 : GetSysColor(COLOR_GRAYTEXT);
  const bool cells = itemDraw && notify(n) & CDRF_NOTIFYSUBITEMDRAW;
  for (int i = 0; i < int(columns.size()); ++i) {
    const CRect place = cell(row, i);
    if (place.right < 0 || place.left > frame.Width()) continue;
    n.stage = CDDS_SUBITEMPREPAINT, n.subItem = i, n.rect = place, n.result = 0;
    if (cells) notify(n);
    const bool selected = shown && (i == 0 || full);
    const COLORREF back = selected ? (focusWindow() == this ? GetSysColor(COLOR_HIGHLIGHT) : 0xD9D9D9) : n.backColor;
    if (back != 0xFFFFFF) dc.FillSolidRect(place, back);
    drawCell(dc, row, i, selected && focusWindow() == this ? 0xFFFFFF : n.textColor, place);
  }
}

void ListViewWindow::paint(CDC& dc) {
  dc.SelectObject(font);
  dc.SetBkMode(TRANSPARENT);
  dc.FillSolidRect(client(), isEnabled() ? 0xFFFFFF : GetSysColor(COLOR_BTNFACE));
  const int saved = dc.SaveDC();
  dc.IntersectClipRect({1, 1, frame.Width() - 1, frame.Height() - 1});
  Notification n;
  n.code = NM_CUSTOMDRAW, n.stage = CDDS_PREPAINT, n.dc = &dc, n.rect = client();
  const bool itemDraw = notify(n) & CDRF_NOTIFYITEMDRAW;
  for (int row = top; row < int(rows.size()) && redraws; ++row) {
    const CRect place = rowRect(row);
    if (place.top >= frame.Height()) break;
    const UINT state = (rows[size_t(row)].state & LVIS_SELECTED ? ODS_SELECTED : 0) | (isEnabled() ? 0 : ODS_DISABLED);
    DRAWITEMSTRUCT item{handle, id, row, state, &dc, place, rows[size_t(row)].data};
    if (!(style & LVS_OWNERDRAWFIXED) || !parent ||
        !SendMessage(parent->handle, WM_DRAWITEM, WPARAM(id), reinterpret_cast<LPARAM>(&item)))
      drawRow(dc, row, itemDraw);
    if (extended & LVS_EX_GRIDLINES) dc.FillSolidRect({0, place.bottom - 1, frame.Width(), place.bottom}, 0xEDEDED);
  }
  for (int i = 0; i < int(columns.size()) && extended & LVS_EX_GRIDLINES; ++i) {
    const int x = cell(top, i).right - 1;
    dc.FillSolidRect({x, rowsTop(), x + 1, frame.Height()}, 0xEDEDED);
  }
  dc.RestoreDC(saved);
  paintScrollMark(dc, {0, rowsTop(), frame.Width(), frame.Height()}, top, perPage(), itemCount());
  dc.FrameRect(client(), CBrush{focusWindow() == this ? 0xD47800u : 0xACACACu});
}

ListViewWindow* view(HWND window) { return Window::of<ListViewWindow>(window); }
ListViewWindow* view(HWND window, int row) {
  ListViewWindow* v = view(window);
  return v && v->has(row) ? v : nullptr;
}
ListViewWindow* viewColumn(HWND window, int column) {
  ListViewWindow* v = view(window);
  return v && column >= 0 && column < int(v->columns.size()) ? v : nullptr;
}

}  // namespace

int CHeaderCtrl::GetItemCount() const { return window() ? window()->itemCount() : 0; }
void CHeaderCtrl::SetSortArrow(int column, int direction) const {
  auto* header = Window::of<HeaderWindow>(m_hWnd);
  if (!header || column < 0 || column >= header->itemCount()) return;
  header->list->columns[size_t(column)].arrow = direction;
  header->invalidate();
}
CRect CHeaderCtrl::GetItemRect(int column) const { return window() ? window()->revealItem(column) : CRect(); }

int CListCtrl::InsertColumn(int column, std::wstring_view heading, int width, int format) const {
  ListViewWindow* v = view(m_hWnd);
  if (!v) return -1;
  const int at = std::clamp(column, 0, int(v->columns.size()));
  v->columns.insert(v->columns.begin() + at, {OdString(heading), width, format});
  for (Row& row : v->rows)
    if (at < int(row.texts.size())) row.texts.insert(row.texts.begin() + at, OdString());
  v->invalidate();
  v->header->invalidate();
  return at;
}
void CListCtrl::DeleteColumn(int column) const {
  ListViewWindow* v = viewColumn(m_hWnd, column);
  if (!v) return;
  v->columns.erase(v->columns.begin() + column);
  for (Row& row : v->rows)
    if (column < int(row.texts.size())) row.texts.erase(row.texts.begin() + column);
  v->invalidate();
  v->header->invalidate();
}
int CListCtrl::GetColumnCount() const { return view(m_hWnd) ? int(view(m_hWnd)->columns.size()) : 0; }
OdString CListCtrl::GetColumnText(int column) const {
  ListViewWindow* v = viewColumn(m_hWnd, column);
  return v ? v->columns[size_t(column)].heading : OdString();
}
void CListCtrl::SetColumnText(int column, std::wstring_view heading) const {
  if (ListViewWindow* v = viewColumn(m_hWnd, column))
    v->columns[size_t(column)].heading = heading, v->header->invalidate();
}
int CListCtrl::GetColumnWidth(int column) const {
  ListViewWindow* v = viewColumn(m_hWnd, column);
  return v ? v->columns[size_t(column)].width : 0;
}
void CListCtrl::SetColumnWidth(int column, int width) const {
  ListViewWindow* v = viewColumn(m_hWnd, column);
  if (!v) return;
  if (width < 0) {
    int widest = width == LVSCW_AUTOSIZE_USEHEADER ? GetStringWidth(GetColumnText(column)) : 0;
    for (int row = 0; row < int(v->rows.size()); ++row)
      widest = std::max(widest, GetStringWidth(v->itemText(row, column)));
    width = widest + 2 * cellPadding + 2 + (column == 0 && v->hasChecks() ? checkWidth : 0) +
            (column == 0 && v->images.GetImageCount() ? v->images.GetSize().cx + 2 : 0);
  }
  v->header->changeWidth(column, width);
}
CHeaderCtrl& CListCtrl::GetHeaderCtrl() const {
  return of<CHeaderCtrl>(view(m_hWnd) ? view(m_hWnd)->header->handle : nullptr);
}

int CListCtrl::InsertItem(int row, std::wstring_view text, int image, LPARAM data) const {
  ListViewWindow* v = view(m_hWnd);
  if (!v) return -1;
  const int at = std::clamp(row, 0, int(v->rows.size()));
  v->rows.insert(v->rows.begin() + at, {{OdString(text)}, {image}, data});
  if (v->edited_ >= at) ++v->edited_;
  v->invalidate();
  v->tell(LVN_INSERTITEM, at);
  return at;
}
bool CListCtrl::DeleteItem(int row) const { return view(m_hWnd, row) && (view(m_hWnd)->remove(row), true); }
void CListCtrl::DeleteAllItems() const {
  for (int row = GetItemCount(); row-- > 0;) DeleteItem(row);
}
int CListCtrl::GetItemCount() const { return view(m_hWnd) ? int(view(m_hWnd)->rows.size()) : 0; }
OdString CListCtrl::GetItemText(int row, int column) const {
  return view(m_hWnd) ? view(m_hWnd)->itemText(row, column) : OdString();
}
void CListCtrl::SetItemText(int row, int column, std::wstring_view text) const {
  ListViewWindow* v = view(m_hWnd, row);
  if (!v || column < 0) return;
  auto& texts = v->rows[size_t(row)].texts;
  if (column >= int(texts.size())) texts.resize(size_t(column) + 1);
  texts[size_t(column)] = text;
  v->invalidate();
}
LPARAM CListCtrl::GetItemData(int row) const { return view(m_hWnd, row) ? view(m_hWnd)->rows[size_t(row)].data : 0; }
void CListCtrl::SetItemData(int row, LPARAM data) const {
  if (ListViewWindow* v = view(m_hWnd, row)) v->rows[size_t(row)].data = data;
}
void CListCtrl::SetItemImage(int row, int column, int image) const {
  ListViewWindow* v = view(m_hWnd, row);
  if (!v || column < 0) return;
  auto& images = v->rows[size_t(row)].images;
  if (column >= int(images.size())) images.resize(size_t(column) + 1, -1);
  images[size_t(column)] = image;
  v->invalidate();
}
int CListCtrl::GetItemImage(int row, int column) const {
  ListViewWindow* v = view(m_hWnd, row);
  return v && column >= 0 && column < int(v->rows[size_t(row)].images.size())
             ? v->rows[size_t(row)].images[size_t(column)]
             : -1;
}
UINT CListCtrl::GetItemState(int row, UINT mask) const {
  return view(m_hWnd, row) ? view(m_hWnd)->rows[size_t(row)].state & mask : 0;
}
void CListCtrl::SetItemState(int row, UINT state, UINT mask) const {
  ListViewWindow* v = view(m_hWnd);
  if (!v) return;
  for (int i = row < 0 ? 0 : row; i < int(v->rows.size()) && (row < 0 || i == row); ++i) {
    if (state & mask & LVIS_FOCUSED)
      if (int old = v->focused(); old != i && v->has(old)) v->setState(old, 0, LVIS_FOCUSED);
    if (state & mask & LVIS_SELECTED && v->style & LVS_SINGLESEL)
      for (int other : GetSelectedItems())
        if (other != i) v->setState(other, 0, LVIS_SELECTED);
    if (v->has(i)) v->setState(i, state, mask);
  }
}
bool CListCtrl::GetCheck(int row) const { return view(m_hWnd, row) && view(m_hWnd)->rows[size_t(row)].check; }
void CListCtrl::SetCheck(int row, bool on) const {
  if (ListViewWindow* v = view(m_hWnd, row)) v->setCheck(row, on);
}
int CListCtrl::GetNextItem(int after, UINT state) const {
  for (int i = std::max(after, -1) + 1; i < GetItemCount(); ++i)
    if (!state || GetItemState(i, state)) return i;
  return -1;
}
std::vector<int> CListCtrl::GetSelectedItems() const {
  std::vector<int> out;
  for (int i = -1; (i = GetNextItem(i, LVIS_SELECTED)) >= 0;) out.push_back(i);
  return out;
}
int CListCtrl::GetSelectedCount() const { return int(GetSelectedItems().size()); }
int CListCtrl::GetSelectionMark() const {
  return view(m_hWnd) && view(m_hWnd)->has(view(m_hWnd)->mark) ? view(m_hWnd)->mark : -1;
}
void CListCtrl::SetSelectionMark(int row) const {
  if (view(m_hWnd)) view(m_hWnd)->mark = row;
}
int CListCtrl::FindItem(std::wstring_view text, int after) const {
  for (int i = after + 1; i < GetItemCount(); ++i)
    if (equalNoCase(GetItemText(i, 0), text)) return i;
  return -1;
}
int CListCtrl::FindItemData(LPARAM data) const {
  for (int i = 0; i < GetItemCount(); ++i)
    if (GetItemData(i) == data) return i;
  return -1;
}
void CListCtrl::SortItems(const std::function<bool(LPARAM, LPARAM)>& before) const {
  SortItemsByRow([&](int a, int b) { return before(GetItemData(a), GetItemData(b)); });
}
void CListCtrl::SortItemsByRow(const std::function<bool(int, int)>& before) const {
  ListViewWindow* v = view(m_hWnd);
  if (!v) return;
  v->label.finish(true);
  std::vector<int> order(v->rows.size());
  std::iota(order.begin(), order.end(), 0);
  std::stable_sort(order.begin(), order.end(), before);
  std::vector<Row> sorted;
  for (int i : order) sorted.push_back(v->rows[size_t(i)]);
  const auto mark = std::find(order.begin(), order.end(), v->mark);
  v->rows = std::move(sorted);
  if (mark != order.end()) v->mark = int(mark - order.begin());
  v->invalidate();
}

int CListCtrl::HitTest(CPoint point, int* column) const { return view(m_hWnd) ? view(m_hWnd)->hit(point, column) : -1; }
CRect CListCtrl::GetItemRect(int row) const { return view(m_hWnd, row) ? view(m_hWnd)->rowRect(row) : CRect(); }
CRect CListCtrl::GetSubItemRect(int row, int column) const {
  return view(m_hWnd, row) && viewColumn(m_hWnd, column) ? view(m_hWnd)->cell(row, column) : CRect();
}
void CListCtrl::EnsureVisible(int row) const {
  if (ListViewWindow* v = view(m_hWnd, row)) v->reveal(row);
}
int CListCtrl::GetTopIndex() const { return view(m_hWnd) ? view(m_hWnd)->top : 0; }
int CListCtrl::GetCountPerPage() const { return view(m_hWnd) ? view(m_hWnd)->perPage() : 0; }
int CListCtrl::GetStringWidth(std::wstring_view text) const { return textExtent(GetFont(), text).cx; }

CEdit* CListCtrl::EditLabel(int row) const {
  if (ListViewWindow* v = view(m_hWnd, row)) v->editLabelNow(row);
  return GetEditControl();
}
CEdit* CListCtrl::GetEditControl() const {
  ListViewWindow* v = view(m_hWnd);
  return v && v->label.isEditing() ? &of<CEdit>(v->label.window()) : nullptr;
}
void CListCtrl::SetExtendedStyle(DWORD style) const {
  if (ListViewWindow* v = view(m_hWnd)) v->extended = style, v->invalidate();
}
DWORD CListCtrl::GetExtendedStyle() const { return view(m_hWnd) ? view(m_hWnd)->extended : 0; }
void CListCtrl::SetImageList(const CImageList& images) const {
  if (ListViewWindow* v = view(m_hWnd)) v->images = images, v->invalidate();
}
void CListCtrl::SetRowHeight(int height) const {
  if (ListViewWindow* v = view(m_hWnd)) v->height = height, v->invalidate();
}
