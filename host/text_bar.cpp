#include "text_bar.h"

#include "core/translation.h"
#include "core/units.h"
#include "windows/device_context.h"
#include "windows/main_window.h"
#include "windows/message_loop.h"
#include "windows/window.h"

static constexpr int margin = 3, rowHeight = 24, colorWidth = 120, heightWidth = 70;
static constexpr int stackWidth = 36, barHeight = rowHeight + 2 * margin;
static constexpr int barWidth = 6 * margin + 3 * rowHeight + stackWidth + colorWidth + heightWidth;

void TextBar::Switch::OnPaint() {
  CPaintDC dc(*this);
  const CRect room = GetClientRect();
  dc.FillSolidRect(room, GetSysColor(isOn ? COLOR_HIGHLIGHT : COLOR_BTNFACE));
  dc.SetBkMode(TRANSPARENT);
  dc.SetTextColor(GetSysColor(isOn ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT));
  CFont font = GetFont();
  if (GetDlgCtrlID() == kBold) font = font.bold();
  font.italic = GetDlgCtrlID() == kItalic;
  font.underline = GetDlgCtrlID() == kUnderlined;
  dc.SelectObject(font);
  dc.DrawText(GetWindowText(), room, DT_SINGLELINE | DT_CENTER | DT_VCENTER);
}

BOOL TextBar::HeightField::PreTranslateMessage(MSG* message) {
  if (message->message != WM_KEYDOWN) return FALSE;
  const bool ends = message->wParam == VK_RETURN || message->wParam == VK_TAB;
  if (!ends && message->wParam != VK_ESCAPE) return FALSE;
  if (ends) GetParent()->SendMessage(WM_COMMAND, MAKEWPARAM(kHeight, 0));
  SetModify(false);
  commandLineWindow()->SetFocus();
  return TRUE;
}

TextBar::TextBar(std::function<void(Part)> chosen) : chosen_(std::move(chosen)) {
  Create(L"TextBar", L"", WS_CHILD, {0, 0, barWidth, barHeight}, drawingView(), 0);
  window()->isPlain = false;
  constexpr std::pair<const wchar_t*, Text> letters[] = {
      {L"B", {0, L"Bold (Ctrl+B)"}}, {L"I", {0, L"Italic (Ctrl+I)"}}, {L"U", {0, L"Underlined (Ctrl+U)"}}};
  int x = margin;
  for (int i = 0; i < 3; ++i, x += rowHeight) {
    switches_[i].Create(L"Switch", letters[i].first, WS_CHILD | WS_VISIBLE,
                        {x, margin, x + rowHeight, margin + rowHeight}, this, kBold + i);
    switches_[i].SetTip(letters[i].second);
  }
  x += margin;
  stack_.Create(L"Switch", L"a/b", WS_CHILD | WS_VISIBLE, {x, margin, x + stackWidth, margin + rowHeight}, this,
                kStack);
  stack_.SetTip(Text{0, L"Stacks or unstacks a fraction such as 3/4"});
  x += stackWidth + margin;
  color_.Create(L"ComboBox", L"", WS_CHILD | WS_VISIBLE | CBS_DROPDOWNLIST | CBS_OWNERDRAWFIXED | CBS_HASSTRINGS,
                {x, margin, x + colorWidth, margin + rowHeight}, this, kColor);
  color_.AddItems();
  color_.SetTip(Text{0, L"Text color"});
  x += colorWidth + margin;
  height_.Create(L"Edit", L"", WS_CHILD | WS_VISIBLE | WS_BORDER | ES_AUTOHSCROLL,
                 {x, margin, x + heightWidth, margin + rowHeight}, this, kHeight);
  height_.SetTip(Text{0, L"Text height (press Enter to apply)"});
  on(BN_CLICKED, {kBold, kItalic, kUnderlined, kHeight, kStack}, &TextBar::choose);
  on(CBN_SELCHANGE, kColor, &TextBar::choose);
  on(CBN_CLOSEUP, kColor, [] { commandLineWindow()->SetFocus(); });  // also if nothing was chosen
  ShowWindow(SW_SHOW);
}

void TextBar::choose(int part) {
  if (part == kBold) look_.isBold = !look_.isBold;
  if (part == kItalic) look_.isItalic = !look_.isItalic;
  if (part == kUnderlined) look_.isUnderlined = !look_.isUnderlined;
  if (part == kColor) look_.color = color_.GetCurrentItemColor();
  double height = 0;
  const bool isHeight = kvdbDisToF(height_.GetWindowText(), kCurrentUnit, height) == RTNORM && height > 0;
  if (part == kHeight && isHeight) look_.height = height;
  if (part != kHeight || isHeight) chosen_(Part(part));
  if (part != kHeight) commandLineWindow()->SetFocus();
}

void TextBar::show(const Look& look) {
  look_ = look;
  const bool on[] = {look.isBold, look.isItalic, look.isUnderlined};
  for (int i = 0; i < 3; ++i) {
    if (std::exchange(switches_[i].isOn, on[i]) != on[i]) switches_[i].Invalidate();
  }
  color_.SetCurrentColor(look.color);
  if (!height_.HasFocus()) {
    height_.SetWindowText(kvdbRToS(look.height));
    height_.SetModify(false);
  }
}

int topOfBarBeside(const CRect& text, int barHeight) {
  constexpr int around = 60;  // pixels; keeps the line or row above visible
  const int below = drawingView()->GetClientRect().bottom - barHeight;
  return text.top - around < barHeight && text.bottom + around <= below ? below : 0;
}

CRect TextBar::roomBeside(const CRect& text, const CRect& window) const {
  CRect room = window;
  const int top = topOfBarBeside(text, barHeight);
  if (top)
    room.bottom = std::min(room.bottom, top);
  else
    room.top = std::max(room.top, barHeight);
  return room;
}

void TextBar::placeBeside(const CRect& text) {
  const int top = topOfBarBeside(text, barHeight), right = drawingView()->GetClientRect().right;
  const int left = std::clamp(text.left, 0, std::max(right - barWidth, 0));
  if (const CRect place{left, top, left + barWidth, top + barHeight}; place != window()->frame) MoveWindow(place);
}

void TextBar::OnPaint() {
  CPaintDC dc(*this);
  dc.FillSolidRect(GetClientRect(), GetSysColor(COLOR_BTNFACE));
  dc.FrameRect(GetClientRect(), CBrush{GetSysColor(COLOR_FRAME)});
}
