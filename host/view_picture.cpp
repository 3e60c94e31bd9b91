#include "view_picture.h"

#include <chrono>

#include "editor/views.h"
#include "entities/hit.h"
#include "entities/spatial_index.h"
#include "entities/viewport.h"
#include "windows/message_loop.h"
#include "windows/screen.h"

double millisecondsOf(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

// Offset between the centres of two views in the picture of `from`: right and down, in pixels.
static OdGeVector2d offsetTo(const OdGsView& view, const OdGsView& from) {
  const OdGePoint3d middle = from.worldToDeviceMatrix() * view.target();
  return OdGeVector2d(middle.x - from.width() / 2.0, from.height() / 2.0 - middle.y) * screenScale();
}

static bool looksInSameDirection(const OdGsView& view, const OdGsView& old) {
  return view.upVector().isEqualTo(old.upVector()) &&
         (view.position() - view.target()).isParallelTo(old.position() - old.target()) &&
         view.isPerspective() == old.isPerspective();
}

// Whether the views differ only by an offset of whole pixels.
static bool isOnlyMoved(const OdGsView& view, const OdGsView& old, int& right, int& down) {
  const auto isSame = [](double a, double b) { return std::abs(a - b) <= 1e-9 * std::abs(b); };
  if (view.width() != old.width() || view.height() != old.height() || view.viewportId() != old.viewportId() ||
      !isSame(view.fieldHeight(), old.fieldHeight()) || view.faces != old.faces ||
      view.isPerspective() != old.isPerspective() || !view.upVector().isEqualTo(old.upVector()) ||
      !(view.position() - view.target()).isEqualTo(old.position() - old.target()))
    return false;
  right = down = 0;
  if (view.isPerspective()) return view.target().isEqualTo(old.target());  // any offset changes the perspective
  const OdGeVector2d offset = offsetTo(view, old), whole(std::round(offset.x), std::round(offset.y));
  constexpr double unseen = 0.05;
  right = int(whole.x);
  down = int(whole.y);
  return (offset - whole).length() <= unseen;
}

ViewPicture::Through ViewPicture::throughViewport(const SpaceOnScreen& space) {
  const auto viewport = open<OdDbViewport>(kvedGetCurViewportObjectId());
  if (!viewport || viewport->isPaperSpaceViewport()) return {};
  return {viewport->objectId(), viewThrough(space.view, *viewport)};
}

void ViewPicture::follow(const SpaceOnScreen& now, const DrawingChanges& changes) {
  now_ = now;
  changes_.add(changes);
  int right = 0, down = 0;
  if (isRefining()) {
    const bool isSame = now.block == drawn_.block && isOnlyMoved(now.view, drawn_.view, right, down) && !right && !down;
    if (isSame && changes_.isEmpty()) return;
    growing_.reset();
  }
  const bool isOther = drawn_.block != now.block || changes_.isOtherDrawing;
  if (growing_) {
    const bool fits = grows_.block == now.block && isOnlyMoved(now.view, grows_.view, right, down);
    if (fits && !changes_.isOtherDrawing) return showPreview();
    growing_.reset();
    changes_.all = true;
  }
  if (!isOther && !changes_.all && updatePicture()) return;
  begin();
}

// Updates the existing picture. Returns false if it has to be redrawn completely.
bool ViewPicture::updatePicture() {
  int right = 0, down = 0;
  const OdGsView& view = now_.view;
  if (!isOnlyMoved(view, drawn_.view, right, down)) return false;
  // Faces hide objects behind them, so shaded views can't be updated in parts.
  if (view.faces && (right || down || !changes_.isEmpty())) return false;
  if ((right || down) && !moveBy(right, down)) return false;
  if (changes_.isEmpty()) return true;
  if (!changes_.added.isEmpty() && !drawNewObjects(drawing_, now_, changes_.added)) return false;
  const bool isMovedWithin = changes_.changedView && moveWithin(changes_.changedView);
  if (changes_.changedView && !isMovedWithin) {
    OdGeExtents3d frame;
    if (open<OdDbViewport>(changes_.changedView)->getGeomExtents(frame) != eOk) return false;
    changes_.places.addExt(frame);
  }
  if (changes_.places.isValid() && !redraw(changes_.places)) return false;
  if (!isMovedWithin) through_ = throughViewport(now_);
  changes_ = {};
  return true;
}

bool ViewPicture::moveBy(int right, int down) {
  const bool isWhole = movePicture(drawing_, now_.view, now_.block, right, down, now_.options);
  drawing_.scale = screenScale();
  drawn_ = now_;
  through_ = throughViewport(now_);
  return isWhole;
}

static PixelBox inPixels(OdGeExtents3d box, const OdGsView& view, double margin) {
  box.transformBy(view.worldToDeviceMatrix());
  const int scale = screenScale();
  const auto pixel = [&](double value) { return int(std::clamp(value, -1e6, 1e6)) * scale; };
  return {pixel(box.minPoint.x - margin), pixel(view.height() - box.maxPoint.y - margin),
          pixel(box.maxPoint.x + margin), pixel(view.height() - box.minPoint.y + margin)};
}

// Returns false if it would take noticeably long.
bool ViewPicture::redraw(const OdGeExtents3d& places) {
  constexpr double margin = 64;  // in pixels; wide lines and point markers extend beyond the bounding box
  const PixelBox box = inPixels(places, now_.view, margin);
  const double width = std::min(box.right, drawing_.width) - std::max(box.left, 0),
               height = std::min(box.bottom, drawing_.height) - std::max(box.top, 0);
  if (width <= 0 || height <= 0) return true;
  if (cost_ * width * height > 2 * oneFrame * drawing_.width * drawing_.height) return false;
  return redrawPart(drawing_, now_.view, now_.block, box, now_.options);
}

// Whether objects of the layout or another viewport cover the inner part of a viewport.
static bool isCovered(const SpaceOnScreen& space, const OdDbViewport& viewport, const OdGeExtents3d& inner) {
  ViewPrism region = ViewPrism::all(space.view);
  const OdGePoint3d low = region.seen(inner.minPoint), high = region.seen(inner.maxPoint);
  region.polygon = {{low.x, low.y}, {high.x, low.y}, {high.x, high.y}, {low.x, high.y}};
  OdDbObjectIdArray others;
  for (OdDbObjectId id : drawOrder(space.block, region)) {
    if (id == viewport.objectId()) continue;
    if (id.objectClass() == OdDbViewport::desc() && !isPaperSpaceViewport(id)) return true;
    others.append(id);
  }
  constexpr int many = 500;  // beyond this number, checking them would take longer than drawing the viewport
  if (others.length() > many) return true;
  bool isAny = false;
  eachHit(others, space.view, region, true, [&](OdDbObjectId, Hit&&) { isAny = true; });
  return isAny;
}

// When the user pans within a viewport of a layout, moves its picture and draws only the edges.
bool ViewPicture::moveWithin(OdDbObjectId id) {
  const auto viewport = open<OdDbViewport>(id);
  int right = 0, down = 0;
  if (!viewport || through_.viewport != id || viewport->isNonRectClipOn() || viewport->view().perspective) return false;
  const OdGsView view = viewThrough(now_.view, *viewport);
  OdGeExtents3d frame;
  if (view.faces || !isOnlyMoved(view, through_.view, right, down) || viewport->getGeomExtents(frame) != eOk)
    return false;
  // Relative to the first picture, so that rounding errors don't accumulate.
  right -= through_.right;
  down -= through_.down;
  const int scale = screenScale(), edge = 4 * scale;
  const PixelBox whole = inPixels(frame, now_.view, 2);
  const PixelBox outer{std::max(whole.left, 0), std::max(whole.top, 0), std::min(whole.right, drawing_.width),
                       std::min(whole.bottom, drawing_.height)};
  // The part that stays visible, at its new position.
  const PixelBox kept{std::max(outer.left + edge, outer.left + edge - right),
                      std::max(outer.top + edge, outer.top + edge - down),
                      std::min(outer.right - edge, outer.right - edge - right),
                      std::min(outer.bottom - edge, outer.bottom - edge - down)};
  if (kept.left >= kept.right || kept.top >= kept.bottom || isCovered(now_, *viewport, frame)) return false;
  const Pixels before = drawing_;
  for (int y = kept.top; y < kept.bottom; ++y)
    std::copy_n(&before.argb[size_t(y + down) * size_t(before.width) + size_t(kept.left + right)],
                kept.right - kept.left, &drawing_.at(kept.left, y));
  for (const PixelBox& side : {PixelBox{outer.left, outer.top, outer.right, kept.top},
                               {outer.left, kept.bottom, outer.right, outer.bottom},
                               {outer.left, kept.top, kept.left, kept.bottom},
                               {kept.right, kept.top, outer.right, kept.bottom}})
    if (!redrawPart(drawing_, now_.view, now_.block, side, now_.options)) return false;
  through_.right += right;
  through_.down += down;
  return true;
}

// A coarse picture that is available at once, shown while the user orbits a shaded view.
static Pixels roughPicture(const SpaceOnScreen& space, double patience) {
  constexpr int coarser = 3;
  const int scale = screenScale(), width = scale * space.view.width(), height = scale * space.view.height();
  PictureOptions options = space.options;
  options.pixelsPerMillimetre /= coarser;
  OdGsView view = space.view;
  view.faces->isSmooth = false;
  view.faces->shine = 0;
  ProgressivePicture growing(view, space.block, (width + coarser - 1) / coarser, (height + coarser - 1) / coarser,
                             options);
  growing.runSlice(patience);
  const Pixels& rough = growing.current();
  Pixels picture(width, height);
  for (int y = 0; y < height; ++y) {
    const uint32_t* const from = &rough.argb[size_t(y / coarser) * size_t(rough.width)];
    uint32_t* const to = &picture.at(0, y);
    for (int x = 0; x < width; ++x) to[x] = from[x / coarser];
  }
  picture.scale = scale;
  return picture;
}

// Starts a new picture. Waits for it up to one frame, or a little longer if the last picture can't serve as a preview.
void ViewPicture::begin() {
  const OdGsView& view = now_.view;
  const int scale = screenScale();
  const bool isKnown = drawn_.block == now_.block && !changes_.isOtherDrawing &&
                       looksInSameDirection(view, drawn_.view) && drawing_.scale == scale && !drawing_.isEmpty();
  const bool isTurned = !isKnown && !drawing_.isEmpty() && drawn_.block == now_.block && !changes_.isOtherDrawing &&
                        view.faces && drawn_.view.faces == view.faces && cost_ > 2 * oneFrame &&
                        view.faces->colors != FaceStyle::kBackground;  // coarse contours take just as long
  isFiner_ = false;
  growing_ =
      std::make_unique<ProgressivePicture>(view, now_.block, scale * view.width(), scale * view.height(), now_.options);
  grows_ = now_;
  growsThrough_ = throughViewport(now_);
  changes_ = {};
  spent_ = shownAt_ = 0;
  constexpr double longest = 5 * oneFrame, longestRough = 15 * oneFrame;
  if (isTurned) {
    drawing_ = roughPicture(now_, longestRough);
    drawn_ = now_;
  } else if (!isKnown) {
    drawing_ = Pixels();
    drawn_ = {};
  }
  const double patience = isTurned ? 0 : isKnown ? (cost_ > oneFrame ? 0 : oneFrame) : longest;
  bool goesOn = true;
  begun_ = GetTickCount();
  if (patience > 0) spent_ = millisecondsOf([&] { goesOn = growing_->runSlice(patience); });
  if (goesOn)
    showPreview();
  else
    take();
}

bool ViewPicture::isWaiting() const {
  const DWORD pause = isFiner_ ? 300 : 50;  // in milliseconds
  return growing_ && !drawing_.isEmpty() && spent_ == 0 && GetTickCount() - begun_ < pause;
}

// Antialiases the lines in shaded views: while the view is idle, draws it at double size and scales it down.
void ViewPicture::refine() {
  constexpr double longest = 400;  // limit in milliseconds for the normal picture
  OdGsView view = drawn_.view;
  if (!view.faces || screenScale() > 1 || cost_ > longest) return;
  FaceStyle& style = *view.faces;
  style.outline *= 2;
  style.haloGap *= 2;
  PictureOptions options = drawn_.options;
  options.pixelsPerMillimetre *= 2;
  options.thinnestLine *= 2;
  options.grain = 2;
  growing_ = std::make_unique<ProgressivePicture>(view, drawn_.block, 2 * drawing_.width, 2 * drawing_.height, options);
  isFiner_ = true;
  begun_ = GetTickCount();
  spent_ = 0;
}

static void showAtHalfSize(const Pixels& large, Pixels& picture) {
  for (int y = 0; y < picture.height; ++y)
    for (int x = 0; x < picture.width; ++x) {
      const uint32_t four[] = {large.at(2 * x, 2 * y), large.at(2 * x + 1, 2 * y), large.at(2 * x, 2 * y + 1),
                               large.at(2 * x + 1, 2 * y + 1)};
      uint32_t argb = 0;
      for (int bits : {24, 16, 8, 0}) {
        uint32_t sum = 2;
        for (uint32_t one : four) sum += one >> bits & 0xFF;
        argb |= sum / 4 << bits;
      }
      picture.at(x, y) = argb;
    }
}

void ViewPicture::take() {
  if (isFiner_) {
    showAtHalfSize(growing_->take(), drawing_);
    return growing_.reset();
  }
  drawing_ = growing_->take();
  drawing_.scale = screenScale();
  growing_.reset();
  preview_ = Pixels();
  drawn_ = grows_;
  through_ = growsThrough_;
  cost_ = spent_;
  refine();
}

bool ViewPicture::continueDrawing() {
  if (!growing_) return false;
  constexpr double slice = 10, pause = 150;
  bool goesOn = false;
  spent_ += millisecondsOf([&] { goesOn = growing_->runSlice(slice); });
  if (!goesOn) {
    take();
    return true;
  }
  if (!drawing_.isEmpty() || spent_ - shownAt_ < pause) return false;
  shownAt_ = spent_;  // without a preview, show the unfinished picture
  showPreview();
  return true;
}

// Creates a preview from the last picture, moved and scaled to the current view.
void ViewPicture::showPreview() {
  if (drawing_.isEmpty()) {
    preview_ = growing_->current();
    preview_.scale = screenScale();
    return;
  }
  const OdGsView& view = now_.view;
  preview_ = Pixels(screenScale() * view.width(), screenScale() * view.height(), now_.options.background);
  preview_.scale = drawing_.scale;
  const double scale = view.pixelSize() / drawn_.view.pixelSize();
  const OdGeVector2d offset = offsetTo(view, drawn_.view);
  const double left = (drawing_.width - preview_.width * scale) / 2 + offset.x,
               top = (drawing_.height - preview_.height * scale) / 2 + offset.y;
  std::vector<int> columns;
  for (int x = 0; x < preview_.width; ++x) columns.push_back(int(std::floor(left + x * scale)));
  const auto isOut = [&](int column) { return column < 0 || column >= drawing_.width; };
  const int first = int(std::ranges::find_if_not(columns, isOut) - columns.begin());
  const int last = int(std::find_if(columns.begin() + first, columns.end(), isOut) - columns.begin());
  for (int y = 0; y < preview_.height; ++y) {
    const int from = int(std::floor(top + y * scale));
    if (from < 0 || from >= drawing_.height) continue;
    const uint32_t* const row = &drawing_.argb[size_t(from) * size_t(drawing_.width)];
    uint32_t* const to = &preview_.at(0, y);
    for (int x = first; x < last; ++x) to[x] = row[columns[size_t(x)]];
  }
}
