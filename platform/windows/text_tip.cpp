#include "windows/text_tip.h"

#include "windows/device_context.h"

OdString cutOffText(const CWnd& control, const OdString& text, int width) {
  return textExtent(control.GetFont(), text).cx > width ? text : OdString();
}

void CPwUiTextTip::show(const CWnd& over, const CRect& room, const OdString& text, int milliseconds) {
  const CSize size = textExtent(over.GetFont(), text);
  CRect place{room.left, room.top, room.left + size.cx, std::max(room.top + size.cy, room.bottom)};
  place.DeflateRect(-2, -2);
  over.ClientToScreen(place);
  over_ = &over;
  if (!m_hWnd) Create(L"Tip", L"", WS_POPUP, place, over.GetTopLevelParent(), 0, WS_EX_TOOLWINDOW);
  SetFont(over.GetFont());
  SetWindowText(text);
  MoveWindow(place);
  ShowWindow(SW_SHOWNA);
  SetTimer(1, milliseconds);
}

void CPwUiTextTip::hide(const CWnd& over) {
  if (over_ == &over) Hide();
}

void CPwUiTextTip::Hide() {
  KillTimer(1);
  ShowWindow(SW_HIDE);
}

void CPwUiTextTip::OnPaint() {
  CPaintDC dc(*this);
  dc.FillSolidRect(GetClientRect(), GetSysColor(COLOR_INFOBK));
  dc.FrameRect(GetClientRect(), CBrush{0});
  dc.SelectObject(GetFont());
  dc.SetBkMode(TRANSPARENT);
  dc.DrawText(GetWindowText(), GetClientRect(), DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
}
