#include "windows/rich_text.h"

#include "windows/device_context.h"
#include "windows/edit_window.h"

COLORREF faultColor() { return usesDarkColors() ? RGB(255, 128, 118) : RGB(196, 32, 24); }

void AppendRichText(const CRichEditCtrl& control, std::wstring_view text, int look) {
  EditWindow* e = Window::of<EditWindow>(control.m_hWnd);
  if (!e) return;
  e->select(e->text().getLength(), -1);
  e->looks.resize(e->text().size());
  std::vector<uint8_t> all = e->looks;
  e->replaceSelection(text, false);
  all.resize(e->text().size(), uint8_t(look));
  e->looks = all;
  e->invalidate();
}
