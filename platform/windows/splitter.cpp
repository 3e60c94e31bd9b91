#include "windows/splitter.h"

#include "windows/pointer_shapes.h"
#include "windows/window.h"

static constexpr int gap = 4;

bool CSplitterWnd::AddPane(CDialog& pane, int templateNumber, int height) {
  pane.setTemplate(templateNumber);
  if (!pane.CreateInside(this, {})) return false;
  rows_.push_back({&pane, height});
  pane.ShowWindow(SW_SHOW);
  placeRows();
  return true;
}

void CSplitterWnd::SetRowInfo(int row, int height) {
  if (row < 0 || row >= int(rows_.size())) return;
  rows_[size_t(row)].height = height;
  placeRows();
}

void CSplitterWnd::ShowRow(int row, bool on) {
  if (row < 0 || row >= int(rows_.size())) return;
  rows_[size_t(row)].shown = on;
  rows_[size_t(row)].pane->ShowWindow(on ? SW_SHOW : SW_HIDE);
  placeRows();
}

void CSplitterWnd::RecalcLayout() {
  if (GetParent()) MoveWindow(GetParent()->GetClientRect());
}

void CSplitterWnd::OnSize(UINT type, int width, int height) {
  CWnd::OnSize(type, width, height);
  placeRows();
}

// The panes cover everything but the dividers.
LRESULT CSplitterWnd::WindowProc(UINT message, WPARAM w, LPARAM l) {
  return message == WM_SETCURSOR ? IDC_SIZENS : CWnd::WindowProc(message, w, l);
}
void CSplitterWnd::OnLButtonDown(UINT, CPoint at) {
  for (int row = 0; row + 1 < int(rows_.size()); ++row) {
    if (rows_[size_t(row)].shown && rows_[size_t(row)].pane->window()->frame.bottom <= at.y) dragged_ = row;
  }
  if (dragged_ >= 0) SetCapture();
}

void CSplitterWnd::OnMouseMove(UINT, CPoint at) {
  if (dragged_ < 0) return;
  constexpr int least = 40;
  const int top = rows_[size_t(dragged_)].pane->window()->frame.top;
  rows_[size_t(dragged_) + 1].height = 0;  // takes the remaining height
  SetRowInfo(dragged_, std::clamp(at.y - top, least, std::max(GetClientRect().Height() - top - gap - least, least)));
  if (onDragged) onDragged();
}

void CSplitterWnd::OnLButtonUp(UINT, CPoint) {
  if (std::exchange(dragged_, -1) >= 0) ReleaseCapture();
}

void CSplitterWnd::placeRows() {
  const CRect all = GetClientRect();
  int left = all.Height() + gap, sharing = 0;
  for (const Row& row : rows_)
    if (row.shown) {
      left -= row.height + gap;
      sharing += !row.height;
    }
  int y = 0;
  for (const Row& row : rows_) {
    if (!row.shown) continue;
    const int height = row.height ? row.height : std::max(left / sharing, 0);
    if (!row.height) {
      left -= height;
      --sharing;
    }
    row.pane->MoveWindow({0, y, all.Width(), y + height});
    y += height + gap;
  }
}
