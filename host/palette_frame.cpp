#include "palette_frame.h"

#include "core/translation.h"
#include "windows/device_context.h"
#include "windows/edit_window.h"
#include "windows/message_loop.h"
#include "windows/notification.h"
#include "windows/window.h"

void drawSide(CDC& dc, const CRect& room, bool isLeft) {
  const auto [x, y] = room.CenterPoint();
  const CRect box{x - 6, y - 5, x + 6, y + 5};
  dc.FrameRect(box, CBrush{GetSysColor(COLOR_MARK)});
  dc.FillSolidRect(isLeft ? CRect{box.left, box.top, x - 1, box.bottom} : CRect{x + 1, box.top, box.right, box.bottom},
                   GetSysColor(COLOR_MARK));
}

// Draws the button for automatic rolling up: an arrow, or a pin.
static void drawRoll(CDC& dc, const CRect& room, bool isOn) {
  const auto [x, y] = room.CenterPoint();
  dc.SelectObject(CPen{PS_SOLID, 1, GetSysColor(COLOR_MARK)});
  dc.Polyline({{x - 6, y - 5}, {x + 6, y - 5}});
  const int tip = isOn ? 4 : -2, end = isOn ? -1 : 3;
  dc.Polyline({{x - 5, y + end}, {x, y + tip}, {x + 5, y + end}});
}

PaletteDock::Frame::Frame(PaletteDock& dock, Palette& palette, CWnd& main) : dock_(dock), palette_(palette) {
  const CWnd& inside = *FromHandle(palette.window);
  Create(L"PaletteFrame", inside.GetWindowText(), WS_POPUP | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME, palette.place,
         &main, 0);
  window()->isPlain = false;
  inside.window()->setParent(window());
  OnSize(0, 0, 0);
  // The desktop may have moved it up when it was unrolled: when rolled up, it returns to its previous position.
  if (palette.rolls) {
    rolledAt_ = palette.place.TopLeft();
    SetTimer(1, tick);
  }
}

CRect PaletteDock::Frame::whole() const {
  const CRect now = window()->frame;
  return isRolled_ ? CRect{now.left, now.top, now.right, now.top + height_} : now;
}

void PaletteDock::Frame::OnSize(UINT, int, int) {
  if (isRolled_) return;
  const CRect room = GetClientRect();
  FromHandle(palette_.window)->MoveWindow({0, headingHeight, room.right, room.bottom});
}

void PaletteDock::Frame::OnClose() { ::SendMessage(palette_.window, WM_CLOSE); }

void PaletteDock::Frame::OnGetMinMaxInfo(MINMAXINFO& limits) {
  const CSize least = palette_.leastSize();
  limits.ptMinTrackSize = {least.cx, isRolled_ ? headingHeight : least.cy + headingHeight};
}

void PaletteDock::Frame::OnTimer(uintptr_t) {
  constexpr int patience = 3;
  const Window* focus = focusWindow();
  const bool isTypedInto = dynamic_cast<const EditWindow*>(focus) && focus->isInside(window());
  const bool hasOpenList = std::ranges::any_of(
      topLevelWindows(), [](const Window* top) { return top->isShown() && (top->style & WS_CAPTION) != WS_CAPTION; });
  const bool isUsed = window()->frame.PtInRect(GetCursorPos()) || captureWindow() || isTypedInto || hasOpenList;
  away_ = isUsed && !isRolled_ ? 0 : away_ + 1;
  if (isUsed && !isRolled_ && !opened_) opened_ = window()->frame.TopLeft();
  if (isRolled_ ? isUsed : away_ >= patience) roll(!isRolled_);
}

void PaletteDock::Frame::roll(bool up) {
  if (up == isRolled_) return;
  CRect place = whole();
  if (up) {
    height_ = place.Height();
    const bool isMoved = opened_ && *opened_ != place.TopLeft();
    if (rolledAt_ && !isMoved)
      place.OffsetRect(0, std::clamp(rolledAt_->y, place.top, place.bottom - headingHeight) - place.top);
    place.bottom = place.top + headingHeight;
  } else {
    rolledAt_ = place.TopLeft();
    opened_.reset();
  }
  isRolled_ = up;
  away_ = 0;
  MoveWindow(place);
}

void PaletteDock::Frame::OnPaint() {
  CPaintDC dc(*this);
  dc.FillSolidRect({0, 0, GetClientRect().right, headingHeight}, GetSysColor(COLOR_BTNFACE));
  drawSide(dc, signAt(0), true);
  drawSide(dc, signAt(1), false);
  drawRoll(dc, signAt(kRoll), palette_.rolls);
}

OdString PaletteDock::Frame::GetToolTip(CPoint point) const {
  constexpr Text left{0, L"Dock on the left"};
  constexpr Text right{0, L"Dock on the right"};
  constexpr Text rollUp{0, L"Hide the palette automatically"};
  constexpr Text stay{0, L"Keep the palette open"};
  if (signAt(kRoll).PtInRect(point)) return OdString(palette_.rolls ? stay : rollUp);
  return signAt(0).PtInRect(point) ? OdString(left) : signAt(1).PtInRect(point) ? OdString(right) : OdString();
}

void PaletteDock::Frame::OnLButtonUp(UINT, CPoint point) {
  if (signAt(kRoll).PtInRect(point)) {
    palette_.rolls = !palette_.rolls;
    if (palette_.rolls)
      SetTimer(1, tick);
    else
      KillTimer(1);
    if (!palette_.rolls) roll(false);  // clicked before it has unrolled by itself
    Invalidate();
  }
  for (const Side side : {kLeft, kRight}) {
    if (!signAt(side == kRight).PtInRect(point)) continue;
    runLater([dock = &dock_, palette = &palette_, side] {
      dock->put(*palette, side);
      palette->show();
    });
  }
}
