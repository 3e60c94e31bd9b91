#include "windows/list_view.h"

#include <numeric>

#include "windows/controls.h"
#include "windows/list_view_window.h"

namespace {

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

int CListCtrl::AddColumn(std::wstring_view heading, int width, int format) const {
  ListViewWindow* v = view(m_hWnd);
  if (!v) return -1;
  v->columns.push_back({OdString(heading), width, format});
  v->order.clear();
  v->isFitted_ = false;
  v->invalidate();
  v->header->invalidate();
  return int(v->columns.size()) - 1;
}
void CListCtrl::DeleteColumn(int column) const {
  ListViewWindow* v = viewColumn(m_hWnd, column);
  if (!v) return;
  v->columns.erase(v->columns.begin() + column);
  v->order.clear();
  for (ListViewWindow::Row& row : v->rows)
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
  if (ListViewWindow* v = viewColumn(m_hWnd, column)) {
    v->columns[size_t(column)].heading = heading;
    v->header->invalidate();
  }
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
    for (int row = 0; row < int(v->rows.size()); ++row) {
      const auto& pictures = v->rows[size_t(row)].images;
      const bool hasPicture =
          column > 0 && column < int(pictures.size()) && v->images.GetImage(pictures[size_t(column)]);
      widest = std::max(widest,
                        GetStringWidth(v->itemText(row, column)) + (hasPicture ? int(v->images.GetSize().cx) + 2 : 0));
    }
    width = widest + 2 * ListViewWindow::cellPadding + 2 +
            (column == 0 && v->hasChecks() ? ListViewWindow::checkWidth : 0) +
            (column == 0 && v->images.GetImageCount() ? v->images.GetSize().cx + 2 : 0);
  }
  v->header->changeWidth(column, width);
}
CHeaderCtrl& CListCtrl::GetHeaderCtrl() const {
  return of<CHeaderCtrl>(view(m_hWnd) ? view(m_hWnd)->header->handle : nullptr);
}

int CListCtrl::AddRow(std::vector<OdString> texts, LPARAM data, int image) const {
  ListViewWindow* v = view(m_hWnd);
  if (!v) return -1;
  const int row = int(v->rows.size());
  v->rows.push_back({std::move(texts), {image}, data});
  v->invalidate();
  v->sendNotification(LVN_INSERTITEM, row);
  return row;
}
void CListCtrl::SetRow(int row, std::vector<OdString> texts) const {
  ListViewWindow* v = view(m_hWnd, row);
  if (!v) return;
  v->rows[size_t(row)].texts = std::move(texts);
  v->invalidate();
}
int CListCtrl::InsertItem(int row, std::wstring_view text) const {
  ListViewWindow* v = view(m_hWnd);
  if (!v) return -1;
  const int at = std::clamp(row, 0, int(v->rows.size()));
  v->rows.insert(v->rows.begin() + at, {{OdString(text)}, {-1}});
  if (v->edited_ >= at) ++v->edited_;
  v->invalidate();
  v->sendNotification(LVN_INSERTITEM, at);
  return at;
}
bool CListCtrl::DeleteItem(int row) const {
  if (!view(m_hWnd, row)) return false;
  view(m_hWnd)->remove(row);
  return true;
}
void CListCtrl::DeleteAllItems() const {
  const int top = GetTopIndex();
  for (int row = GetItemCount(); row-- > 0;) DeleteItem(row);
  ListViewWindow* v = view(m_hWnd);
  if (!v) return;
  v->textsOf = {};
  v->top = top;
  v->isRefilled_ = true;
}
void showRows(const CListCtrl& list, int count, std::function<std::vector<OdString>(int row)> textsOf) {
  list.DeleteAllItems();
  ListViewWindow* v = view(list.m_hWnd);
  if (!v) return;
  v->rows.resize(size_t(std::max(count, 0)));
  v->textsOf = std::move(textsOf);
  v->invalidate();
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
  const ListViewWindow* v = view(m_hWnd);
  for (int i = std::max(after, -1) + 1; v && i < int(v->rows.size()); ++i)
    if (!state || v->rows[size_t(i)].state & state) return i;
  return -1;
}
void CListCtrl::SelectRow(int row) const {
  SetItemState(row, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
  EnsureVisible(row);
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
  const ListViewWindow* v = view(m_hWnd);
  for (int i = 0; v && i < int(v->rows.size()); ++i)
    if (v->rows[size_t(i)].data == data) return i;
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
  std::vector<ListViewWindow::Row> sorted;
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
  if (ListViewWindow* v = view(m_hWnd)) {
    v->extended = style;
    v->invalidate();
  }
}
void CListCtrl::SetImageList(const CImageList& images) const {
  if (ListViewWindow* v = view(m_hWnd)) {
    v->images = images;
    v->invalidate();
  }
}
void CListCtrl::SetRowHeight(int height) const {
  if (ListViewWindow* v = view(m_hWnd)) {
    v->height = height;
    v->invalidate();
  }
}
