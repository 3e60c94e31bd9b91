#include "palette_dock.h"

#include "command_area.h"
#include "core/text.h"
#include "palette_frame.h"
#include "services/palette_set.h"
#include "windows/device_context.h"
#include "windows/message_loop.h"
#include "windows/notification.h"
#include "windows/pointer_shapes.h"
#include "windows/window.h"

static constexpr int edgeWidth = 5, usualWidth = 300, leastWidth = 200;
static constexpr int leastDrawing = 480;  // minimum width; the buttons below the drawing need it
static constexpr CPoint usualCorner{100, 100};

static ProfileKey settings() { return currentProfile() / L"MainWindow" / L"Palettes"; }
static ProfileKey settingsOf(const OdString& name) { return settings() / name; }

bool PaletteDock::Palette::isOpen() const {
  const Window* shown = Window::of(window);
  return shown && shown->style & WS_VISIBLE;
}

CKvRxPaletteSet& PaletteDock::Palette::set() const { return dynamic_cast<CKvRxPaletteSet&>(*CWnd::FromHandle(window)); }

int64_t PaletteDock::Palette::lastUse() const { return set().lastUse; }

// Shows it in the same way as its command.
void PaletteDock::Palette::show() const {
  set().ShowPane(true);
  typeIntoCommandLine();
}

CSize PaletteDock::Palette::leastSize() const {
  const CSize own = set().GetMinimumSize();
  return {std::max(own.cx, leastWidth), std::max(own.cy, 100)};
}

PaletteDock::PaletteDock(CWnd& main) : main_(main) {
  columns_[kRight].width = int(settings().integer(L"RightWidth", usualWidth));
  columns_[kLeft].width = int(settings().integer(L"LeftWidth", leastWidth));
}

PaletteDock::~PaletteDock() = default;

void PaletteDock::close() {
  for (const auto& palette : palettes_) Window::of(palette->window)->setParent(main_.window());
}

void PaletteDock::noteAll() const {
  settings().setInteger(L"RightWidth", columns_[kRight].width);
  settings().setInteger(L"LeftWidth", columns_[kLeft].width);
  OdString open;
  for (const auto& palette : palettes_) {
    note(*palette);
    if (palette->isOpen()) open += (open.empty() ? L"" : L" ") + palette->name;
  }
  settings().setText(L"Open", open);
}

void PaletteDock::reopen() {
  auto* all = CKvRxPaletteSetManager::instancePtr();
  // On the first start, open the palettes with the most common commands, for new users.
  const OdString none = L"-", first = L"TOOLPALETTES", second = L"PROPERTIES";
  OdString open = settings().text(L"Open", none);
  if (open == none) {
    open = first + L" " + second;
    settingsOf(first).setInteger(L"Side", kLeft);
  }
  for (size_t start = 0; all && start < open.size();) {
    const size_t end = std::min(open.find(L' ', start), open.size());
    if (CKvRxPaletteSet* palette = all->find(open.substr(start, end - start))) {
      palette->ShowPane(true, true, false);
      palette->lastUse = settingsOf(palette->name()).integer(L"LastUse", palette->lastUse);
    }
    start = end + 1;
  }
}

void PaletteDock::note(const Palette& palette) const {
  const ProfileKey key = settingsOf(palette.name);
  const CRect place = palette.frame ? palette.frame->whole() : palette.place;
  key.setInteger(L"Side", palette.side);
  key.setInteger(L"Rolls", palette.rolls);
  key.setInteger(L"Share", int(palette.share * 1000));
  key.setInteger(L"LastUse", palette.set().lastUse);
  key.setInteger(L"Left", place.left);
  key.setInteger(L"Top", place.top);
  key.setInteger(L"Width", place.Width());
  key.setInteger(L"Height", place.Height());
}

void PaletteDock::adopt(HWND window) {
  auto palette = std::make_unique<Palette>();
  palette->window = window;
  palette->name = palette->set().name();
  const ProfileKey key = settingsOf(palette->name);
  const int left = int(key.integer(L"Left", usualCorner.x)), top = int(key.integer(L"Top", usualCorner.y));
  const int width = int(key.integer(L"Width", usualWidth)), height = int(key.integer(L"Height", 500));
  palette->place = {left, top, left + width, top + height};
  palette->rolls = key.integer(L"Rolls", 0);
  palette->share = std::max(int(key.integer(L"Share", 1000)), 1) / 1000.0;
  palettes_.push_back(std::move(palette));
  put(*palettes_.back(), Side(std::clamp(int(key.integer(L"Side", kRight)), 0, int(kFloats))));
}

// Finds a position above the drawing for a palette that was never moved: beside the others if there is room.
void PaletteDock::giveFreePlace(Palette& palette) {
  constexpr int away = 20;
  const CSize size = palette.place.Size();
  int right = usualCorner.x;
  for (const Palette* docked : openAt(kLeft)) right = Window::of(docked->window)->frame.right + away;
  for (const auto& other : palettes_)
    if (other.get() != &palette && other->frame && other->isOpen())
      right = std::max(right, other->frame->whole().right + away);
  if (right + size.cx > main_.GetClientRect().right) return;
  palette.place = {right, usualCorner.y, right + size.cx, usualCorner.y + size.cy};
}

void PaletteDock::put(Palette& palette, Side side) {
  palette.side = side;
  if (side == kFloats) {
    if (palette.place.TopLeft() == usualCorner) giveFreePlace(palette);
    const auto hides = [&](const auto& other) {  // would cover another floating palette exactly
      if (other.get() == &palette || !other->frame || !other->isOpen()) return false;
      const CPoint offset = palette.place.TopLeft() - other->frame->whole().TopLeft();
      return std::max(std::abs(offset.x), std::abs(offset.y)) < headingHeight;
    };
    while (std::ranges::any_of(palettes_, hides)) palette.place.OffsetRect(headingHeight, headingHeight);
    palette.frame = std::make_unique<Frame>(*this, palette, main_);
    return;
  }
  Window::of(palette.window)->setParent(main_.window());
  if (palette.frame) palette.place = palette.frame->whole();
  palette.frame.reset();
}

std::vector<PaletteDock::Palette*> PaletteDock::openAt(Side side) {
  std::vector<Palette*> open;
  for (const auto& palette : palettes_)
    if (palette->side == side && palette->isOpen()) open.push_back(palette.get());
  return open;
}

bool PaletteDock::follow() {
  for (const Window* top : topLevelWindows())
    if (top->kind == L"Palette" && top->isShown()) adopt(top->handle);
  for (const auto& palette : palettes_) {
    if (palette->frame && bool(palette->frame->IsWindowVisible()) != palette->isOpen())
      palette->frame->ShowWindow(palette->isOpen() ? SW_SHOW : SW_HIDE);
    if (focusWindow() && focusWindow()->isInside(Window::of(palette->window))) palette->set().noteUse();
  }
  bool isNew = false;
  for (const Side side : {kRight, kLeft}) {
    std::vector<HWND> shown;
    const std::vector<Palette*> open = openAt(side);
    for (const Palette* palette : open) shown.push_back(palette->window);
    isNew |= std::exchange(columns_[side].shown, shown) != shown;
    isNew |= !open.empty() && std::ranges::max(open, {}, &Palette::lastUse)->isFolded;
  }
  return isNew;
}

// Distributes the height of a side among its palettes. If there isn't enough room, the least recently used ones are
// folded to their headings. The others get their shares, but at least their minimum height.
void PaletteDock::shareHeight(std::vector<Palette*> open, int height) {
  constexpr int folded = headingHeight + edgeWidth;
  std::ranges::sort(open, std::greater{}, &Palette::lastUse);
  int spare = height - folded * int(open.size());
  double room = height, shares = 0;
  for (Palette* palette : open) {
    const int least = palette->leastSize().cy;
    palette->isFolded = palette != open.front() && least > spare;
    if (palette->isFolded)
      room -= folded;
    else
      shares += palette->share;
    if (!palette->isFolded) spare -= least;
  }
  const auto least = [](const Palette* palette) { return folded + palette->leastSize().cy; };
  std::ranges::sort(open, std::greater{}, [&](const Palette* palette) { return least(palette) / palette->share; });
  for (Palette* palette : open) {
    palette->height = folded;
    if (palette->isFolded) continue;
    palette->height = std::min(std::max<double>(least(palette), palette->share * room / shares), room);
    room -= palette->height;
    shares -= palette->share;
  }
}

// Preserves a minimum width for the drawing, as far as the palettes can shrink.
CRect PaletteDock::arrange(const CRect& room) {
  int widths[2] = {}, spare[2] = {}, lacking = leastDrawing - room.Width();
  for (const Side side : {kRight, kLeft}) {
    int least = 0;
    for (const Palette* palette : openAt(side)) least = std::max(least, palette->leastSize().cx);
    if (!least) continue;
    least = std::min(least, room.Width() * 3 / 4);
    widths[side] = std::max(columns_[side].width, least);
    spare[side] = widths[side] - least;
    lacking += widths[side] + edgeWidth;
  }
  const int allSpare = spare[kRight] + spare[kLeft];
  lacking = std::clamp(lacking, 0, allSpare);
  CRect rest = room;
  edges_.clear();
  for (const Side side : {kRight, kLeft}) {
    const std::vector<Palette*> open = openAt(side);
    if (open.empty()) continue;
    const int width = widths[side] - (allSpare ? lacking * spare[side] / allSpare : 0);
    CRect place = room;
    if (side == kRight) {
      place.left = room.right - width;
      rest.right = place.left - edgeWidth;
      edges_.push_back({{rest.right, room.top, place.left, room.bottom}, side});
    } else {
      place.right = room.left + width;
      rest.left = place.right + edgeWidth;
      edges_.push_back({{place.right, room.top, rest.left, room.bottom}, side});
    }
    shareHeight(open, room.Height());
    double used = 0;
    for (size_t i = 0; i < open.size(); ++i) {
      const int top = room.top + int(used);
      used += open[i]->height;
      const bool isLast = i + 1 == open.size();
      const int end = isLast ? room.bottom : room.top + int(used);
      const int bottom = open[i]->isFolded ? top + headingHeight : isLast ? end : end - edgeWidth;
      CWnd::FromHandle(open[i]->window)->MoveWindow({place.left, top + headingHeight, place.right, bottom});
      if (!isLast && !open[i]->isFolded && !open[i + 1]->isFolded)
        edges_.push_back({{place.left, bottom, place.right, end}, side, open[i], open[i + 1]});
    }
  }
  return rest;
}

CRect PaletteDock::headingOf(const Palette& palette) {
  const CRect place = Window::of(palette.window)->frame;
  return {place.left, place.top - headingHeight, place.right, place.top};
}
CRect PaletteDock::signOf(const Palette& palette, int sign) {
  const CRect heading = headingOf(palette);
  const int right = heading.right - sign * headingHeight;
  return {right - headingHeight, heading.top, right, heading.bottom};
}

void PaletteDock::paint(CDC& dc) const {
  dc.SetBkMode(TRANSPARENT);
  dc.SetTextColor(GetSysColor(COLOR_WINDOWTEXT));
  for (const auto& palette : palettes_) {
    if (!palette->isOpen() || palette->side == kFloats) continue;
    const CRect heading = headingOf(*palette);
    dc.FillSolidRect(heading, GetSysColor(COLOR_CAPTION));
    const CRect text{heading.left + 8, heading.top, signOf(*palette, kSigns - 1).left, heading.bottom};
    dc.DrawText(CWnd::FromHandle(palette->window)->GetWindowText(), text,
                DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS | DT_NOPREFIX);
    dc.SelectObject(CPen{PS_SOLID, 1, GetSysColor(COLOR_MARK)});
    const auto [x, y] = signOf(*palette, kClose).CenterPoint();
    dc.Polyline({{x - 4, y - 4}, {x + 4, y + 4}});
    dc.Polyline({{x - 4, y + 4}, {x + 4, y - 4}});
    const auto [u, v] = signOf(*palette, kFloat).CenterPoint();
    dc.Polyline({{u - 2, v - 5}, {u + 5, v - 5}, {u + 5, v + 2}, {u - 2, v + 2}, {u - 2, v - 5}});
    dc.Polyline({{u - 2, v - 2}, {u - 5, v - 2}, {u - 5, v + 5}, {u + 2, v + 5}, {u + 2, v + 2}});
    drawSide(dc, signOf(*palette, kOther), palette->side == kRight);
  }
}

LRESULT PaletteDock::pointerAt(CPoint point) const {
  const auto under = std::ranges::find_if(edges_, [&](const Edge& edge) { return edge.place.PtInRect(point); });
  const Edge* edge = draggedEdge_ ? &*draggedEdge_ : under != edges_.end() ? &*under : nullptr;
  return !edge ? IDC_ARROW : edge->above ? IDC_SIZENS : IDC_SIZEWE;
}

void PaletteDock::dragEdge(CPoint to) {
  const auto& [place, side, above, below] = *draggedEdge_;
  if (!above) {
    const int all = main_.GetClientRect().right;
    int most = all - leastDrawing - edgeWidth;
    for (const Edge& edge : edges_) {  // the other side keeps its present width
      if (edge.above || edge.side == side) continue;
      columns_[edge.side].width = edge.side == kRight ? all - edge.place.right : edge.place.left;
      most -= columns_[edge.side].width + edgeWidth;
    }
    columns_[side].width = std::max(std::min(side == kRight ? all - to.x : to.x, most), leastWidth);
    return;
  }
  const int top = headingOf(*above).top, height = Window::of(below->window)->frame.bottom - top;
  const int least = headingHeight + above->leastSize().cy, most = height - headingHeight - below->leastSize().cy;
  const double both = above->share + below->share;
  above->share = both * std::max(std::min(to.y - top, most), least) / height;
  below->share = both - above->share;
}

bool PaletteDock::press(CPoint point) {
  pressed_ = point;
  for (const Edge& edge : edges_)
    if (edge.place.PtInRect(point)) {
      draggedEdge_ = edge;
      return true;
    }
  for (const auto& palette : palettes_) {
    if (!palette->isOpen() || palette->side == kFloats || !headingOf(*palette).PtInRect(point)) continue;
    dragged_ = palette.get();
    return true;
  }
  return false;
}

// Dragging a heading away undocks the palette.
void PaletteDock::move(CPoint point) {
  if (draggedEdge_) return dragEdge(point);
  if (!dragged_) return;
  constexpr int away = 15;
  const bool isAway = std::max(std::abs(point.x - pressed_.x), std::abs(point.y - pressed_.y)) > away;
  if (dragged_->side != kFloats && !isAway) return;
  if (dragged_->side != kFloats) {
    held_ = pressed_ - headingOf(*dragged_).TopLeft();
    put(*dragged_, kFloats);
    dragged_->frame->ShowWindow(SW_SHOW);
  }
  // The desktop reports the window's position late, so only the mouse position is used.
  const CPoint corner = point - held_;
  const CSize size = dragged_->frame->window()->frame.Size();
  dragged_->frame->MoveWindow({corner.x, corner.y, corner.x + size.cx, corner.y + size.cy});
}

// A palette released at the left or right edge of the main window is docked there.
void PaletteDock::release(CPoint point) {
  draggedEdge_.reset();
  Palette* palette = std::exchange(dragged_, nullptr);
  if (!palette) return;
  if (palette->side == kFloats) {
    constexpr int nearEdge = 40;
    const CRect room = main_.GetClientRect();
    if (point.x < room.left + nearEdge) put(*palette, kLeft);
    if (point.x > room.right - nearEdge) put(*palette, kRight);
  } else if (signOf(*palette, kClose).PtInRect(point)) {
    return void(::PostMessage(palette->window, WM_CLOSE));
  } else if (signOf(*palette, kFloat).PtInRect(point)) {
    put(*palette, kFloats);
  } else if (signOf(*palette, kOther).PtInRect(point)) {
    put(*palette, palette->side == kRight ? kLeft : kRight);
  }
  if (palette->side != kFloats) palette->show();
}
