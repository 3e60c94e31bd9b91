#include "windows/tip_window.h"

#include "windows/device_context.h"
#include "windows/window.h"

static constexpr int widest = 345, edge = 6;

class TipWindow final : public Window {
 public:
  void paint(CDC& dc) override {
    dc.FillSolidRect(client(), GetSysColor(COLOR_INFOBK));
    dc.FrameRect(client(), CBrush{0x767676});
    dc.SetBkMode(TRANSPARENT);
    CRect room = client();
    room.DeflateRect(edge, edge / 2);
    dc.DrawText(text_, room, DT_WORDBREAK | DT_NOPREFIX);
  }
};
static const WindowKind<TipWindow> tipKind(L"Tip");

HWND showTip(const Window& over, CPoint at, const OdString& text) {
  const CFont font;
  int width = 0, height = 0;
  for (const OdString& line : wrapText(font, text, widest))
    width = std::max(width, textExtent(font, line).cx), height += fontMetrics(font).height;
  const CRect frame{at.x, at.y + 18, at.x + width + 2 * edge, at.y + 18 + height + edge};
  Window* tip = Window::make({L"Tip", over.handle, 0, WS_POPUP, 0, text, frame, font});
  tip->show(true);
  return tip->handle;
}
