/*
 * Shows dragged objects in the fastest way that keeps up with the cursor. show() draws them
 * directly until that once runs out of time, then works with bitmaps until forget(). A layer
 * starts in growing_, where grow() allocates and draws it in slices, and then moves to whole_,
 * which can be mapped to new positions, or to still_, which is shown only unchanged. refine()
 * relies on the view and the isRough_ flag left by the last show().
 */
#include "editor/dragged_picture.h"

#include "blocks/block_reference.h"
#include "editor/drag.h"
#include "editor/dragged_set.h"
#include "entities/entity.h"
#include "graphics/draw.h"

// Coverage is the strongest channel of `over`. White on white gives 0 + 255 * 0 / 255 = 0, hence
// black; half-covered white, 128, gives 255 * 127 / 255 = 127, so edges stay smooth.
static void mixOver(uint32_t& below, uint32_t over) {
  const auto channel = [](uint32_t argb, int i) { return int(argb >> 8 * i & 0xFF); };
  const int red = channel(over, 2), green = channel(over, 1), blue = channel(over, 0);
  const int cover = std::max({red, green, blue});
  constexpr int bright = 140;
  const bool isGray = cover - std::min({red, green, blue}) < 16;
  const bool isOnBright = (channel(below, 2) + 2 * channel(below, 1) + channel(below, 0)) / 4 > bright;
  // Three shifts move this 0xFF up into the alpha byte, so the result is opaque.
  uint32_t mixed = 0xFF;
  for (int i = 2; i >= 0; --i) {
    // The source colour is already multiplied by its coverage.
    const int own = isGray && isOnBright ? 0 : channel(over, i);
    mixed = mixed << 8 | uint32_t(own + channel(below, i) * (255 - cover) / 255);
  }
  below = mixed;
}

static PixelBox wholeOf(const Pixels& pixels) { return {0, 0, pixels.width, pixels.height}; }

// Draws `part` of the bitmap. (left, top) is the pixel that corresponds to the picture's upper left corner.
static void layOver(Pixels& picture, const Pixels& drawn, const PixelBox& part, int left, int top) {
  // Limits x so that both column x of the picture and column left + x of the bitmap exist. With
  // left = -5 and part.left = 0, drawing starts at column 5.
  const int first = std::max(part.left - left, 0), last = std::min(picture.width, part.right - left);
  for (int y = std::max(part.top - top, 0); y < std::min(picture.height, part.bottom - top); ++y) {
    const uint32_t* const row = &drawn.argb[size_t(top + y) * size_t(drawn.width)];
    uint32_t* const to = &picture.at(0, y);
    for (int x = first; x < last; ++x)
      if (row[left + x] & 0xFFFFFF) mixOver(to[x], row[left + x]);
  }
}
void layOver(Pixels& picture, const Pixels& drawn) { layOver(picture, drawn, wholeOf(drawn), 0, 0); }

namespace {

// The part of the dragged objects that can be drawn once and then transformed.
class Kept final : public OdGiDrawable {
 public:
  explicit Kept(const OdDbEntity& dragged)
      : set_(dynamic_cast<const DraggedSet*>(&dragged)), reference_(castTo<OdDbBlockReference>(&dragged)) {
    if (set_) now = set_->placed();
    if (reference_) now = reference_->blockTransform();
    // A set brings its own number; other objects are identified by their address. The block is
    // mixed in, so that a reference switching to another block gets new layers.
    content = set_ ? set_->content() : uint64_t(&dragged);
    if (reference_) content ^= uint64_t(std::hash<OdDbObjectId>()(reference_->blockTableRecord()));
    // An entity that is neither a set nor a reference is entirely `beside`, so showKept() isn't
    // used for it.
    beside = set_ ? set_->beside() : reference_ ? nullptr : &dragged;
  }
  bool isAny() const { return set_ || reference_; }
  // False if the result differs from a transformed picture, as for mirrored texts or dimension values.
  bool looksTrue() const { return reference_ || placed == OdGeMatrix3d::translation(placed.translation()); }

  uint64_t content;
  OdGeMatrix3d now;  // transform from the original position
  const OdGiDrawable* beside;
  OdGeMatrix3d placed;  // transform at which it is drawn

 private:
  bool subWorldDraw(OdGiWorldDraw* draw) const override {
    // A reference draws itself with its present transform, which is therefore undone before
    // `placed` is applied. A set draws at the original position and needs `placed` alone.
    draw->geometry().pushModelTransform(reference_ ? placed * now.inverse() : placed);
    if (set_)
      set_->drawAtOriginalPosition(draw);
    else
      draw->geometry().draw(reference_);
    draw->geometry().popModelTransform();
    return true;
  }
  const DraggedSet* const set_;
  const OdDbBlockReference* const reference_;
};

// 2D affine map from the pixels of one picture to those of another.
struct PixelMap {
  double xx, xy, x, yx, yy, y;
  OdGePoint2d operator*(OdGePoint2d p) const { return {xx * p.x + xy * p.y + x, yx * p.x + yy * p.y + y}; }
  double scale() const { return std::sqrt(std::abs(xx * yy - xy * yx)); }
  OdGePoint2d back(OdGePoint2d p) const {
    const double size = xx * yy - xy * yx, right = p.x - x, down = p.y - y;
    return {(yy * right - xy * down) / size, (xx * down - yx * right) / size};
  }
  bool onlyMoves() const {
    constexpr double unseen = 1e-4;  // pixels per pixel: a smaller deviation isn't visible
    return std::max({std::abs(xx - 1), std::abs(yy - 1), std::abs(xy), std::abs(yx)}) < unseen;
  }
};

}  // namespace

static bool isSameView(const OdGsView& one, const OdGsView& other) {
  return one.position().isEqualTo(other.position()) && one.target().isEqualTo(other.target()) &&
         one.upVector().isEqualTo(other.upVector()) && one.fieldHeight() == other.fieldHeight() &&
         one.width() == other.width() && one.height() == other.height() && one.viewportId() == other.viewportId();
}

// Map from the view's pixels to those of the layer. Null if the objects have been rotated so that they are seen from
// another side.
static std::optional<PixelMap> mapTo(const OdGsView& layer, const OdGeMatrix3d& placed, const OdGsView& view,
                                     const OdGeMatrix3d& now) {
  // In perspective, a movement shifts near and far points differently, which no flat map can
  // reproduce, so only an unchanged view and placement are accepted.
  if (layer.isPerspective() || view.isPerspective())
    return isSameView(layer, view) && placed == now ? std::optional(PixelMap{1, 0, 0, 0, 1, 0}) : std::nullopt;
  // Read from right to left: from the view's pixels to the world, back to the original position,
  // on to the layer's placement and into the layer's pixels.
  const OdGeMatrix3d transform =
      layer.worldToDeviceMatrix() * placed * now.inverse() * view.worldToDeviceMatrix().inverse();
  const OdGeVector3d sight = transform.column(2);
  // The view's depth axis must also be the layer's depth axis. The negated comparison rejects NaN
  // as well.
  if (!(sight.convert2d().length() <= 1e-6 * sight.length())) return {};
  // Pixel rows count downwards.
  const double height = view.height();
  // For a 600-pixel-high view centred in a 1200-pixel-high layer, transform[1][1] = 1 and
  // transform[1][3] = 300, so y = 1200 - 300 - 600 = 300: the window's top row is row 300 of the
  // layer.
  const PixelMap map{transform[0][0],  -transform[0][1], transform[0][3] + transform[0][1] * height,
                     -transform[1][0], transform[1][1],  layer.height() - transform[1][3] - transform[1][1] * height};
  return std::isfinite(map.scale() + map.x + map.y) && map.scale() > 0 ? std::optional(map) : std::nullopt;
}

// Bilinear interpolation; x and y are 16.16 fixed-point coordinates.
static uint32_t pixelAt(const Pixels& pixels, int64_t x, int64_t y) {
  const int column = int(x >> 16), row = int(y >> 16);
  // Interpolation needs a right and a lower neighbour, so the last column and row count as
  // transparent, like everything outside.
  if (column < 0 || row < 0 || column + 1 >= pixels.width || row + 1 >= pixels.height) return 0;
  const uint32_t* const upper = &pixels.argb[size_t(row) * size_t(pixels.width) + size_t(column)];
  const uint32_t* const lower = upper + pixels.width;
  if (!((upper[0] | upper[1] | lower[0] | lower[1]) & 0xFFFFFF)) return 0;
  const uint32_t right = uint32_t(x >> 8 & 255), down = uint32_t(y >> 8 & 255);
  const auto mix = [](uint32_t a, uint32_t b, uint32_t part) {
    // Red and blue share one multiplication, since each has 8 free bits above it for the product.
    // The weights add up to 256, so nothing overflows; alpha is dropped.
    constexpr uint32_t outer = 0xFF00FF, inner = 0x00FF00;
    return (((a & outer) * (256 - part) + (b & outer) * part) >> 8 & outer) |
           (((a & inner) * (256 - part) + (b & inner) * part) >> 8 & inner);
  };
  return mix(mix(upper[0], upper[1], right), mix(lower[0], lower[1], right), down);
}

static void layOver(Pixels& picture, const Pixels& drawn, const PixelBox& part, const PixelMap& map) {
  if (map.onlyMoves()) return layOver(picture, drawn, part, int(std::lround(map.x)), int(std::lround(map.y)));
  // Maps the drawn part, widened by a pixel for interpolation, back to the picture to limit the
  // loops. If it is rotated, this box also covers empty corners, where pixelAt() returns 0.
  OdGeExtents2d shown;
  for (const int x : {part.left - 1, part.right + 1})
    for (const int y : {part.top - 1, part.bottom + 1}) shown.addPoint(map.back({double(x), double(y)}));
  const auto pixel = [](double value, int last) { return int(std::clamp(value, 0.0, double(last))); };
  const int first = pixel(shown.minPoint.x, picture.width), end = pixel(shown.maxPoint.x + 1, picture.width),
            bottom = pixel(shown.maxPoint.y + 1, picture.height);
  const auto fixed = [](double value) { return int64_t(value * 65536); };
  const int64_t right = fixed(map.xx), down = fixed(map.yx);
  for (int y = pixel(shown.minPoint.y, picture.height); y < bottom; ++y) {
    // Pixel centres lie at .5, but pixelAt() counts from the centre of pixel 0, hence both shifts
    // by half a pixel. Recomputing the start for each row keeps the rounding errors of the
    // fixed-point steps from adding up over the rows.
    const OdGePoint2d start = map * OdGePoint2d(first + 0.5, y + 0.5);
    int64_t column = fixed(start.x - 0.5), row = fixed(start.y - 0.5);
    uint32_t* const to = &picture.at(0, y);
    for (int x = first; x < end; ++x, column += right, row += down)
      if (const uint32_t over = pixelAt(drawn, column, row)) mixOver(to[x], over);
  }
}

// Bounding box of the non-black pixels.
static PixelBox drawnPart(const Pixels& pixels) {
  // Starts inverted, so that the first drawn row sets all four sides. An entirely black bitmap
  // returns it like this, and isCut() is then false.
  PixelBox box{pixels.width, pixels.height, 0, 0};
  for (int y = 0; y < pixels.height; ++y) {
    const uint32_t* const row = &pixels.argb[size_t(y) * size_t(pixels.width)];
    const auto isDrawn = [&](int x) { return row[x] & 0xFFFFFF; };
    int first = 0, last = pixels.width;
    while (first < last && !isDrawn(first)) ++first;
    if (first == last) continue;
    while (last > box.right && !isDrawn(last - 1)) --last;
    box = {std::min(box.left, first), std::min(box.top, y), std::max(box.right, last), y + 1};
  }
  return box;
}

// Touching the border already counts as cut. So does a layer that isn't finished, because its box
// is still the whole bitmap.
bool DraggedPicture::Layer::isCut() const {
  return drawn.left <= 0 || drawn.top <= 0 || drawn.right >= pixels.width || drawn.bottom >= pixels.height;
}
bool DraggedPicture::Layer::isReady() const {
  return pixels.argb.size() == size_t(pixels.width) * size_t(pixels.height);
}

void DraggedPicture::keepMemory(std::optional<Layer>& of) {
  constexpr size_t most = 2;
  // The pixels must be moved out before reset() destroys the layer. If two spare bitmaps exist,
  // the memory is released instead.
  if (of && spare_.size() < most) spare_.push_back(std::move(of->pixels));
  of.reset();
}

void DraggedPicture::forget() {
  for (auto* layer : {&whole_, &growing_, &still_}) keepMemory(*layer);
  content_ = 0;
  isSlow_ = isRough_ = false;
}

DraggedPicture::Layer DraggedPicture::layerAt(const OdGeMatrix3d& placed, bool reachesBeyond) {
  Layer layer{view_, placed, {}};
  if (reachesBeyond) {
    constexpr int large = 1000000;  // pixels: large views get a smaller margin
    // For 1920 x 1080 the margins are 480 and 270, giving a layer of 2880 x 1620. A view below the
    // limit gets a layer twice as wide and high.
    const int part = view_.width() * view_.height() > large ? 4 : 2;
    const int right = view_.width() / part, up = view_.height() / part;
    layer.view.setSize(view_.width() + 2 * right, view_.height() + 2 * up);
    layer.view.setView(view_.position(), view_.target(), view_.upVector(),
                       view_.fieldWidth() * layer.view.width() / view_.width(),
                       view_.fieldHeight() * layer.view.height() / view_.height());
  }
  if (!spare_.empty()) {
    layer.pixels = std::move(spare_.back());
    spare_.pop_back();
  }
  layer.pixels.width = layer.view.width();
  layer.pixels.height = layer.view.height();
  // clear() keeps the capacity of a reused bitmap. The size remains 0 until grow() fills it, which
  // isReady() relies on.
  layer.pixels.argb.clear();
  layer.pixels.argb.reserve(size_t(layer.view.width()) * size_t(layer.view.height()));
  layer.pixels.scale = scale_;
  layer.drawn = wholeOf(layer.pixels);
  return layer;
}

// Whether the bitmap can still be used at this scale and position.
static bool showsEnough(const Pixels& drawn, bool isCut, const PixelMap& map, const Pixels& picture) {
  constexpr double much = 2.5;
  // The scale is in bitmap pixels per picture pixel, so 0.4 to 2.5 is accepted.
  if (map.scale() > much || map.scale() < 1 / much) return false;
  const double width = picture.width, height = picture.height;
  // The map is affine, so if the four corners of the window lie in the bitmap, everything between
  // them does too.
  return !isCut ||
         std::ranges::all_of(std::array<OdGePoint2d, 4>{{{0, 0}, {width, 0}, {0, height}, {width, height}}},
                             [&](const OdGePoint2d& corner) {
                               const OdGePoint2d at = map * corner;
                               return at.x >= -1 && at.y >= -1 && at.x <= drawn.width + 1 && at.y <= drawn.height + 1;
                             });
}

void DraggedPicture::show(Pixels& picture, const OdGsView& view, const OdDbEntity& dragged, uint32_t background) {
  const Kept kept(dragged);
  if (kept.content != content_) {
    forget();
    content_ = kept.content;
  }
  view_ = view;
  view_.setSize(picture.width, picture.height);
  scale_ = picture.scale;
  background_ = background;
  const auto drawAtOnce = [&](const OdGiDrawable& drawable) {
    constexpr double unnoticed = 8;
    return GradualDrawing().drawMore(picture, view_, drawable, unnoticed, background_);
  };
  isRough_ = false;
  if (!isSlow_) return void(isRough_ = isSlow_ = !drawAtOnce(dragged));
  if (still_ && still_->change == Drag::changes && isSameView(still_->view, view_))
    return layOver(picture, still_->pixels);
  // Any change outdates an exact layer in progress, whereas one with change 0 can still be
  // transformed.
  if (growing_ && growing_->change && growing_->change != Drag::changes) keepMemory(growing_);
  if (kept.isAny()) showKept(picture, dragged, kept.now);
  if (kept.beside && !drawAtOnce(*kept.beside)) isRough_ = true;
}

void DraggedPicture::showKept(Pixels& picture, const OdDbEntity& dragged, const OdGeMatrix3d& now) {
  const auto mapOf = [&](const Layer& layer) { return mapTo(layer.view, layer.placed, view_, now); };
  // Layers without a map are dropped first, which is why *mapOf() can be dereferenced below.
  if (whole_ && !mapOf(*whole_)) keepMemory(whole_);
  if (growing_ && !mapOf(*growing_)) keepMemory(growing_);
  if (!growing_ && !(whole_ && showsEnough(whole_->pixels, whole_->isCut(), *mapOf(*whole_), picture)))
    growing_ = layerAt(now, !view_.isPerspective());
  constexpr double slice = 5;
  if (growing_ && !growing_->change) grow(dragged, slice);
  // While memory is still being allocated, as much as fits into a slice is drawn directly. One of
  // the layers exists here, because grow() turns a finished growing_ with change 0 into whole_.
  if (!whole_ && !growing_->isReady()) {
    isRough_ = true;
    return void(GradualDrawing().drawMore(picture, view_, dragged, slice, background_));
  }
  // A complete layer is preferred even if it no longer covers the window, until its replacement is
  // finished.
  const Layer& shown = whole_ ? *whole_ : *growing_;
  const PixelMap map = *mapOf(shown);
  layOver(picture, shown.pixels, shown.drawn, map);
  isRough_ = growing_ || !map.onlyMoves() || !shown.isTrue;
}

// Returns true when the layer is complete.
bool DraggedPicture::grow(const OdDbEntity& dragged, double milliseconds) {
  if (!growing_->isReady()) {  // allocate in steps, since allocating everything at once takes longer than a frame
    constexpr size_t some = 1 << 21;
    constexpr uint32_t black = 0xFF000000;
    std::vector<uint32_t>& argb = growing_->pixels.argb;
    // A layer of 2880 x 1620 has 4665600 pixels and needs three calls of at most 2097152 each;
    // drawing starts with the fourth.
    argb.resize(std::min(argb.size() + some, size_t(growing_->pixels.width) * size_t(growing_->pixels.height)), black);
    return false;
  }
  Kept kept(dragged);
  kept.placed = growing_->placed;
  const OdGiDrawable& drawn = growing_->change ? static_cast<const OdGiDrawable&>(dragged) : kept;
  if (!growing_->drawing.drawMore(growing_->pixels, growing_->view, drawn, milliseconds)) return false;
  growing_->drawn = drawnPart(growing_->pixels);
  growing_->isTrue = growing_->change || kept.looksTrue();
  // An exact layer that includes `beside` objects can't be transformed and becomes still_; without
  // them it replaces whole_.
  std::optional<Layer>& place = growing_->change && kept.beside ? still_ : whole_;
  keepMemory(place);
  place = std::move(growing_);
  // Moving from an optional leaves it engaged, so it has to be emptied explicitly.
  growing_.reset();
  return true;
}

bool DraggedPicture::refine(const OdDbEntity& dragged) {
  if (!isRough_) return false;
  const Kept kept(dragged);
  if (!growing_) {
    // With `beside` objects the layer will become still_, which show() copies without an offset,
    // so it must have exactly the size of the window.
    growing_ = layerAt(kept.now, !kept.beside && !view_.isPerspective());
    growing_->change = Drag::changes;
  }
  constexpr double slice = 10;
  constexpr int some = 8;
  // Before there is a whole_, every eighth unfinished slice also reports a change, so that
  // progress becomes visible without a repaint for each slice.
  return grow(dragged, slice) || (kept.isAny() && !whole_ && ++slices_ % some == 0);
}
