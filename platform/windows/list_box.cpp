#include "windows/controls.h"
#include "windows/list_box_window.h"

static ListBoxWindow* list(HWND window) { return Window::of<ListBoxWindow>(window); }

int CListBox::AddString(std::wstring_view text, LPARAM data) const {
  return list(m_hWnd) ? list(m_hWnd)->add(-1, {OdString(text), data}, true) : LB_ERR;
}
int CListBox::InsertString(int index, std::wstring_view text, LPARAM data) const {
  return list(m_hWnd) ? list(m_hWnd)->add(index, {OdString(text), data}, false) : LB_ERR;
}
int CListBox::DeleteString(int index) const {
  ListBoxWindow* l = list(m_hWnd);
  if (!l || !l->has(index)) return LB_ERR;
  l->remove(index);
  return int(l->entries.size());
}
void CListBox::ResetContent() const {
  if (list(m_hWnd)) list(m_hWnd)->clear();
}
int CListBox::GetCount() const { return list(m_hWnd) ? int(list(m_hWnd)->entries.size()) : 0; }
int CListBox::GetCurSel() const {
  ListBoxWindow* l = list(m_hWnd);
  return !l ? LB_ERR : l->style & LBS_EXTENDEDSEL ? l->caret : l->selection();
}
int CListBox::SetCurSel(int index) const {
  ListBoxWindow* l = list(m_hWnd);
  if (!l) return LB_ERR;
  l->selectOnly(l->has(index) ? index : -1);
  return l->has(index) ? index : LB_ERR;
}
bool CListBox::GetSel(int index) const {
  ListBoxWindow* l = list(m_hWnd);
  return l && l->has(index) && l->entries[size_t(index)].selected;
}
int CListBox::SetSel(int index, bool on) const {
  ListBoxWindow* l = list(m_hWnd);
  if (!l || (index != -1 && !l->has(index))) return LB_ERR;
  if (index == -1) {
    for (auto& entry : l->entries) entry.selected = on;
  } else {
    l->entries[size_t(index)].selected = on;
    if (on && l->caret < 0) l->caret = index;  // arrow keys start from this entry
  }
  l->invalidate();
  return 0;
}
int CListBox::GetSelCount() const { return int(GetSelItems().size()); }
std::vector<int> CListBox::GetSelItems() const {
  std::vector<int> out;
  for (int i = 0; i < GetCount(); ++i)
    if (GetSel(i)) out.push_back(i);
  return out;
}
int CListBox::GetCaretIndex() const { return list(m_hWnd) ? list(m_hWnd)->caret : LB_ERR; }
void CListBox::SetCaretIndex(int index) const {
  ListBoxWindow* l = list(m_hWnd);
  if (l && l->has(index)) {
    l->caret = index;
    l->reveal(index);
    l->invalidate();
  }
}
OdString CListBox::GetText(int index) const { return list(m_hWnd) ? list(m_hWnd)->itemText(index) : OdString(); }
LPARAM CListBox::GetItemData(int index) const {
  ListBoxWindow* l = list(m_hWnd);
  return l && l->has(index) ? l->entries[size_t(index)].data : LB_ERR;
}
int CListBox::SetItemData(int index, LPARAM data) const {
  ListBoxWindow* l = list(m_hWnd);
  if (!l || !l->has(index)) return LB_ERR;
  l->entries[size_t(index)].data = data;
  return 0;
}
int CListBox::FindString(int after, std::wstring_view text) const {
  return list(m_hWnd) ? list(m_hWnd)->find(after, text, false) : LB_ERR;
}
int CListBox::FindStringExact(int after, std::wstring_view text) const {
  return list(m_hWnd) ? list(m_hWnd)->find(after, text, true) : LB_ERR;
}
CRect CListBox::GetItemRect(int index) const {
  return list(m_hWnd) && list(m_hWnd)->has(index) ? list(m_hWnd)->entryRect(index) : CRect();
}
int CListBox::ItemFromPoint(CPoint point) const { return list(m_hWnd) ? list(m_hWnd)->entryAt(point) : -1; }

void CListBox::SetTabStops(int units) const {
  ListBoxWindow* l = list(m_hWnd);
  if (l) {
    l->tabStop = units * GetDialogBaseUnits().cx / 4;
    l->invalidate();
  }
}

void CListBox::SetPicture(int index, const HBITMAP& picture) const {
  ListBoxWindow* l = list(m_hWnd);
  if (l && l->has(index)) {
    l->entries[size_t(index)].picture = picture;
    l->invalidate();
  }
}

void CCheckListBox::PreSubclassWindow() { ModifyStyle(0, LBS_CHECKBOXES); }
void CCheckListBox::SetCheck(int index, int state) const {
  ListBoxWindow* l = list(m_hWnd);
  if (l && l->has(index)) {
    l->entries[size_t(index)].check = state;
    l->invalidate();
  }
}
int CCheckListBox::GetCheck(int index) const {
  ListBoxWindow* l = list(m_hWnd);
  return l && l->has(index) ? l->entries[size_t(index)].check : 0;
}
