#include "screen_tip.h"

#include "core/color.h"
#include "core/profile.h"
#include "core/variables.h"
#include "graphics/depth_canvas.h"
#include "windows/device_context.h"

namespace {

constexpr int edge = 5, gap = 2;

// RAII guard: what is drawn during its lifetime is blended with the drawing behind it.
class SeeThrough {
 public:
  SeeThrough(Pixels& screen, const CRect& place, int percent) : screen_(screen), part_(percent / 100.0) {
    const int scale = int(screen.scale);
    left_ = std::clamp(place.left * scale, 0, screen.width);
    right_ = std::clamp(place.right * scale, left_, screen.width);
    top_ = std::clamp(place.top * scale, 0, screen.height);
    bottom_ = std::clamp(place.bottom * scale, top_, screen.height);
    if (part_ > 0) eachPixel([&](uint32_t& pixel) { before_.push_back(pixel); });
  }
  ~SeeThrough() {
    size_t i = 0;
    if (part_ > 0) eachPixel([&](uint32_t& pixel) { pixel = 0xFF000000 | mixed(pixel, before_[i++], part_); });
  }
  SeeThrough(const SeeThrough&) = delete;

 private:
  template <class F>
  void eachPixel(F act) {
    for (int y = top_; y < bottom_; ++y)
      for (int x = left_; x < right_; ++x) act(screen_.at(x, y));
  }
  Pixels& screen_;
  const double part_;  // transparency, from 0 to 1
  int left_, right_, top_, bottom_;
  std::vector<uint32_t> before_;
};

}  // namespace

ScreenTip::ScreenTip(Pixels& screen, bool isForInput) : screen_(screen), textColor_(GetSysColor(COLOR_WINDOWTEXT)) {
  if (!isForInput && !shortVariable(L"DYNTOOLTIPS")) return;
  const ProfileKey look = currentProfile() / L"Tooltip";
  font_.height -= std::clamp(int(look.integer(L"Size", 0)), -3, 6);
  transparency_ = std::clamp(int(look.integer(L"Transparency", 0)), 0, 100);
  const wchar_t* const color = shortVariable(L"BLOCKEDITOR") ? L"BlockEditorColor"
                               : shortVariable(L"TILEMODE")  ? L"ModelColor"
                                                             : L"LayoutColor";
  if (OdCmColor chosen; colorFromText(look.text(color), false, chosen)) {
    const uint32_t rgb = chosen.rgb();
    background_ = RGB(int(rgb >> 16), int(rgb >> 8), int(rgb));
    textColor_ = brightness(rgb) > 0.5 ? RGB(0, 0, 0) : RGB(255, 255, 255);
  }
}

void ScreenTip::add(const OdString& text, int widest) {
  if (text.empty()) return;
  for (const OdString& line : wrapText(font_, text, widest)) rows_.push_back({{{line}}, true});
}
void ScreenTip::add(std::vector<Field> fields) {
  if (!fields.empty()) rows_.push_back({std::move(fields)});
}

int ScreenTip::widthOf(const Row& row, const Field& field) const {
  constexpr int leastField = 44;
  return std::max(textExtent(font_, field.text).cx + 2 * edge, row.isText ? 0 : leastField);
}

CSize ScreenTip::size() const {
  CSize size;
  for (const Row& row : rows_) {
    int width = -gap;
    for (const Field& field : row.fields) width += widthOf(row, field) + gap;
    size.cx = std::max(size.cx, width);
    size.cy += fontMetrics(font_).height + (row.isText ? 0 : edge);
  }
  return size;
}

void ScreenTip::showAt(CPoint mouse, bool isAbove) {
  constexpr int away = 16;
  const CSize own = size(), room{int(screen_.width / screen_.scale), int(screen_.height / screen_.scale)};
  const bool isLeft = mouse.x + away + own.cx > room.cx;
  isAbove |= mouse.y + away + own.cy > room.cy;
  draw({mouse.x + (isLeft ? -away - own.cx : away), mouse.y + (isAbove ? -away - own.cy : away)});
}

void ScreenTip::showAtEdge() {
  const CSize own = size();
  draw({int(screen_.width / screen_.scale) / 2 - own.cx / 2, int(screen_.height / screen_.scale) - own.cy - 2 * edge});
}

void ScreenTip::draw(CPoint corner) {
  if (rows_.empty()) return;
  const CSize own = size();
  const SeeThrough through(screen_, {corner.x, corner.y, corner.x + own.cx, corner.y + own.cy}, transparency_);
  CDC dc(screen_);
  dc.SelectObject(font_);
  dc.SetBkMode(TRANSPARENT);
  for (const Row& row : rows_) {
    int x = corner.x;
    const int bottom = corner.y + fontMetrics(font_).height + (row.isText ? 0 : edge);
    for (const Field& field : row.fields) {
      const CRect place{x, corner.y, x + widthOf(row, field), bottom};
      x = place.right + gap;
      const COLORREF usual = GetSysColor(row.isText ? COLOR_INFOBK : COLOR_WINDOW);
      dc.FillSolidRect(place, field.isSelected ? GetSysColor(COLOR_HIGHLIGHT) : background_.value_or(usual));
      if (!row.isText) dc.FrameRect(place, CBrush{GetSysColor(field.isActive ? COLOR_HIGHLIGHT : COLOR_FRAME)});
      dc.SetTextColor(field.isSelected ? GetSysColor(COLOR_HIGHLIGHTTEXT) : textColor_);
      dc.DrawText(field.text, {place.left + edge, place.top, place.right, place.bottom},
                  DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
    }
    corner.y = bottom;
  }
}
