#include "windows/property_tree.h"

#include "windows/device_context.h"
#include "windows/scroll_mark.h"
#include "windows/window.h"

static constexpr int rowHeight = 24;

int CPropTree::AddCategory(std::wstring_view label) {
  rows_.push_back({OdString(label), nullptr});
  place();
  return int(std::count_if(rows_.begin(), rows_.end(), [](const Row& row) { return !row.control; })) - 1;
}

void CPropTree::add(int id, std::wstring_view label, const wchar_t* kind, std::unique_ptr<CWnd> control) {
  const bool isCombo = OdString(kind) == L"ComboBox";
  const DWORD style =
      WS_CHILD | WS_VISIBLE | WS_TABSTOP | (isCombo ? CBS_DROPDOWNLIST | CBS_HASSTRINGS : ES_AUTOHSCROLL);
  control->Create(kind, L"", style, {0, 0, 100, rowHeight - 1}, this, id);
  rows_.push_back({OdString(label), std::move(control)});
  place();
}

CEdit& CPropTree::AddEdit(int id, std::wstring_view label, std::wstring_view value, bool readOnly) {
  CEdit& edit = AddRow<CEdit>(id, label);
  edit.SetWindowText(value);
  edit.SetReadOnly(readOnly);
  return edit;
}

CComboBox& CPropTree::AddCombo(int id, std::wstring_view label, const std::vector<OdString>& entries) {
  CComboBox& box = AddRow<CComboBox>(id, label);
  for (const OdString& entry : entries) box.AddString(entry);
  return box;
}

void CPropTree::RemoveAll() {
  for (Row& row : std::exchange(rows_, {}))
    if (row.control) row.control->DestroyWindow();
  scrolled_ = 0;
  place();
}

CPropTree::Row* CPropTree::find(int id) {
  for (Row& row : rows_)
    if (row.control && row.control->GetDlgCtrlID() == id) return &row;
  return nullptr;
}

CPropTree::Row* CPropTree::category(int index) {
  for (Row& row : rows_)
    if (!row.control && index-- == 0) return &row;
  return nullptr;
}

void CPropTree::RemoveRow(int id) {
  Row* row = find(id);
  if (!row) return;
  const auto control = std::move(row->control);
  rows_.erase(rows_.begin() + (row - rows_.data()));
  control->DestroyWindow();
  place();
}

void CPropTree::ExpandCategory(int index, bool on) {
  if (Row* row = category(index)) row->open = on, place();
}
bool CPropTree::IsExpanded(int index) const {
  const Row* row = const_cast<CPropTree*>(this)->category(index);
  return row && row->open;
}
void CPropTree::ShowRow(int id, bool on) {
  if (Row* row = find(id)) row->shown = on, place();
}
void CPropTree::SetRowLabel(int id, std::wstring_view label) {
  if (Row* row = find(id)) row->label = label, Invalidate();
}
int CPropTree::GetRowCount() const {
  return int(std::count_if(rows_.begin(), rows_.end(), [](const Row& row) { return row.control != nullptr; }));
}

void CPropTree::EnsureVisible(int id) {
  const Row* row = find(id);
  if (!row || row->y < 0) return;
  const int top = row->y - scrolled_, room = GetClientRect().Height();
  if (top < 0) scrolled_ = row->y;
  if (top + rowHeight > room) scrolled_ = row->y + rowHeight - room;
  place();
}

void CPropTree::place() {
  if (!m_hWnd) return;
  const CRect all = GetClientRect();
  bool open = true;
  height_ = 0;
  for (Row& row : rows_) {
    if (!row.control) open = row.open;
    const bool shown = row.shown && (open || !row.control);
    row.y = shown ? height_ : -1;
    if (shown) height_ += rowHeight;
  }
  scrolled_ = std::clamp(scrolled_, 0, std::max(height_ - all.Height(), 0));
  for (const Row& row : rows_) {
    if (!row.control) continue;
    row.control->ShowWindow(row.y >= 0 ? SW_SHOW : SW_HIDE);
    const int y = row.y - scrolled_;
    if (row.y >= 0) row.control->MoveWindow({labelWidth(), y, all.right - 9, y + rowHeight - 1});
  }
  Invalidate();
}

// The row with the focus stays in sight; everything is passed on to the owner.
BOOL CPropTree::OnCommand(WPARAM wParam, LPARAM lParam) {
  if (CWnd::OnCommand(wParam, lParam)) return TRUE;
  const CWnd* control = FromHandle(reinterpret_cast<HWND>(lParam));
  if (control && GetFocus() && GetFocus()->window()->isInside(control->window()))
    EnsureVisible(control->GetDlgCtrlID());
  if (GetParent()) GetParent()->SendMessage(WM_COMMAND, wParam, lParam);
  return TRUE;
}

void CPropTree::OnSize(UINT type, int width, int height) {
  CWnd::OnSize(type, width, height);
  place();
}

void CPropTree::OnLButtonDown(UINT, CPoint point) {
  for (Row& row : rows_) {
    if (row.control || row.y < 0 || point.y + scrolled_ < row.y || point.y + scrolled_ >= row.y + rowHeight) continue;
    row.open = !row.open;
    return place();
  }
}

BOOL CPropTree::OnMouseWheel(int delta, CPoint) {
  scrolled_ -= delta > 0 ? 3 * rowHeight : -3 * rowHeight;
  place();
  return TRUE;
}

void CPropTree::OnDestroy() {
  CWnd::OnDestroy();
  rows_.clear();
}

void CPropTree::OnPaint() {
  CPaintDC dc(*this);
  const CRect all = GetClientRect();
  dc.FillSolidRect(all, 0xFFFFFF);
  dc.SetBkMode(TRANSPARENT);
  for (const Row& row : rows_) {
    const int y = row.y - scrolled_;
    if (row.y < 0 || y + rowHeight < 0 || y > all.bottom) continue;
    const UINT format = DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | DT_NOPREFIX;
    if (row.control) {
      dc.SelectObject(CFont());
      dc.DrawText(row.label, CRect{18, y, labelWidth() - 4, y + rowHeight}, format);
      dc.FillSolidRect({0, y + rowHeight - 1, all.right, y + rowHeight}, 0xE8E8E8);
      continue;
    }
    dc.FillSolidRect({0, y, all.right, y + rowHeight}, 0xECECEC);
    const int x = 8, middle = y + rowHeight / 2;
    dc.SelectObject(CPen{PS_SOLID, 1, 0x404040});
    if (row.open)
      dc.Polyline({{x - 3, middle - 2}, {x, middle + 1}, {x + 3, middle - 2}});
    else
      dc.Polyline({{x - 1, middle - 3}, {x + 2, middle}, {x - 1, middle + 3}});
    dc.SelectObject(CFont().bold());
    dc.DrawText(row.label, CRect{18, y, all.right, y + rowHeight}, format);
  }
  paintScrollMark(dc, all, scrolled_, all.Height(), height_);
  dc.FrameRect(all, CBrush{0xACACAC});
}
