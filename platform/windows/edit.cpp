#include "windows/controls.h"
#include "windows/edit_window.h"

static EditWindow* edit(HWND window) { return Window::of<EditWindow>(window); }

void CEdit::SetSel(int from, int to) const {
  if (edit(m_hWnd)) edit(m_hWnd)->select(from, to);
}
void CEdit::GetSel(int& from, int& to) const {
  from = to = 0;
  if (edit(m_hWnd)) {
    from = edit(m_hWnd)->selectionStart();
    to = edit(m_hWnd)->selectionEnd();
  }
}
void CEdit::ReplaceSel(std::wstring_view text, bool undoable) const {
  if (edit(m_hWnd)) edit(m_hWnd)->replaceSelection(text, undoable);
}
void CEdit::LimitText(int characters) const {
  if (edit(m_hWnd)) edit(m_hWnd)->limit = characters > 0 ? characters : 1 << 30;
}
void CEdit::SetReadOnly(bool on) const { ModifyStyle(on ? 0 : ES_READONLY, on ? ES_READONLY : 0); }
bool CEdit::Undo() const { return edit(m_hWnd) && edit(m_hWnd)->undo(); }
