/*
 * Computes a soft glow around highlighted objects and lays it over a finished picture. Light holds
 * the result; Work holds the temporary state and writes into Light. The work draws the objects as
 * a bright mask and then blurs it into one strength byte per pixel, either in short steps through
 * runSlice() or in one go through finish(). The strength is stored at the very end, so until then
 * compositeOnto() leaves the picture unchanged.
 */
#include "entities/glow.h"

#include <cstring>
#include <set>

#include "entities/display.h"
#include "entities/drawing_context.h"
#include "entities/drawing_task.h"
#include "entities/entity.h"
#include "entities/resumable_loop.h"
#include "entities/spatial_index.h"
#include "entities/tiny.h"

namespace {

constexpr uint32_t black = 0xFF000000;
constexpr double beyond = 64;  // pixels; wide lines and point symbols are drawn beyond their bounding boxes

// The view reduced to the part that contains these objects.
OdGsView partWith(const std::vector<InView>& objects, const OdGsView& view) {
  // compositeOnto() accepts perspective views only if both map to the same pixels, so such a view
  // can't be reduced.
  if (view.isPerspective()) return view;
  OdGeExtents3d box;
  for (const InView& one : objects) {
    const OdGeExtents3d own = extentsOf(OdDbObjectIdArray{one.id});
    if (!own.isValid()) return view;
    box.addExt(own);
  }
  box.transformBy(view.worldToDeviceMatrix());
  const auto pixel = [](double value, int last) { return int(std::clamp(std::floor(value), 0.0, double(last))); };
  // Objects from pixel 100 to 200 in a view 1000 wide give left = 36 and width = 228. Objects
  // outside the view still leave at least one pixel, so the size is never zero.
  const int left = pixel(box.minPoint.x - beyond, view.width() - 1),
            low = pixel(box.minPoint.y - beyond, view.height() - 1),
            width = std::max(pixel(box.maxPoint.x + beyond, view.width()) - left, 1),
            height = std::max(pixel(box.maxPoint.y + beyond, view.height()) - low, 1);
  const double size = view.pixelSize();
  OdGsView part = view;
  // Moves the camera by the distance between the two centres: 36 + (228 - 1000) / 2 = -350 pixels,
  // from 500 to 150.
  part.dolly({(left + (width - view.width()) / 2.0) * size, (low + (height - view.height()) / 2.0) * size, 0});
  part.setSize(width, height);
  part.setView(part.position(), part.target(), part.upVector(), width * size, height * size);
  return part;
}

// Packs red, green and blue into one integer with 16 bits each, for arithmetic on all three at once.
constexpr uint64_t inLanes(uint32_t red, uint32_t green, uint32_t blue) {
  return uint64_t(red) << 32 | uint64_t(green) << 16 | blue;
}
// Divides each lane by 256 by taking its upper byte. Lanes must stay below 65536, or they would
// carry into their neighbour.
constexpr uint32_t upperHalves(uint64_t lanes) {
  return uint32_t((lanes >> 24 & 0xFF0000) | (lanes >> 16 & 0xFF00) | (lanes >> 8 & 0xFF));
}

// Adds the glow only where the pixel is dark, so that it appears below the drawing's lines.
uint32_t litBelowLines(uint32_t argb, uint32_t strength) {
  constexpr uint64_t color = inLanes(0x14, 0x58, 0x9C);
  const uint32_t cover = std::max({argb >> 16 & 255, argb >> 8 & 255, argb & 255});
  // A black pixel at strength 128 gains 78 of blue. A white one has the factor 255 * 1 >> 8 = 0 at
  // most and stays as it is. The share shrinks as the pixel gets brighter, so no channel exceeds
  // 255.
  return (argb | black) + upperHalves(color * (strength * (256 - cover) >> 8));
}
// For white paper: tints light pixels, and leaves dark lines as they are.
uint32_t tintedBelowLines(uint32_t argb, uint32_t strength) {
  constexpr uint32_t taken[] = {0xE0, 0x80, 0x18};  // how much of red, green and blue the tint takes away
  // Three shifts by eight bits move this 0xFF into the alpha byte, so the result is opaque.
  uint32_t tinted = 0xFF;
  for (int i = 0; i < 3; ++i) {
    const uint32_t own = argb >> (16 - 8 * i) & 255;
    // White at strength 128 loses 255 * 224 * 128 >> 16 = 111 of red, leaving 144. A black channel
    // has nothing to lose.
    tinted = tinted << 8 | (own - (own * taken[i] * strength >> 16));
  }
  return tinted;
}
uint32_t litOverFaces(uint32_t argb, uint32_t strength) {
  constexpr uint64_t color = inLanes(0x14, 0x78, 0xFF);
  const uint64_t own = inLanes(argb >> 16 & 255, argb >> 8 & 255, argb & 255);
  // The two weights add up to 256, which keeps the lanes within 16 bits. The glow gets less than
  // half, so the face's own colour still shows.
  return black | upperHalves(own * (256 - strength / 2) + color * (strength / 2));
}

}  // namespace

struct Glow::Light {
  OdGsView view;
  std::vector<uint8_t> strength{};  // per pixel of `view`; empty if nothing glows
};

struct Glow::Work {
  // Without a block, `named` must not be empty, as its first object supplies the database.
  // `this->named` is needed there because the parameter has already been moved from.
  Work(Light& light, double scale, std::vector<InView> named, OdDbObjectId block)
      : light(light),
        scale(scale),
        named(std::move(named)),
        block(block),
        drawing((block ? block : this->named[0].id).database()),
        shapes(light.view.width(), light.view.height(), black) {}

  ResumableTask run();
  ResumableTask spread();
  bool show(GradualRenderer& renderer, const InView& one, DrawingPosition& place) const;
  bool isBright(const OdGePoint3d& point) const;

  Light& light;
  const double scale;
  const std::vector<InView> named;
  const OdDbObjectId block;
  OdDbDatabase* const drawing;
  const OdGeMatrix3d toPixels = light.view.worldToDeviceMatrix();
  const double tiny = sizeOfDot(light.view);
  Pixels shapes;  // mask: white where highlighted objects or parts are
  // Must stay the last member: run() reads the ones above, so they have to be initialised before
  // it and destroyed after it.
  DrawingTask steps{drawing, run()};
};

// Device y grows upwards and rows grow downwards, hence the flip. Points outside the mask count as
// not bright, so their objects are still drawn.
bool Glow::Work::isBright(const OdGePoint3d& point) const {
  constexpr uint32_t bright = 200;
  const OdGePoint3d at = toPixels * point;
  const double x = at.x, y = shapes.height - at.y;
  return x >= 0 && y >= 0 && x < shapes.width && y < shapes.height && (shapes.at(int(x), int(y)) & 255) >= bright;
}

// Returns false if the time slice was too short to draw all of the object.
bool Glow::Work::show(GradualRenderer& renderer, const InView& one, DrawingPosition& place) const {
  const auto& [id, box] = one;
  const bool isDot = isTiny(box, tiny);
  // A dot over an area that is already white would change nothing. Skipping it avoids opening the
  // entity, which helps where many tiny objects crowd together.
  if (isDot && isBright(box.minPoint) && isBright(box.center()) && isBright(box.maxPoint)) return true;
  const auto entity = open<OdDbEntity>(id);
  if (!entity) return true;
  if (isDot) {
    renderer.drawDot(entity.get(), box);
    return true;
  }
  const bool isHidden = hiddenWhileDragged().contains(id);
  const auto& parts = highlightedParts(id);
  // No listed parts, or a null path among them, means the whole entity. An object hidden while
  // dragged counts as done without being drawn.
  if (parts.isEmpty() || parts.contains(OdDbFullSubentPath::kNull))
    return isHidden || renderer.drawMore(*entity, place, DrawingTask::sliceEnd());
  bool isInPieces = false;
  std::set<int> others;  // markers of parts that can't be drawn on their own; the others are drawn as separate entities
                         // first
  for (const OdDbFullSubentPath& part : parts) {
    if (const auto piece = entity->subentPtr(part)) {
      renderer.draw(piece.get());
      isInPieces = true;
      continue;
    }
    OdArray<int> markers;
    entity->getGsMarkersAtSubentPath(part, markers);
    others.insert(markers.begin(), markers.end());
  }
  renderer.shownMarkers = others;
  // The markers restrict drawing to the remaining parts. If the parts yielded neither pieces nor
  // markers, the set is empty and the whole entity is drawn. The set is cleared afterwards so that
  // it doesn't affect the next entity.
  if ((!isInPieces || !others.empty()) && !isHidden) renderer.draw(entity.get());
  renderer.shownMarkers.clear();
  return true;
}

ResumableTask Glow::Work::run() {
  const OdGiContextForDbDatabase context(drawing, light.view.viewportId());
  OdGsView view = light.view;
  // Only this copy loses its faces; spread() and compositeOnto() still look at those of
  // light.view.
  view.faces.reset();
  PictureOptions options;
  options.pixelsPerMillimetre *= scale;
  options.thinnestLine = scale;
  Canvas canvas(shapes);
  GradualRenderer renderer(canvas, view, options, &context);
  renderer.drawsShapes = true;
  DrawingPosition place;
  for (const InView& one : named) {
    while (!show(renderer, one, place)) co_yield ResumableTask::pause;
    co_yield ResumableTask::pause;
  }
  while (block && prepareIndex(block)) co_yield ResumableTask::pause;
  // There may be a million highlighted objects, so search the view strip by strip.
  const ViewPrism all = ViewPrism::all(view, beyond);
  const int strips = !block ? 0 : view.isPerspective() ? 1 : 32;
  const double low = all.polygon[0].y, height = (all.polygon[2].y - low) / strips;
  for (int i = 0; i < strips; ++i) {
    ViewPrism strip = all;
    strip.polygon[0].y = strip.polygon[1].y = low + i * height;
    strip.polygon[2].y = strip.polygon[3].y = low + (i + 1) * height;
    const auto isHere = [&](const OdGeExtents3d& box) {  // assigns objects that cross several strips to a single one
      const double at = box.isValid() && strips > 1 ? (all.seen(box.center()).y - low) / height : 0;
      // The clamp keeps objects centred outside the view: a position of 35 becomes 31, the top
      // strip. A box that reaches into the view from above also crosses that strip, so the search
      // finds it there.
      return i == int(std::clamp(at, 0.0, strips - 1.0));
    };
    // The callback can't suspend this coroutine, so matches are collected first and drawn after
    // the search, with pauses in between.
    std::vector<InView> here;
    forEachInView(block, strip, [&](const InView& one) {
      if (!highlightedParts(one.id).isEmpty() && isHere(one.box)) here.push_back(one);
      return true;
    });
    for (const InView& one : here) {
      co_yield ResumableTask::pause;
      while (!show(renderer, one, place)) co_yield ResumableTask::pause;
    }
  }
  while (!canvas.paintUntil(DrawingTask::sliceEnd())) co_yield ResumableTask::pause;
  canvas.finish();
  // Runs the blur as an inner task and passes each of its pauses on to the caller.
  for (ResumableTask spreading = spread(); spreading.next();) co_yield ResumableTask::pause;
}

// Blurs the mask, first along the rows, then along the columns.
ResumableTask Glow::Work::spread() {
  const int width = shapes.width, height = shapes.height, reach = int(std::lround(4 * scale));
  std::vector<uint32_t> fading;  // strength by distance in pixels, out of 256
  // At scale 1 the reach is 4 pixels, and the strength falls from 256 at distance 0 to 202 at 2
  // and 40 at 4. The added 1 avoids a division by zero when the reach is 0.
  for (int i = 0; i <= reach; ++i) fading.push_back(uint32_t(256 - 230 * i * i / (reach * reach + 1)));
  std::vector<uint8_t> rows(size_t(width) * size_t(height));
  // The columns that the first pass touched in a row; last = -1 marks an untouched row, which the
  // second pass then skips.
  struct Range {
    int first = 0, last = -1;
  };
  std::vector<Range> lit{size_t(height), Range{}};
  constexpr int some = 8;
  for (int y = 0; y < height; ++y) {
    if (y % some == 0) co_yield ResumableTask::pause;
    const uint32_t* const shape = &shapes.at(0, y);
    uint8_t* const row = &rows[size_t(y) * size_t(width)];
    Range& range = lit[size_t(y)];
    for (int x = 0; x < width; ++x) {
      const uint32_t value = shape[x] & 255;
      if (!value) continue;
      const int from = std::max(x - reach, 0), to = std::min(x + reach, width - 1);
      if (range.last < 0) range.first = from;
      range.last = to;
      // Takes the maximum rather than the sum, so wide shapes glow no more strongly than thin ones
      // and the value fits into a byte: 255 * 256 >> 8 = 255.
      for (int i = from; i <= to; ++i)
        row[i] = uint8_t(std::max<uint32_t>(row[i], value * fading[size_t(std::abs(i - x))] >> 8));
    }
  }
  // Leaving the strength empty lets compositeOnto() return at once.
  if (std::ranges::all_of(lit, [](const Range& range) { return range.last < 0; })) co_return;  // nothing is in the view
  std::vector<uint8_t> all(rows.size());
  for (int y = 0; y < height; ++y) {
    if (y % some == 0) co_yield ResumableTask::pause;
    uint8_t* const to = &all[size_t(y) * size_t(width)];
    // Starts inverted, so the first lit row within reach sets both ends; if there is none, the
    // loop below does nothing.
    Range range{width, -1};
    for (int from = std::max(y - reach, 0); from <= std::min(y + reach, height - 1); ++from) {
      const auto [first, last] = lit[size_t(from)];
      const uint8_t* const row = &rows[size_t(from) * size_t(width)];
      const uint32_t fade = fading[size_t(std::abs(from - y))];
      for (int x = first; x <= last; ++x) to[x] = uint8_t(std::max<uint32_t>(to[x], row[x] * fade >> 8));
      if (last >= 0) range = {std::min(range.first, first), std::max(range.last, last)};
    }
    if (light.view.faces) continue;
    const uint32_t* const shape = &shapes.at(0, y);  // weaker on the object itself, to keep its colour
    // Where the mask is fully white, a quarter remains: 200 * (340 - 255) / 340 = 50. Views with
    // faces skip this step.
    for (int x = range.first; x <= range.last; ++x) to[x] = uint8_t(to[x] * (340 - (shape[x] & 255)) / 340);
  }
  light.strength = std::move(all);
}

Glow::Glow(const OdGsView& view, double scale, std::vector<InView> named, OdDbObjectId block) {
  if (named.empty() && !block) return;
  constexpr size_t few = 20;
  // Highlighted objects of a block may be anywhere, so they need the whole view. So do more than
  // 20 named ones, which also saves measuring them all.
  light_ = std::make_unique<Light>(block || named.size() > few ? view : partWith(named, view));
  work_ = std::make_unique<Work>(*light_, scale, std::move(named), block);
}
// Defined here because deleting Light and Work requires their complete types.
Glow::~Glow() = default;

// Returns true while work remains. Once done, the mask is released, and light_ stays for
// compositeOnto().
bool Glow::runSlice(double milliseconds) {
  if (work_ && work_->steps.runSlice(milliseconds)) return true;
  work_.reset();
  return false;
}
void Glow::finish() {
  if (work_) work_->steps.finish();
  work_.reset();
}

void Glow::compositeOnto(Pixels& picture, const OdGsView& view, bool isOnPaper) const {
  if (!light_ || light_->strength.empty()) return;
  // Maps pixels of the picture to pixels of the glow, whose view may differ. Rows count downwards.
  const OdGsView& lit = light_->view;
  // Goes from the picture's pixels to world coordinates and on to the glow's pixels, so a glow can
  // still be used after panning or zooming.
  const OdGeMatrix3d transform = lit.worldToDeviceMatrix() * view.worldToDeviceMatrix().inverse();
  constexpr double unseen = 1e-6;
  const double scale = transform[0][0];
  // The third column tells how depth shifts x and y, which reveals a different viewing direction.
  // In that case no glow is laid, as it would be in the wrong place.
  const bool isTurned = std::abs(transform[0][1]) + std::abs(transform[1][0]) > unseen * std::abs(scale) ||
                        transform.column(2).convert2d().length() > unseen * std::abs(scale);
  const bool isInPerspective = view.isPerspective() || lit.isPerspective();
  if (isTurned || scale <= 0 || (isInPerspective && !transform.isEqualTo(OdGeMatrix3d()))) return;
  // Samples at pixel centres: at scale 1 with an offset of -36, column 100 maps to floor(64.5) =
  // 64.
  const auto column = [&](int x) { return int(std::floor(scale * (x + 0.5) + transform[0][3])); };
  const auto row = [&](int y) {
    // Rows are turned into upward heights and back. With no offset, scale 1 and heights of 100 and
    // 50, row 60 lies 39.5 above the bottom and maps to row 10.
    return int(std::floor(lit.height() - scale * (picture.height - y - 0.5) - transform[1][3]));
  };
  // Indexed by picture column from 0. Entries before `first` are negative and must not be used.
  std::vector<int> columns;
  int first = 0;
  for (int x = 0; x < picture.width; ++x) {
    const int at = column(x);
    if (at < 0) first = x + 1;
    if (at >= lit.width()) break;
    columns.push_back(at);
  }
  const int end = int(columns.size());
  const bool isOnlyMoved = std::abs(scale - 1) < unseen;
  const auto lay = [&](auto litPixel) {
    for (int y = 0; y < picture.height; ++y) {
      const int from = row(y);
      if (from < 0 || from >= lit.height() || first >= end) continue;
      const uint8_t* const strength = &light_->strength[size_t(from) * size_t(lit.width())];
      uint32_t* const to = &picture.at(0, y);
      for (int x = first; x < end; ++x) {
        constexpr int eight = 8;  // skip eight pixels at a time: most have no glow
        // At equal scale the eight columns lie side by side in the glow, so one 64-bit comparison
        // covers them. The check against `end` keeps the read within the mapped columns.
        if (uint64_t next; isOnlyMoved && x + eight <= end) {
          std::memcpy(&next, strength + columns[size_t(x)], eight);
          if (!next) {
            x += eight - 1;
            continue;
          }
        }
        if (const uint32_t light = strength[columns[size_t(x)]]) to[x] = litPixel(to[x], light, x, y);
      }
    }
  };
  if (lit.faces) return lay([](uint32_t argb, uint32_t light, int, int) { return litOverFaces(argb, light); });
  if (isOnPaper) return lay([](uint32_t argb, uint32_t light, int, int) { return tintedBelowLines(argb, light); });
  // On a dark background, white images and fills also count as paper. They are wider than lines.
  const auto isBright = [&](int x, int y) {
    constexpr uint32_t bright = 200;
    const uint32_t argb = picture.at(std::clamp(x, 0, picture.width - 1), std::clamp(y, 0, picture.height - 1));
    return std::max({argb >> 16 & 255, argb >> 8 & 255, argb & 255}) >= bright;
  };
  // A thin horizontal line is bright to its left or right but dark above and below, so it isn't
  // paper. The picture changes while it is read, but tinted white still counts as bright, since
  // its blue stays at 232 or more.
  const auto isPaper = [&](int x, int y) {
    constexpr int wide = 6;
    return isBright(x, y) && (isBright(x - wide, y) || isBright(x + wide, y)) &&
           (isBright(x, y - wide) || isBright(x, y + wide));
  };
  lay([&](uint32_t argb, uint32_t light, int x, int y) {
    return isPaper(x, y) ? tintedBelowLines(argb, light) : litBelowLines(argb, light);
  });
}
