/*
 * Records a page as a list of marks and draws it at any scale. Points collect in a pending path
 * until a fill, a stroke or a clip takes them; marks then refer by index to points, pens, areas,
 * glyphs and clips, so equal neighbours share entries. Drawing goes through the marks in their
 * order, skips hidden layers and what lies outside the view, and uses Cairo for all but thin
 * straight lines. Those are written directly into the pixels, so Cairo has to be told at each
 * change between the two ways.
 */
#include "dwf/page_picture.h"

#include <cairo-ft.h>

#include "graphics/truetype.h"

// Takes over the caller's reference and gives it back to Cairo with the last copy of the pointer.
PagePattern ownedPattern(cairo_pattern_t* pattern) { return {pattern, cairo_pattern_destroy}; }

PagePattern imagePattern(const Pixels& pixels, OdGePoint2d lowerLeft, OdGePoint2d lowerRight, OdGePoint2d upperLeft) {
  cairo_surface_t* const surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, pixels.width, pixels.height);
  // The data is null if the surface couldn't be made. Rows of this format have four bytes per
  // pixel and no padding, so that one copy is enough.
  if (unsigned char* const rows = cairo_image_surface_get_data(surface))
    std::memcpy(rows, pixels.argb.data(), pixels.argb.size() * sizeof(uint32_t));
  cairo_surface_mark_dirty(surface);
  cairo_pattern_t* const pattern = cairo_pattern_create_for_surface(surface);
  // The pattern holds its own reference to the surface.
  cairo_surface_destroy(surface);
  // The step of one pixel on the page: 100 pixels over 50 units give 0.5. Rows go from top to
  // bottom, hence the start at the upper left corner.
  const OdGeVector2d right = (lowerRight - lowerLeft) / pixels.width, down = (lowerLeft - upperLeft) / pixels.height;
  cairo_matrix_t matrix{right.x, right.y, down.x, down.y, upperLeft.x, upperLeft.y};
  if (cairo_matrix_invert(&matrix) == CAIRO_STATUS_SUCCESS) cairo_pattern_set_matrix(pattern, &matrix);
  cairo_pattern_set_extend(pattern, CAIRO_EXTEND_PAD);
  return ownedPattern(pattern);
}

// ---- Adding ----

void PagePicture::add(Step step, OdGePoint2d p) {
  constexpr size_t most = 60'000'000;  // more than any plot has: about a gigabyte
  if (points_.size() >= most) throw std::bad_alloc();
  // Both lists have one entry per point, so one index serves for the two.
  points_.push_back(p);
  steps_.push_back(step);
}

void PagePicture::resizePath(size_t end) {
  points_.resize(end);
  steps_.resize(end);
}

// A curve takes three entries in a row, and trace() relies on this when it reads the two after the
// first.
void PagePicture::curveTo(OdGePoint2d control, OdGePoint2d other, OdGePoint2d end) {
  for (OdGePoint2d p : {control, other, end}) add(kCurve, p);
}

void PagePicture::arc(OdGePoint2d center, OdGeVector2d u, OdGeVector2d v, double from, double to, bool goesOn) {
  // `u` and `v` are the half axes, which needn't be perpendicular, so arcs under skewed matrices
  // work as well.
  const auto at = [&](double angle) { return center + u * std::cos(angle) + v * std::sin(angle); };
  const auto along = [&](double angle) { return v * std::cos(angle) - u * std::sin(angle); };
  if (goesOn)
    lineTo(at(from));
  else
    moveTo(at(from));
  // One piece covers at most a quarter turn, where the curve is still very close to the arc. The
  // small subtraction keeps rounding from adding a piece: half a turn gives 2.
  const int pieces = int(std::clamp(std::ceil(std::abs(to - from) / OdaPI2 - 1e-9), 1.0, 8.0));
  // The length of the control arms that lets a cubic curve follow an arc: about 0.552 of the
  // radius for a quarter turn.
  const double step = (to - from) / pieces, reach = 4.0 / 3 * std::tan(step / 4);
  for (int i = 0; i < pieces; ++i) {
    const double start = from + i * step, end = start + step;
    curveTo(at(start) + along(start) * reach, at(end) - along(end) * reach, at(end));
  }
}

PagePicture::Path PagePicture::takePath(bool nonZero) {
  const size_t start = start_;
  // Keeping works once: the first taker leaves the start in place, the next one gets the same
  // points and moves it on.
  if (!std::exchange(isKept_, false)) start_ = points_.size();
  return {start, points_.size(), nonZero};
}

void PagePicture::addMark(int pen, int area, bool nonZero) {
  // The path is taken even if the mark is then dropped, so that its points don't become part of
  // the next one.
  Mark mark{takePath(nonZero), {}, pen, area, clip_, layer_};
  if (mark.path.start == mark.path.end) return;
  for (size_t i = mark.path.start; i < mark.path.end; ++i) {
    const OdGePoint2d p = points_[i];
    if (!std::isfinite(p.x) || !std::isfinite(p.y)) return;
    // Control points are included. A curve lies within their hull, so the box may be too large but
    // not too small.
    mark.box.addPoint(p);
    const bool isLast = i > mark.path.start && i + 1 == mark.path.end;
    // Straight means one move, then lines, and at most a close at the end. Only such marks can be
    // drawn as hairlines.
    mark.isStraight &= steps_[i] == (i == mark.path.start ? kMove : kLine) || (isLast && steps_[i] == kClose);
  }
  marks_.push_back(mark);
}

void PagePicture::stroke(const PagePen& pen) {
  // Comparing with the last pen alone is quick, and is enough for runs of lines with the same pen.
  if (pens_.empty() || pens_.back() != pen) pens_.push_back(pen);
  addMark(int(pens_.size()) - 1, -1, false);
}

void PagePicture::addArea(const Area& area, bool nonZero) {
  const auto isSame = [&](const Area& known) {
    return known.argb == area.argb && known.hatch == area.hatch && known.hatchScale == area.hatchScale &&
           known.pattern == area.pattern;
  };
  if (areas_.empty() || !isSame(areas_.back())) areas_.push_back(area);
  addMark(-1, int(areas_.size()) - 1, nonZero);
}

void PagePicture::fill(uint32_t argb, bool nonZero, PageHatch hatch, double hatchScale) {
  addArea({argb, hatch, hatchScale, nullptr}, nonZero);
}
void PagePicture::fill(PagePattern pattern, bool nonZero) {
  addArea({0, PageHatch::kSolid, 1, std::move(pattern)}, nonZero);
}

void PagePicture::letters(const std::shared_ptr<const OdFont>& font, std::span<const cairo_glyph_t> glyphs,
                          OdGeVector2d right, OdGeVector2d up, uint32_t argb) {
  const auto face = static_cast<FT_Face>(outlineFaceOf(*font).face);
  if (!face || glyphs.empty()) return;
  auto& known = fonts_[font.get()];
  if (!known) {
    static const cairo_user_data_key_t owner{};
    known.reset(cairo_ft_font_face_create_for_ft_face(face, 0), cairo_font_face_destroy);
    // Cairo may keep the face longer than this picture exists. The attached pointer keeps the font
    // alive until Cairo destroys the face.
    cairo_font_face_set_user_data(known.get(), &owner, new std::shared_ptr<const OdFont>(font),
                                  [](void* kept) { delete static_cast<std::shared_ptr<const OdFont>*>(kept); });
  }
  // For letters, the range counts glyphs instead of points, and the line index is that of the
  // entry added below.
  Mark mark{{glyphs_.size(), glyphs_.size() + glyphs.size()}, {}, -1, -1, clip_, layer_, int(lines_.size())};
  // A generous margin instead of real glyph extents: with both vectors 10 long, 40 to each side.
  const double reach = 2 * (right.length() + up.length());
  for (const cairo_glyph_t& glyph : glyphs) {
    // Returns before anything has been added, so no glyphs without a mark remain.
    if (!std::isfinite(glyph.x) || !std::isfinite(glyph.y)) return;
    mark.box.addPoint({glyph.x - reach, glyph.y - reach});
    mark.box.addPoint({glyph.x + reach, glyph.y + reach});
  }
  glyphs_.insert(glyphs_.end(), glyphs.begin(), glyphs.end());
  lines_.push_back({known.get(), right, up, argb});
  marks_.push_back(mark);
}

int PagePicture::addClip(int within, bool nonZero) {
  // Clips form chains: each one names the clip around it, and -1 ends the chain.
  clips_.push_back({takePath(nonZero), within});
  return int(clips_.size()) - 1;
}

void PagePicture::dropSheet(const OdGeExtents2d& sheet) {
  // Only a fill at the very bottom can be the sheet; for strokes and letters the area is -1.
  if (marks_.empty() || marks_[0].area < 0) return;
  // Half a percent of the sheet, that is 4 by 3 for a sheet of 800 by 600.
  const OdGeVector2d slack = (sheet.maxPoint - sheet.minPoint) / 200;
  int corners = 0;  // bits
  for (size_t i = marks_[0].path.start; i < marks_[0].path.end; ++i) {
    const OdGePoint2d p = points_[i];
    const bool isLeft = p.x < sheet.minPoint.x + slack.x, isLow = p.y < sheet.minPoint.y + slack.y;
    if (!(isLeft || p.x > sheet.maxPoint.x - slack.x) || !(isLow || p.y > sheet.maxPoint.y - slack.y)) return;
    // One bit for each corner of the sheet. The sum 15 means that all four were met, while a point
    // away from the corners has already ended the search.
    corners |= 1 << (2 * isLeft + isLow);
  }
  // Only the mark goes. Its points stay, because the ranges of other marks count from the
  // beginning of the list.
  if (corners == 15) marks_.erase(marks_.begin());
}

OdGeExtents2d PagePicture::box() const {
  OdGeExtents2d box;
  for (const Mark& mark : marks_) box.addExt(mark.box);
  return box;
}

// ---- Drawing ----

namespace {

OdGePoint2d operator*(const cairo_matrix_t& matrix, OdGePoint2d p) {
  cairo_matrix_transform_point(&matrix, &p.x, &p.y);
  return p;
}

// Inverts the lightness and keeps the hue.
uint32_t lightened(uint32_t argb) {
  const int red = argb >> 16 & 255, green = argb >> 8 & 255, blue = argb & 255;
  // Adding the same amount to all three keeps their differences. The smallest becomes 255 minus
  // the largest and the reverse, so no value leaves its range: (0,0,128) becomes (127,127,255),
  // and white becomes black.
  const int more = 255 - std::min({red, green, blue}) - std::max({red, green, blue});
  return (argb & 0xFF000000) | uint32_t(red + more) << 16 | uint32_t(green + more) << 8 | uint32_t(blue + more);
}

void setSource(cairo_t* context, uint32_t argb) {
  const auto part = [&](int shift) { return (argb >> shift & 255) / 255.0; };
  cairo_set_source_rgba(context, part(16), part(8), part(0), part(24));
}

// One cell of a hatch, repeated over the page.
PagePattern hatchPattern(PageHatch hatch, uint32_t argb, double size) {
  // Cells have whole pixels, so that repeated ones meet without seams.
  const int side = std::clamp(int(std::lround(size)), 2, 256);
  const double middle = side / 2.0;
  cairo_surface_t* const cell = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, side, side);
  cairo_t* const context = cairo_create(cell);
  setSource(context, argb);
  cairo_set_line_width(context, std::max(1., side / 12.0));
  const auto line = [&](double x, double y, double toX, double toY) {
    cairo_move_to(context, x, y);
    cairo_line_to(context, toX, toY);
  };
  const bool slantsLeft = hatch == PageHatch::kSlantLeft || hatch == PageHatch::kDiamonds,
             slantsRight = hatch == PageHatch::kSlantRight || hatch == PageHatch::kDiamonds;
  for (int i = -1; i < 2; ++i) {  // neighbouring lines touch the corners
    if (slantsLeft) line(i * side, 0, (i + 1) * side, side);
    if (slantsRight) line(i * side, side, (i + 1) * side, 0);
  }
  if (hatch == PageHatch::kHorizontal || hatch == PageHatch::kCrosshatch) line(0, middle, side, middle);
  if (hatch == PageHatch::kVertical || hatch == PageHatch::kCrosshatch) line(middle, 0, middle, side);
  // The lines are stroked before the rectangles are added, which are to be filled only. Without
  // rectangles the fill below has an empty path and does nothing.
  cairo_stroke(context);
  if (hatch == PageHatch::kCheckerboard) {
    cairo_rectangle(context, 0, 0, middle, middle);
    cairo_rectangle(context, middle, middle, middle, middle);
  }
  if (hatch == PageHatch::kDots) cairo_rectangle(context, middle / 2, middle / 2, middle, middle);
  cairo_fill(context);
  cairo_destroy(context);
  cairo_pattern_t* const pattern = cairo_pattern_create_for_surface(cell);
  cairo_surface_destroy(cell);
  cairo_pattern_set_extend(pattern, CAIRO_EXTEND_REPEAT);
  return ownedPattern(pattern);
}

}  // namespace

void PagePicture::trace(cairo_t* context, const Path& path) const {
  cairo_new_path(context);
  // Passes on page coordinates; the matrix that the caller has set turns them into pixels.
  for (size_t i = path.start; i < path.end; ++i) {
    const OdGePoint2d p = points_[i];
    switch (steps_[i]) {
      case kMove:
        cairo_move_to(context, p.x, p.y);
        break;
      case kLine:
        cairo_line_to(context, p.x, p.y);
        break;
      case kCurve:
        cairo_curve_to(context, p.x, p.y, points_[i + 1].x, points_[i + 1].y, points_[i + 2].x, points_[i + 2].y);
        // Skips the two further points of the curve, together with the step of the loop.
        i += 2;
        break;
      case kClose:
        cairo_close_path(context);
    }
  }
  cairo_set_fill_rule(context, path.isNonZero ? CAIRO_FILL_RULE_WINDING : CAIRO_FILL_RULE_EVEN_ODD);
}

void PagePicture::drawLetters(cairo_t* context, const Mark& mark, const cairo_matrix_t& toPixels, uint32_t argb) const {
  const LetterLine& line = lines_[size_t(mark.line)];
  const auto onPixels = [&](OdGeVector2d v) {
    cairo_matrix_transform_distance(&toPixels, &v.x, &v.y);
    return v;
  };
  const OdGeVector2d right = onPixels(line.right), up = onPixels(line.up);
  // A copy, as the stored glyphs have to stay in page coordinates for the next drawing.
  std::vector<cairo_glyph_t> glyphs(glyphs_.begin() + ptrdiff_t(mark.path.start),
                                    glyphs_.begin() + ptrdiff_t(mark.path.end));
  for (cairo_glyph_t& glyph : glyphs) cairo_matrix_transform_point(&toPixels, &glyph.x, &glyph.y);
  setSource(context, argb);
  constexpr double smallest = 2;  // in pixels; smaller texts become lines
  // The product is the area of the letter square in pixels, so it also catches text squeezed in
  // one direction. glyphs.front() is valid because letters() records no empty runs.
  if (std::abs(right.crossProduct(up)) < smallest * smallest) {
    cairo_set_line_width(context, std::max(0.5, up.length() / 2));
    // Dashes of an earlier stroke are still set in the context.
    cairo_set_dash(context, nullptr, 0, 0);
    cairo_move_to(context, glyphs.front().x, glyphs.front().y);
    cairo_line_to(context, glyphs.back().x + right.x / 2, glyphs.back().y + right.y / 2);
    return cairo_stroke(context);
  }
  cairo_font_options_t* const options = cairo_font_options_create();
  // Hinting would shift outlines and advances to the pixel grid, differently at each scale.
  cairo_font_options_set_hint_style(options, CAIRO_HINT_STYLE_NONE);
  cairo_font_options_set_hint_metrics(options, CAIRO_HINT_METRICS_OFF);
  cairo_set_font_options(context, options);
  cairo_font_options_destroy(options);
  cairo_set_font_face(context, line.font);
  // Cairo's letter space has y pointing down, so its second axis is the opposite of `up`.
  const cairo_matrix_t size{right.x, right.y, -up.x, -up.y, 0, 0};
  cairo_set_font_matrix(context, &size);
  cairo_show_glyphs(context, glyphs.data(), int(glyphs.size()));
}

// Returns the rectangle of whole pixels to which the context is clipped, or nothing if the clip
// has another shape. Hairlines don't pass through Cairo and need that rectangle to respect the
// clip.
std::optional<PixelBox> PagePicture::clipTo(cairo_t* context, int clip, const PixelBox& room,
                                            const cairo_matrix_t& toPixels) const {
  std::optional<PixelBox> box = room;
  // Cairo can only narrow a clip, so each change starts again from the whole room.
  cairo_reset_clip(context);
  cairo_rectangle(context, room.left, room.top, room.right - room.left, room.bottom - room.top);
  cairo_clip(context);
  for (; clip >= 0; clip = clips_[size_t(clip)].within) {
    const Path& path = clips_[size_t(clip)].path;
    OdGeExtents2d corners;
    bool isLevel = path.end - path.start >= 4 && path.end - path.start <= 6;
    for (size_t i = path.start; i < path.end; ++i) {
      const OdGePoint2d p = toPixels * points_[i], next = toPixels * points_[i + 1 < path.end ? i + 1 : path.start];
      isLevel &= steps_[i] != kCurve && (std::abs(p.x - next.x) < 0.01 || std::abs(p.y - next.y) < 0.01);
      corners.addPoint(p);
    }
    if (isLevel) {
      // Large coordinates would overflow the conversion to int.
      const auto pixel = [](double value) { return int(std::clamp(value, -1e6, 1e6)); };
      const PixelBox own{pixel(std::floor(corners.minPoint.x)), pixel(std::floor(corners.minPoint.y)),
                         pixel(std::ceil(corners.maxPoint.x)), pixel(std::ceil(corners.maxPoint.y))};
      // Edges are rounded outwards, from 10.3 and 20.6 to 10 and 21. Cairo and the returned box
      // thus end at the same pixels.
      cairo_rectangle(context, own.left, own.top, own.right - own.left, own.bottom - own.top);
      if (box)
        box = {std::max(box->left, own.left), std::max(box->top, own.top), std::min(box->right, own.right),
               std::min(box->bottom, own.bottom)};
    } else {
      cairo_set_matrix(context, &toPixels);
      trace(context, path);
      cairo_identity_matrix(context);
      // Stays empty for the rest of the chain, even if rectangles follow.
      box = std::nullopt;
    }
    cairo_clip(context);
  }
  return box;
}

void PagePicture::draw(cairo_t* context, Pixels& pixels, const PixelBox& room, const cairo_matrix_t& toPixels,
                       const PageLight& light) const {
  // Pixels per unit of the page.
  const double scale = std::sqrt(std::abs(toPixels.xx * toPixels.yy - toPixels.xy * toPixels.yx));
  cairo_matrix_t toPage = toPixels;
  if (room.left >= room.right || room.top >= room.bottom || cairo_matrix_invert(&toPage) != CAIRO_STATUS_SUCCESS)
    return;
  // The visible part in page units. All four corners are needed because the matrix may rotate.
  OdGeExtents2d seen;
  for (double x : {room.left, room.right})
    for (double y : {room.top, room.bottom}) seen.addPoint(toPage * OdGePoint2d(x, y));
  const auto colorOf = [&](uint32_t argb) { return light.isForDark ? lightened(argb) : argb; };

  int clip = -1;
  // The clip is set up only when it differs from that of the mark before, as neighbours often
  // share one.
  std::optional<PixelBox> box = clipTo(context, clip, room, toPixels);
  std::vector<OdGePoint2d> line;
  cairo_surface_t* const surface = cairo_get_target(context);
  bool isTouched = false;  // pixels were changed without Cairo
  for (const Mark& mark : marks_) {
    // A mark without a layer, or with one beyond the list, is shown.
    if (mark.layer >= 0 && size_t(mark.layer) < light.layersOn.size() && !light.layersOn[size_t(mark.layer)]) continue;
    const PagePen* const pen = mark.pen < 0 ? nullptr : &pens_[size_t(mark.pen)];
    // Lines extend beyond their points by up to the miter limit, plus a pixel for smoothing. A
    // width of 4 pixels with limit 10 at scale 2 gives (40 + 1) / 2 = 20.5 units.
    const double width = pen ? std::max(pen->width * scale, light.thinnestLine) : 0,
                 reach = (width * (pen ? std::max(1., pen->miterLimit) : 1) + 1) / scale;
    if (mark.box.minPoint.x - reach > seen.maxPoint.x || mark.box.maxPoint.x + reach < seen.minPoint.x ||
        mark.box.minPoint.y - reach > seen.maxPoint.y || mark.box.maxPoint.y + reach < seen.minPoint.y)
      continue;
    if (std::exchange(clip, mark.clip) != mark.clip) box = clipTo(context, clip, room, toPixels);
    if (pen && mark.isStraight && width <= 1 && box && pen->dashes.empty()) {
      line.clear();
      // A close is drawn as a line back to the first point.
      for (size_t i = mark.path.start; i < mark.path.end; ++i)
        line.push_back(toPixels * points_[steps_[i] == kClose ? mark.path.start : i]);
      if (line.size() == 1) line.push_back(line[0]);
      // Dots are visible, too.
      if (line.size() == 2 && (line[1] - line[0]).length() < 1) line[1].x = line[0].x + 1;
      // What Cairo still holds back has to reach the pixels first, or it could later cover the
      // hairline.
      if (!std::exchange(isTouched, true)) cairo_surface_flush(surface);
      drawHairline(pixels, *box, line, colorOf(pen->argb));
      continue;
    }
    // Cairo must not use what it remembers of the surface after pixels were changed directly.
    if (std::exchange(isTouched, false)) cairo_surface_mark_dirty(surface);
    if (mark.line >= 0) {
      drawLetters(context, mark, toPixels, colorOf(lines_[size_t(mark.line)].argb));
      continue;
    }
    cairo_set_matrix(context, &toPixels);
    const Area* const area = mark.area < 0 ? nullptr : &areas_[size_t(mark.area)];
    if (area && area->pattern) {
      cairo_matrix_t toImage;
      cairo_pattern_get_matrix(area->pattern.get(), &toImage);
      // No smoothing of strongly enlarged images.
      const bool isEnlarged = scale > 2 * std::sqrt(std::abs(toImage.xx * toImage.yy - toImage.xy * toImage.yx));
      cairo_pattern_set_filter(area->pattern.get(), isEnlarged ? CAIRO_FILTER_NEAREST : CAIRO_FILTER_GOOD);
      // Cairo ties a pattern to the matrix in force at this moment, so it must be set before the
      // return to identity.
      cairo_set_source(context, area->pattern.get());
    }
    trace(context, mark.path);
    // The path is already stored in pixels. Widths and dashes from here on are pixels, too.
    cairo_identity_matrix(context);
    if (area) {
      if (area->hatch != PageHatch::kSolid) {
        constexpr double spacing = 0.1;  // inches on the paper
        // At 96 pixels per inch and a hatch scale of 1, the size is 9.6, which gives cells of 10
        // pixels. It doesn't depend on the zoom of the page.
        const double size = spacing * light.pixelsPerInch * area->hatchScale;
        cairo_translate(context, toPixels.x0, toPixels.y0);  // so that tiles fit together
        cairo_set_source(context, hatchPattern(area->hatch, colorOf(area->argb), size).get());
        cairo_identity_matrix(context);
      } else if (!area->pattern) {
        setSource(context, colorOf(area->argb));
      }
      cairo_fill(context);
      continue;
    }
    setSource(context, colorOf(pen->argb));
    cairo_set_line_width(context, width);
    cairo_set_line_cap(context, pen->cap);
    cairo_set_line_join(context, pen->join);
    cairo_set_miter_limit(context, std::max(1., pen->miterLimit));
    std::vector<double> dashes = pen->dashes;
    // Dashes on paper are measured in inches, others in page units.
    const double unit = pen->hasPaperDashes ? light.pixelsPerInch : scale;
    double period = 0;
    for (double& dash : dashes) period += dash *= unit;
    // Up to one pixel per period the line is drawn solid. The same holds for a sum that isn't a
    // number.
    if (!(period > 1)) dashes.clear();  // too fine to be seen, and slow
    // Also set when empty, which removes the dashes of the stroke before.
    cairo_set_dash(context, dashes.data(), int(dashes.size()), pen->dashStart * unit);
    cairo_stroke(context);
  }
  // For hairlines at the very end, which no Cairo call has followed.
  if (isTouched) cairo_surface_mark_dirty(surface);
  cairo_reset_clip(context);
}
