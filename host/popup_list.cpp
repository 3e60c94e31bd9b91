#include "popup_list.h"

#include "windows/device_context.h"
#include "windows/main_window.h"

static constexpr int most = 10, edge = 8, pictureSize = 16;  // most: maximum number of visible rows

int PopupList::rowHeight() const { return fontMetrics(GetFont()).height + 5; }

int PopupList::leftOf(const std::vector<Row>& rows) {
  const bool hasPictures = std::ranges::any_of(rows, [](const Row& row) { return bool(row.picture); });
  return edge + (hasPictures ? pictureSize + edge / 2 : 0);
}

CSize PopupList::sizeFor(const std::vector<Row>& rows, const OdString& title) const {
  int width = textExtent(GetFont(), title).cx;
  for (const Row& row : rows) {
    const int remark = row.remark.empty() ? 0 : textExtent(GetFont(), row.remark).cx + 2 * edge;
    width = std::max(width, textExtent(GetFont(), row.text).cx + remark);
  }
  const int lines = std::min(int(rows.size()), most) + !title.empty();
  return {width + leftOf(rows) + edge, lines * rowHeight() + 2};
}

void PopupList::open(std::vector<Row> rows, CPoint corner, bool isAbove, const OdString& title) {
  const CSize size = sizeFor(rows, title);
  const int top = isAbove ? corner.y - size.cy : corner.y;
  const CRect place{corner.x, top, corner.x + size.cx, top + size.cy};
  rows_ = std::move(rows);
  title_ = title;
  current_ = -1;
  first_ = 0;
  if (!m_hWnd) Create(L"Popup", L"", WS_POPUP, place, mainFrame(), 0, WS_EX_TOOLWINDOW);
  MoveWindow(place);
  ShowWindow(SW_SHOWNA);
  Invalidate();
}

void PopupList::close() {
  if (isOpen()) ShowWindow(SW_HIDE);
  rows_.clear();
}

void PopupList::point(int row) {
  if (row == current_) return;
  current_ = row;
  if (row >= 0) first_ = std::clamp(first_, row - most + 1, row);
  Invalidate();
  pointed(row);
}

void PopupList::step(int by) {
  const int count = int(rows_.size()) + 1;
  point((current_ + 1 + by + count) % count - 1);
}

int PopupList::rowAt(CPoint point) const {
  const int row = (point.y - 1 - titleHeight()) / rowHeight() + first_;
  return point.y > titleHeight() && row < int(rows_.size()) ? row : -1;
}

void PopupList::OnLButtonDown(UINT, CPoint point) {
  if (const int row = rowAt(point); row >= 0) chosen(row);
}
void PopupList::OnMouseMove(UINT, CPoint at) { point(rowAt(at)); }

void PopupList::OnKeyDown(int key) {
  if (key == VK_UP || key == VK_DOWN) return step(key == VK_UP ? -1 : 1);
  if (key == VK_ESCAPE) return close();
  if ((key == VK_RETURN || key == VK_SPACE) && current_ >= 0) chosen(current_);
}

BOOL PopupList::OnMouseWheel(int delta, CPoint) {
  first_ = std::clamp(first_ + (delta > 0 ? -1 : 1), 0, std::max(int(rows_.size()) - most, 0));
  Invalidate();
  return TRUE;
}

void PopupList::OnPaint() {
  CPaintDC dc(*this);
  const CRect room = GetClientRect();
  dc.FillSolidRect(room, GetSysColor(COLOR_WINDOW));
  dc.SetBkMode(TRANSPARENT);
  constexpr UINT oneLine = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX;
  int y = 1;
  const int left = leftOf(rows_);
  if (!title_.empty()) {
    dc.FillSolidRect({0, 0, room.right, y + rowHeight()}, GetSysColor(COLOR_HEADING));
    dc.SetTextColor(GetSysColor(COLOR_GRAYTEXT));
    dc.DrawText(title_, CRect{edge, y, room.right, y + rowHeight()}, oneLine);
    y += rowHeight();
  }
  for (int i = first_; i < std::min(int(rows_.size()), first_ + most); ++i, y += rowHeight()) {
    const CRect place{1, y, room.right - 1, y + rowHeight()};
    const bool isCurrent = i == current_;
    if (isCurrent) dc.FillSolidRect(place, GetSysColor(COLOR_HIGHLIGHT));
    dc.SetTextColor(GetSysColor(isCurrent ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
    if (const HBITMAP& picture = row(i).picture) {
      if (isCurrent) dc.FillSolidRect({2, place.top + 1, left - 2, place.bottom - 1}, GetSysColor(COLOR_WINDOW));
      dc.DrawPicture(*picture, CPoint{edge, place.CenterPoint().y - pictureSize / 2});
    }
    dc.DrawText(row(i).text, CRect{left, place.top, place.right, place.bottom}, oneLine);
    dc.SetTextColor(GetSysColor(isCurrent ? COLOR_HIGHLIGHTTEXT : COLOR_GRAYTEXT));
    dc.DrawText(row(i).remark, CRect{edge, place.top, place.right - edge, place.bottom}, oneLine | DT_RIGHT);
  }
  if (int(rows_.size()) > most) {
    const int all = room.Height() - titleHeight() - 2, count = int(rows_.size());
    const int top = titleHeight() + 1 + all * first_ / count;
    dc.FillSolidRect({room.right - 4, top, room.right - 1, top + std::max(all * most / count, 6)},
                     GetSysColor(COLOR_GRAYMARK));
  }
  dc.FrameRect(room, CBrush{GetSysColor(COLOR_FRAME)});
}
