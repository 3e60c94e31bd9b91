#include "windows/splitter.h"

static constexpr int gap = 4;

bool CSplitterWnd::CreateStatic(CWnd* parent, int id) {
  return Create(L"Splitter", L"", WS_CHILD | WS_VISIBLE, parent->GetClientRect(), parent, id);
}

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

void CSplitterWnd::placeRows() {
  const CRect all = GetClientRect();
  int left = all.Height() + gap, sharing = 0;
  for (const Row& row : rows_)
    if (row.shown) left -= row.height + gap, sharing += !row.height;
  int y = 0;
  for (const Row& row : rows_) {
    if (!row.shown) continue;
    const int height = row.height ? row.height : std::max(left / sharing, 0);
    if (!row.height) left -= height, --sharing;
    row.pane->MoveWindow({0, y, all.Width(), y + height});
    y += height + gap;
  }
}
