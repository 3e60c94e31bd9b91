/*
 * Draws faces, areas, pictures and lines into an image with a depth for each pixel, where a
 * greater depth is nearer. Opaque faces are painted at once, while translucent ones wait in order_
 * until finish() draws them from back to front. Lines are painted at once too, unless a mode needs
 * the complete depths first; then they wait in lines_ and come last. Modes such as gaps, hidden
 * lines or outlines allocate their buffers for each pixel, so they must be set before anything is
 * drawn.
 */
#include "graphics/depth_canvas.h"

static constexpr double nearest = 1e300;  // depth of pixels outside the clip: nothing is nearer

// Tolerance for depths that should be equal. It grows with the distance from the target, where depths are less exact.
static inline double leeway(double z) { return 2e-3 + std::abs(z) * 1e-12; }

// Blends a colour that isn't premultiplied. White with alpha 128 over opaque black gives 255 * 128
// / 255 = 128 in each channel, and the result stays opaque because alpha is blended like a channel
// of value 255.
uint32_t over(uint32_t below, uint32_t argb) {
  const uint32_t alpha = argb >> 24;
  if (alpha == 255) return argb;
  const auto part = [&](uint32_t own, int shift) {
    return ((below >> shift & 255) * (255 - alpha) + own * alpha) / 255 << shift;
  };
  return part(255, 24) | part(argb >> 16 & 255, 16) | part(argb >> 8 & 255, 8) | part(argb & 255, 0);
}

// The result has no alpha: black and white mixed at 0.5 give 0x7F7F7F, with the upper byte 0.
uint32_t mixed(uint32_t a, uint32_t b, double partOfB) {
  const auto part = [&](int shift) {
    return uint32_t((a >> shift & 255) * (1 - partOfB) + (b >> shift & 255) * partOfB) << shift;
  };
  return part(16) | part(8) | part(0);
}

// The weights add up to 1, so black gives 0 and white gives 1.
double brightness(uint32_t rgb) {
  return ((rgb >> 16 & 255) * 0.3 + (rgb >> 8 & 255) * 0.59 + (rgb & 255) * 0.11) / 255;
}

// Every depth starts at -nearest, so the first thing drawn at a pixel passes the depth test.
DepthCanvas::DepthCanvas(Pixels& target)
    : isLine_(target.argb.size()), pixels_(target), depths_(target.argb.size(), -nearest) {}

std::optional<double> DepthCanvas::depthAt(int x, int y) const {
  if (x < 0 || y < 0 || x >= pixels_.width || y >= pixels_.height) return std::nullopt;
  const double depth = depths_[size_t(y) * pixels_.width + x];
  // Both extremes are markers: -nearest means that nothing was drawn here, nearest that the pixel
  // is clipped.
  return std::abs(depth) < nearest ? std::optional(depth) : std::nullopt;
}

// The pixel must be on the canvas, as there is no check. Pixels that are still empty count as
// open.
bool DepthCanvas::isOpen(int x, int y) const { return depths_[size_t(y) * pixels_.width + x] < nearest; }

// Whether a line is hidden is known only once all faces are drawn, so the lines have to wait.
void DepthCanvas::showHidden(const Lines& how) {
  linesLast_ = true;
  hidden_ = how;
}

void DepthCanvas::showIntersections(const Lines& how) {
  keepPlanes();
  intersections_ = how;
}

// The planes tell which object a pixel belongs to. Without them isByOther() couldn't distinguish
// the faces of the line's own object from others.
void DepthCanvas::leaveGaps(int pixels) {
  keepPlanes();
  gap_ = pixels;
}

// From now on, lines are reported as visible parts in `seen` instead of being painted; `seen` must
// exist until finish() is done. The faces still fill the depths, since these decide what is
// visible.
void DepthCanvas::collect(Seen& seen) {
  linesLast_ = true;
  seen_ = &seen;
  linesBelow_.assign(depths_.size(), 0);
}

// Plane numbers are recorded while faces are filled, and -1 marks pixels without one. A buffer
// that isn't empty is what switches the recording on.
void DepthCanvas::keepPlanes() {
  linesLast_ = true;
  planeAt_.assign(depths_.size(), -1);
}

OdGeVector2d DepthCanvas::slopeAt(int x, int y) const {
  const int plane = planeAt_[size_t(y) * pixels_.width + x];
  if (plane < 0) return {};
  // Planes seen edge-on are never stored, so normal.z isn't zero. The signs follow from the plane
  // equation: with a normal of (-1, 0, 2) the depth rises by 0.5 per pixel to the right.
  const OdGeVector3d& normal = planes_[size_t(plane)].normal;
  return {-normal.x / normal.z, -normal.y / normal.z};
}

void DepthCanvas::outlineFaces(int width, uint32_t argb) {
  outlineWidth_ = width;
  outlineArgb_ = argb;
  // Sizing this buffer makes the fill functions record faces, so it must happen before the first
  // face.
  hasFace_.assign(depths_.size(), false);
}

// Interpolates colours between the corners of a triangle.
struct RunningShades {
  // `area` is twice the signed area in the view and is 0 for a triangle seen edge-on. The colour
  // must not be asked for then, since it divides by this value.
  RunningShades(const std::array<OdGePoint3d, 3>& corners, const DepthCanvas::Shades& argb)
      : a(corners[0]), ab(corners[1] - a), ac(corners[2] - a), area(ab.x * ac.y - ac.x * ab.y), argb(argb) {}

  uint32_t operator()(double x, double y) const {
    // Weights of the second and third corner. Halfway between the first two corners they are 0.5
    // and 0, so channel values of 100 and 200 give 150. The clamp below catches pixel centres that
    // rounding puts just outside; alpha is that of the first corner.
    const double toB = ((x - a.x) * ac.y - ac.x * (y - a.y)) / area, toC = (ab.x * (y - a.y) - (x - a.x) * ab.y) / area;
    const auto part = [&](int shift) {
      const double from = argb[0] >> shift & 255;
      const double value = from + toB * ((argb[1] >> shift & 255) - from) + toC * ((argb[2] >> shift & 255) - from);
      return uint32_t(std::clamp(value, 0.0, 255.0)) << shift;
    };
    return (argb[0] & 0xFF000000) | part(16) | part(8) | part(0);
  }

  OdGePoint3d a;
  OdGeVector3d ab, ac;
  double area;
  DepthCanvas::Shades argb;
};

void DepthCanvas::drawOutline() {
  if (outlineWidth_ <= 0) return;
  const int width = pixels_.width, height = pixels_.height, reach = std::max(outlineWidth_ / 2, 1);
  // Counts pixels outside the canvas as faces, because a face may continue there.
  const auto isFace = [&](int x, int y) {
    if (x < 0 || y < 0 || x >= width || y >= height) return true;
    // Clipped pixels count as faces as well, so that no outline appears along the clip.
    return hasFace_[size_t(y) * width + x] || depths_[size_t(y) * width + x] == nearest;
  };
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      if (!hasFace_[size_t(y) * width + x] ||
          (isFace(x - 1, y) && isFace(x + 1, y) && isFace(x, y - 1) && isFace(x, y + 1)))
        continue;
      // A border pixel is widened to a square on both sides of the edge: a width of 4 gives a
      // reach of 2 and thus 5 by 5 pixels.
      for (int v = std::max(y - reach, 0); v <= std::min(y + reach, height - 1); ++v)
        for (int u = std::max(x - reach, 0); u <= std::min(x + reach, width - 1); ++u)
          if (depths_[size_t(v) * width + u] < nearest) pixels_.at(u, v) = over(pixels_.at(u, v), outlineArgb_);
    }
  }
}

// Whether a dash pattern draws at this distance along the line, in pixels.
static bool isDrawn(int dashes, double at) {
  using Pattern = std::array<int, 4>;
  constexpr Pattern patterns[] = {{6, 6, 6, 6}, {2, 2, 2, 2}, {4, 4, 4, 4},   {8, 4, 8, 4},  {16, 4, 16, 4},
                                  {4, 2, 4, 6}, {8, 2, 8, 6}, {16, 2, 16, 6}, {8, 4, 16, 4}, {2, 6, 2, 6}};
  // Numbers 2 to 11 select the ten patterns of dash, gap, dash, gap; all others draw a continuous
  // line. Number 5 is 8, 4, 8, 4: at 27 pixels, 27 modulo 24 is 3, which is in the first dash,
  // while 9 falls in a gap.
  if (dashes < 2 || dashes > int(std::size(patterns)) + 1) return true;
  const Pattern& pattern = patterns[dashes - 2];
  at = std::fmod(at, pattern[0] + pattern[1] + pattern[2] + pattern[3]);
  return at < pattern[0] || (at >= pattern[0] + pattern[1] && at < pattern[0] + pattern[1] + pattern[2]);
}

void DepthCanvas::drawIntersections() {
  if (!intersections_) return;
  // Two faces intersect between neighbouring pixels if each face is nearer on its own side, even where both are
  // extended. A large step in depth is an outline instead.
  const double step = 8 * grain;
  const auto meet = [&](int x, int y, int u, int v) {
    const int a = planeAt_[size_t(y) * pixels_.width + x], b = planeAt_[size_t(v) * pixels_.width + u];
    if (a < 0 || b < 0 || planes_[size_t(a)].object == planes_[size_t(b)].object) return false;
    const Plane &here = planes_[size_t(a)], &there = planes_[size_t(b)];
    if (here.normal.isParallelTo(there.normal)) return false;
    // For example, the depths x and 10 - x meet at x = 5. At the centre 4.5 the second face is
    // nearer with 5.5 against 4.5, and at 5.5 it is the first one by the same numbers, so the line
    // passes between these pixels.
    const double near = here.depthAt(x + 0.5, y + 0.5), far = there.depthAt(u + 0.5, v + 0.5);
    return std::abs(near - far) < step && near >= there.depthAt(x + 0.5, y + 0.5) - 1e-3 &&
           far >= here.depthAt(u + 0.5, v + 0.5) - 1e-3;
  };
  const uint32_t argb = intersections_->argb.value_or(0xFFFFFFFF);
  for (int y = 0; y < pixels_.height; ++y) {
    for (int x = 0; x < pixels_.width; ++x) {
      // If neighbours in a row belong to different faces, the intersection runs up and down, so
      // the dashes are measured along y, otherwise along x.
      const bool isUpright = x + 1 < pixels_.width && meet(x, y, x + 1, y);
      if (!isUpright && !(y + 1 < pixels_.height && meet(x, y, x, y + 1))) continue;
      if (!isDrawn(intersections_->dashes, (isUpright ? y : x) / grain)) continue;
      for (int v = y; v < std::min(y + grain, pixels_.height); ++v)
        for (int u = x; u < std::min(x + grain, pixels_.width); ++u) pixels_.at(u, v) = argb;
    }
  }
}

// Closes all pixels whose centre is outside the outline by the even-odd rule, and never opens one
// again, so several calls leave only what is inside all outlines. It changes depths only: what has
// been painted before stays, so clip first. An empty outline closes the whole canvas.
void DepthCanvas::clipTo(std::span<const OdGePoint2d> outline) {
  std::vector<double> crossings;
  for (int row = 0; row < pixels_.height; ++row) {
    const double y = row + 0.5;
    crossings.clear();
    for (size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++) {
      const OdGePoint2d &a = outline[i], &b = outline[j];
      // A corner belongs to just one of its two sides, so it isn't counted twice, and level sides
      // are left out, which would divide by zero.
      if ((a.y <= y) != (b.y <= y)) crossings.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
    }
    std::sort(crossings.begin(), crossings.end());
    const auto line = depths_.begin() + ptrdiff_t(row) * pixels_.width;
    // The first pixel whose centre isn't left of the crossing: crossings at 2.3 and 5.6 leave
    // pixels 2 to 5 open.
    const auto at = [&](double x) { return line + int(std::clamp(std::ceil(x - 0.5), 0.0, double(pixels_.width))); };
    auto done = line;
    for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
      std::fill(done, at(crossings[i]), nearest);
      done = at(crossings[i + 1]);
    }
    std::fill(done, line + pixels_.width, nearest);
  }
}

// Calculates the plane of a face, whose points are in pixels and depth.
static bool planeOf(std::span<const OdGePoint3dArray> loops, OdGeVector3d& normal, OdGePoint3d& origin) {
  for (const OdGePoint3dArray& outer : loops) {
    if (outer.size() < 3) continue;
    normal = {};
    origin = outer[0];
    // The signed sum over a fan of triangles also gives the right direction for concave outlines,
    // where some of the triangles turn the other way.
    for (size_t i = 1; i + 1 < outer.size(); ++i) normal += (outer[i] - origin).crossProduct(outer[i + 1] - origin);
    if (std::abs(normal.z) > 1e-9 * normal.length()) return true;  // otherwise the face is seen edge-on
  }
  return false;
}

// Splits a single quadrilateral whose corners aren't in one plane into two triangles, because one
// plane would give wrong depths. Returns nullopt for other shapes and for those that are flat
// within the leeway, which is a distance in depth.
std::optional<std::array<OdGePoint3dArray, 2>> halvesOfTwisted(std::span<const OdGePoint3dArray> loops, double leeway) {
  if (loops.size() != 1 || loops[0].size() != 4) return std::nullopt;
  const OdGePoint3dArray& p = loops[0];
  const OdGeVector3d normal = (p[2] - p[0]).crossProduct(p[3] - p[1]);
  // The distance in depth where the diagonals cross in the view, multiplied out to avoid a
  // division. For (0,0,0), (10,0,0), (10,10,1), (0,10,0) it is 100 against normal.z = 200, so 0.5,
  // which is more than a leeway of 0.1.
  if (std::abs((p[1] - p[0]).dotProduct(normal)) <= leeway * std::abs(normal.z)) return std::nullopt;
  const auto turn = [&](size_t a, size_t b, size_t c) { return (p[b] - p[a]).crossProduct(p[c] - p[a]).z; };
  for (const size_t i : {0, 1}) {  // two opposite sides cross in the view, like a bow tie
    const size_t j = i + 1, k = i + 2, l = (i + 3) % 4;
    const double first = turn(k, l, i), second = turn(k, l, j);
    if (first * second >= 0 || turn(i, j, k) * turn(i, j, l) >= 0) continue;
    // `first` and `second` have opposite signs, as the ends are on different sides of the other
    // line. With 6 and -2 the crossing is at 6 / 8 = 0.75 of the way.
    const OdGePoint3d crossing = lerp(p[i], p[j], first / (first - second));
    return std::array{OdGePoint3dArray{p[j], p[k], crossing}, OdGePoint3dArray{p[l], p[i], crossing}};
  }
  // A diagonal lies inside the shape if the other two corners are on different sides of it. In a
  // concave shape this holds for one diagonal only.
  const size_t from = turn(0, 1, 2) * turn(0, 2, 3) >= 0 ? 0 : 1;
  const OdGePoint3d &a = p[from], &b = p[from + 1], &c = p[from + 2], &d = p[(from + 3) % 4];
  return std::array{OdGePoint3dArray{a, b, c}, OdGePoint3dArray{a, c, d}};
}

// Opaque shapes are filled right away, as the depth test makes their order irrelevant except
// within a plane. Translucent ones are put in the queue with their mean depth, along with the
// current object and clip, which may be different by the time they are drawn.
template <class Shade>
void DepthCanvas::show(std::span<const OdGePoint3dArray> loops, bool isNonZero, Kind kind, bool isOpaque, Shade color) {
  if (isOpaque || isFinishing_) return fill(loops, isNonZero, kind, isOpaque, color);
  double sum = 0;
  size_t count = 0;
  for (const OdGePoint3dArray& loop : loops)
    for (const OdGePoint3d& p : loop) {
      sum += p.z;
      ++count;
    }
  order_.push_back({count ? sum / double(count) : 0, uint32_t(waiting_.size()), false});
  waiting_.push_back({{loops.begin(), loops.end()}, isNonZero, kind, color, object, clip});
}

// Like std::floor, without a library call.
static inline int floorOf(double near) {
  // Conversion to int cuts towards zero, so negative values need a correction: -2.5 becomes -2 and
  // then -3. The value must fit into an int.
  const int whole = int(near);
  return whole - (whole > near);
}
// The first pixel whose centre is at or after the place; lastNear is the last one whose centre is
// at or before it. From 2.6 to 5.6 this gives pixels 3 to 5.
static inline int firstNear(double place) {
  const int whole = int(place - 0.5);
  return whole + (whole < place - 0.5);
}
static inline int lastNear(double place) { return floorOf(place - 0.5); }
// Limits coordinates before they become an int, as the conversion is undefined for values that
// don't fit.
constexpr double farOff = 1e9;
static inline int firstFrom(double place) { return firstNear(std::clamp(place, -farOff, farOff)); }
static inline int lastUpTo(double place) { return lastNear(std::clamp(place, -farOff, farOff)); }

// How far a line on a face may appear to be behind it, half a pixel aside, and still be drawn. With a greater
// tolerance, lines of hidden objects would shine through, such as the leg below a table top.
static inline double liftOn(double slant) { return std::min(DepthCanvas::usualLift, 0.3 + slant); }

// The general way to fill a part of a row, for any kind of shape, with clip, planes and collected
// lines. The plane must be the last one in planes_ if planes are kept, because its number is taken
// from there. takes() repeats the tests for plain faces and has to agree with this function.
template <class Shade>
void DepthCanvas::fillRow(const Plane& plane, int row, double from, double to, Kind kind, bool isOpaque,
                          const Shade& color) {
  const double y = row + 0.5;
  const double lift = liftOn((std::abs(plane.normal.x) + std::abs(plane.normal.y)) / std::abs(plane.normal.z));
  const int end = std::min(pixels_.width - 1, lastUpTo(to));
  for (int x = std::max(0, firstFrom(from)); x <= end; ++x) {
    const double z = plane.depthAt(x + 0.5, y);
    const size_t at = size_t(row) * pixels_.width + x;
    if (clip && !(*clip)(OdGePoint3d(x + 0.5, y, z))) continue;
    // Even if a line is in front of it.
    if (!hasFace_.empty() && kind == kFace && depths_[at] < nearest) hasFace_[at] = true;
    if (z + leeway(z) < depths_[at]) {  // of coplanar faces the last one is visible
      // An area or picture that is partly behind something else can't be reported as a whole;
      // pixels lost to the clip outline don't matter here.
      areAreasWhole_ &= kind == kFace || depths_[at] == nearest;
      continue;
    }
    if (seen_) noteCover(at, kind);
    // An edge drawn before its face stays visible if the face is only slightly in front of it.
    // Areas and pictures do cover such lines.
    if (kind == kFace && isLine_[at] && depths_[at] < nearest && z - depths_[at] <= lift) continue;
    // Translucent shapes leave the depth alone, so lines behind them are still drawn.
    if (isOpaque) {
      depths_[at] = z;
      isLine_[at] = false;
    }
    // As translucent faces don't store a depth, the planes themselves are compared to keep the
    // nearest one.
    if (!planeAt_.empty() && (planeAt_[at] < 0 || z >= planes_[size_t(planeAt_[at])].depthAt(x + 0.5, y)))
      planeAt_[at] = int(planes_.size()) - 1;
    paint(at, color(x + 0.5, y));
  }
}

// Fills loops row by row. The sides are sorted by their first row, crossed_ holds those that cross
// the current row, and the sorted crossings are paired up by the fill rule. A shape seen edge-on
// is left out.
template <class Shade>
void DepthCanvas::fill(std::span<const OdGePoint3dArray> loops, bool isNonZero, Kind kind, bool isOpaque,
                       const Shade& color) {
  Plane plane{{}, {}, object};
  const bool isSeen = planeOf(loops, plane.normal, plane.origin);
  if (const auto halves = halvesOfTwisted(loops, 0.1)) {
    // This must come before sides_ and crossed_ are used, since all calls share them. It ends
    // after one level, as the halves have three corners.
    for (const OdGePoint3dArray& half : *halves) fill({&half, 1}, isNonZero, kind, isOpaque, color);
    return;
  }
  if (!isSeen) return;
  if (!planeAt_.empty()) planes_.push_back(plane);
  sides_.clear();
  crossed_.clear();
  for (const OdGePoint3dArray& loop : loops) {
    for (size_t i = 0, j = loop.size() - 1; i < loop.size(); j = i++) {
      // A side covers the rows whose centre is at or after its upper end and before its lower end.
      // From y = 1.2 to 3.5 these are rows 1 and 2; row 3, with its centre at 3.5, belongs to the
      // next side. Level sides get no rows, so the slope below never divides by zero.
      const auto [first, end] = std::minmax({firstFrom(loop[i].y), firstFrom(loop[j].y)});
      if (first < end && end > 0) sides_.push_back({std::max(first, 0), end, &loop[i], &loop[j]});
    }
  }
  std::ranges::sort(sides_, {}, &Side::first);
  std::vector<std::pair<double, int>>& crossings = crossings_;  // with the direction of the outline at each crossing
  auto next = sides_.begin();
  for (int row = sides_.empty() ? 0 : next->first; row < pixels_.height; ++row) {
    std::erase_if(crossed_, [&](const Side& side) { return side.end <= row; });
    for (; next != sides_.end() && next->first <= row; ++next) crossed_.push_back(*next);
    if (crossed_.empty() && next == sides_.end()) break;
    const double y = row + 0.5;
    crossings.clear();
    for (const auto& [first, end, from, to] : crossed_) {
      const OdGePoint3d &a = *from, &b = *to;
      crossings.emplace_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y), a.y < b.y ? 1 : -1);
    }
    std::sort(crossings.begin(), crossings.end());
    int depth = 0;
    for (size_t i = 0; i + 1 < crossings.size(); ++i) {
      // For two nested loops in the same direction the nonzero count goes 1, 2, 1, 0 and fills
      // everything. The even-odd rule leaves out the inner loop.
      depth += isNonZero ? crossings[i].second : 1;
      if (isNonZero ? depth == 0 : depth % 2 == 0) continue;
      fillRow(plane, row, crossings[i].first, crossings[i + 1].first, kind, isOpaque, color);
    }
  }
}

void DepthCanvas::face(std::span<const OdGePoint3dArray> loops, uint32_t argb) {
  show(loops, false, kFace, argb >> 24 == 255, [argb](double, double) { return argb; });
}

// Other areas in the same plane don't hide an area, as they are drawn in the same order on the page.
void DepthCanvas::noteCover(size_t at, Kind kind) {
  areAreasWhole_ &= kind == kArea || (kind == kFace && !linesBelow_[at]);
  // One more than the number of lines so far, so that 0 can mean no area. After 3 lines it is 4,
  // and collect() finds that the lines with index 0 to 2 came before the area.
  linesBelow_[at] = kind == kFace ? 0 : uint32_t(lines_.size()) + 1;
}

void DepthCanvas::area(std::span<const OdGePoint3dArray> loops, uint32_t argb, bool isNonZero) {
  if (seen_) {
    // Areas that are clipped or translucent can't be given as plain outlines, so they spoil the
    // collection for all areas.
    areAreasWhole_ &= !clip && argb >> 24 == 255;
    SeenArea& area = seen_->areas.emplace_back(SeenArea{{}, argb, isNonZero});
    for (const OdGePoint3dArray& loop : loops) {
      area.loops.emplace_back();
      for (const OdGePoint3d& p : loop) area.loops.back().push_back(p.convert2d());
    }
  }
  show(loops, isNonZero, kArea, argb >> 24 == 255, [argb](double, double) { return argb; });
}

void DepthCanvas::face(std::span<const OdGePoint3dArray> loops, bool isOpaque, Color argb) {
  show(loops, false, kFace, isOpaque, std::move(argb));
}

void DepthCanvas::picture(const OdGePoint3dArray& outline, bool isOpaque, Color argb) {
  show({&outline, 1}, false, kPicture, isOpaque, std::move(argb));
}

void DepthCanvas::triangle(const std::array<OdGePoint3d, 3>& corners, const Shades& argb) {
  const RunningShades shades(corners, argb);
  // Without an area, the colours would be divided by zero.
  if (shades.area == 0) return;
  const OdGePoint3dArray loop(corners.begin(), corners.end());
  show({&loop, 1}, false, kFace, argb[0] >> 24 == 255, shades);
}

// By value, so that the compiler generates no branches.
static inline double lower(double a, double b) { return a < b ? a : b; }
static inline double higher(double a, double b) { return a > b ? a : b; }

inline void DepthCanvas::paint(size_t at, uint32_t argb) { pixels_.argb[at] = over(pixels_.argb[at], argb); }

// Stores the depth of the line's plane, so that whatever is drawn later in the same plane covers the line completely.
inline void DepthCanvas::markLine(int x, int y, const OdGePoint3d& p) {
  const size_t at = size_t(y) * size_t(pixels_.width) + size_t(x);
  // Moves the depth from the point on the line to the pixel centre, along the slope of the face.
  const double z = p.z + slope.x * (x + 0.5 - p.x) + slope.y * (y + 0.5 - p.y);
  // A line may be drawn although it is slightly behind a face. The depth must not drop then, or
  // hidden things would show through here.
  depths_[at] = std::max(depths_[at], z);
  isLine_[at] = true;
}

// Depth test for a face at a pixel; stores its depth if it is visible.
inline bool DepthCanvas::takes(size_t at, double z, double lift, bool isOpaque) {
  double& depth = depths_[at];
  if (!hasFace_.empty() && depth < nearest) hasFace_[at] = true;
  if (z + leeway(z) < depth) return false;
  if (isLine_[at] && depth < nearest && z - depth <= lift) return false;
  if (isOpaque) {
    depth = z;
    isLine_[at] = false;
  }
  return true;
}

// For triangles near the canvas. `color` is called for visible pixels only.
template <class Shade>
void DepthCanvas::fillTriangle(const OdGePoint3d* a, const OdGePoint3d* b, const OdGePoint3d* c, const PixelBox& box,
                               bool isOpaque, const Shade& color) {
  const Plane plane{*a, (*b - *a).crossProduct(*c - *a), object};
  const OdGeVector3d& normal = plane.normal;
  // Compares squares to avoid a root: normal.z must be more than 1e-9 of the length, as in
  // planeOf(). Written with a negation, the test also rejects values that are not numbers.
  if (!(normal.z * normal.z > 1e-18 * normal.lengthSqrd())) return;  // seen edge-on
  if (!planeAt_.empty()) planes_.push_back(plane);
  const double across = normal.x / normal.z, down = normal.y / normal.z;
  const double lift = liftOn(std::abs(across) + std::abs(down));
  const bool isPlainCanvas = !clip && planeAt_.empty() && !seen_;
  const int width = pixels_.width;
  constexpr int few = 6;  // pixels; small triangles are tested pixel by pixel
  if (isPlainCanvas && box.left >= 0 && box.top >= 0 && box.right <= width && box.bottom <= pixels_.height &&
      (box.right - box.left) * (box.bottom - box.top) <= few) {
    // The sign makes the test work for both directions of the triangle. A row whose centre is
    // exactly at the lowest corner is left out, as in the loop for larger triangles, so both ways
    // fill the same rows.
    const double turn = normal.z > 0 ? 1 : -1, lowest = higher(a->y, higher(b->y, c->y));
    const auto isWithin = [&](const OdGePoint3d& from, const OdGePoint3d& to, double x, double y) {
      return turn * ((to.x - from.x) * (y - from.y) - (x - from.x) * (to.y - from.y)) >= 0;
    };
    for (int row = box.top; row < box.bottom; ++row) {
      const double y = row + 0.5;
      if (y >= lowest) break;
      for (int column = box.left; column < box.right; ++column) {
        const double x = column + 0.5;
        if (!isWithin(*a, *b, x, y) || !isWithin(*b, *c, x, y) || !isWithin(*c, *a, x, y)) continue;
        const double z = plane.origin.z - down * (y - plane.origin.y) - across * (x - plane.origin.x);
        const size_t at = size_t(row) * size_t(width) + size_t(column);
        if (takes(at, z, lift, isOpaque)) paint(at, color(x, y));
      }
    }
    return;
  }
  // Three swaps sort the corners by y. The plane is already calculated from the original order.
  if (a->y > b->y) std::swap(a, b);
  if (b->y > c->y) std::swap(b, c);
  if (a->y > b->y) std::swap(a, b);
  // Calculates each side from its upper end, so that adjacent triangles get the same values.
  const double along = (c->x - a->x) / (c->y - a->y), above = (b->x - a->x) / (b->y - a->y),
               below = (c->x - b->x) / (c->y - b->y);
  const int bottom = std::min(pixels_.height, box.bottom);
  for (int row = std::max(0, box.top); row < bottom; ++row) {
    const double y = row + 0.5;
    if (y >= c->y) break;
    // With a level side at the top or bottom, `above` or `below` is infinite or not a number, but
    // then no row gets there: y is never above the upper corner and stops before the lowest one.
    const double one = a->x + along * (y - a->y),
                 other = y < b->y ? a->x + above * (y - a->y) : b->x + below * (y - b->y);
    const double from = lower(one, other), to = higher(one, other);
    if (!isPlainCanvas) {
      fillRow(plane, row, from, to, kFace, isOpaque, color);
      continue;
    }
    const int begin = std::max(0, firstNear(from)), end = std::min(width - 1, lastNear(to));
    if (begin > end) continue;
    const size_t start = size_t(row) * size_t(width);
    // Each depth is calculated from the corner and not added up from pixel to pixel, so errors
    // don't grow along the row.
    const double atRow = plane.origin.z - down * (y - plane.origin.y);
    for (int column = begin; column <= end; ++column) {
      const double x = column + 0.5;
      const size_t at = start + size_t(column);
      if (takes(at, atRow - across * (x - plane.origin.x), lift, isOpaque)) paint(at, color(x, y));
    }
  }
}

void DepthCanvas::finish() {
  while (finishSome()) continue;
}

// Does one slice of the remaining work and returns whether more is left, so that a caller can do
// something else in between. With 700 translucent shapes and 600 lines it takes five calls: one to
// sort, two for shapes of 500 and 200, and two for lines of 500 and 100.
bool DepthCanvas::finishSome() {
  constexpr size_t some = 500;
  if (!isFinishing_) {
    // From here on, show() and draw() paint instead of adding to the queues.
    isFinishing_ = true;
    finished_ = 0;
    // The farthest come first, since each is blended over what is behind it. Equal depths keep the
    // order in which they were drawn.
    std::ranges::stable_sort(order_, {}, &Waiting::depth);
    return true;
  }
  if (finished_ < order_.size()) {
    const size_t end = std::min(finished_ + some, order_.size());
    for (; finished_ < end; ++finished_) drawWaiting(order_[finished_]);
    return true;
  }
  // True only once, before the first lines: finished_ goes on counting through the lines and is
  // greater afterwards. Intersections and outlines need all faces but must not cover the lines.
  if (finished_ == order_.size()) {
    clip = nullptr;
    drawIntersections();
    drawOutline();
  }
  // Lines are drawn after the faces.
  const size_t first = finished_ - order_.size(), end = std::min(first + some, lines_.size());
  for (size_t i = first; i < end; ++i) {
    const Line& line = lines_[i];
    const bool isThin = line.width == 1 && !line.clip && !gap_ && !hidden_ && !seen_;
    if (isThin)
      drawThin(line.from, line.to, line.argb, line.lift);
    else
      draw(line);
  }
  finished_ = order_.size() + end;
  if (end < lines_.size()) return true;
  // Areas are reported only if each is completely visible and nothing translucent or intersecting
  // has to be drawn with them. Otherwise the caller gets just the lines.
  if (seen_ && (!areAreasWhole_ || !order_.empty() || intersections_)) seen_->areas.clear();
  order_.clear();
  waiting_.clear();
  glass_.clear();
  lines_.clear();
  // The queues are empty again, so more can be drawn and finished on the same depths.
  isFinishing_ = false;
  return false;
}

void DepthCanvas::drawWaiting(const Waiting& next) {
  const auto& [depth, index, isTriangle] = next;
  if (!isTriangle) {
    const Face& face = waiting_[index];
    object = face.object;
    clip = face.clip;
    return fill(face.loops, face.isNonZero, face.kind, false, face.color);
  }
  // Translucent triangles are kept in blocks of `pile`, so the index divides into a block and a
  // place within it.
  const TranslucentTriangle& face = glass_[index / pile][index % pile];
  const auto& [a, b, c] = face.corners;
  object = face.object;
  clip = face.clip;
  if (face.argb[0] == face.argb[1] && face.argb[0] == face.argb[2])
    return fillTriangle(&a, &b, &c, face.box, false, [&](double, double) { return face.argb[0]; });
  fillTriangle(&a, &b, &c, face.box, false, RunningShades(face.corners, face.argb));
}

// Each face takes four numbers, of which the last three are the indices of its corners. The
// colours are asked for by the position of the group, and for opaque triangles only when a pixel
// is visible, because most of the work can be saved for hidden ones.
void DepthCanvas::triangles(std::span<const OdGePoint3d> points, std::span<const int> faces, bool isOpaque,
                            const std::function<Shades(size_t)>& argb, Backs backs) {
  double low[2] = {1e300, 1e300}, high[2] = {-1e300, -1e300};
  for (const OdGePoint3d& p : points) {
    low[0] = lower(low[0], p.x);
    high[0] = higher(high[0], p.x);
    low[1] = lower(low[1], p.y);
    high[1] = higher(high[1], p.y);
  }
  if (!(high[0] >= 0 && high[1] >= 0 && low[0] <= pixels_.width && low[1] <= pixels_.height)) return;
  // Only coordinates below 1e9 may become an int directly. Other triangles go through triangle(),
  // which limits them but is slower.
  const bool isNear = std::max({high[0], high[1], -low[0], -low[1]}) < farOff;
  // Backs can be left out only where the front covers them. One can look through translucent faces
  // and into clipped ones, and the planes are recorded for all faces.
  if (!isOpaque || clip || !planeAt_.empty()) backs = kShowBacks;
  for (size_t at = 0; at < faces.size(); at += 4) {
    const OdGePoint3d &a = points[size_t(faces[at + 1])], &b = points[size_t(faces[at + 2])],
                      &c = points[size_t(faces[at + 3])];
    if (!isNear) {
      triangle({a, b, c}, argb(at));
      continue;
    }
    if (backs != kShowBacks) {
      // As y runs down, a positive value means clockwise in the view: (0,0), (1,0), (0,1) gives 1.
      const double area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
      if (backs == kHideClockwise ? area >= 0 : area <= 0) continue;
    }
    // Most triangles are small, and many don't contain the centre of any pixel.
    constexpr double rounding = 1e-6;
    const int top = firstNear(lower(a.y, lower(b.y, c.y))), bottom = lastNear(higher(a.y, higher(b.y, c.y)));
    if (top > bottom || bottom < 0 || top >= pixels_.height) continue;
    const int left = firstNear(lower(a.x, lower(b.x, c.x)) - rounding),
              right = lastNear(higher(a.x, higher(b.x, c.x)) + rounding);
    if (left > right || right < 0 || left >= pixels_.width) continue;
    if (!isOpaque) {
      if (glass_.empty() || glass_.back().size() == pile) glass_.emplace_back().reserve(pile);
      // The colours are fetched now, as the callback needn't exist any more when the queue is
      // drawn. The index counts through all blocks and matches the division in drawWaiting().
      order_.push_back({(a.z + b.z + c.z) / 3, uint32_t((glass_.size() - 1) * pile + glass_.back().size()), true});
      glass_.back().push_back({{a, b, c}, {left, top, right + 1, bottom + 1}, argb(at), object, clip});
      continue;
    }
    std::optional<RunningShades> shades;
    uint32_t plain = 0;  // the colour if it is uniform; 0 if unknown or not uniform
    fillTriangle(&a, &b, &c, {left, top, right + 1, bottom + 1}, true, [&](double x, double y) {
      if (plain) return plain;
      if (!shades) {
        // Called at the first visible pixel, then remembered: either as one plain colour or as
        // corners to interpolate between.
        const Shades own = argb(at);
        if (own[0] == own[1] && own[0] == own[2]) return plain = own[0];
        shades.emplace(std::array{a, b, c}, own);
      }
      return (*shades)(x, y);
    });
  }
}

// Whether the clipping outline passes between a point and the centre of its pixel.
bool DepthCanvas::isOutside(const OdGePoint3d& p, int x, int y) const {
  bool isAlong = false;
  for (int v = std::max(y - 1, 0); v <= std::min(y + 1, pixels_.height - 1); ++v)
    for (int u = std::max(x - 1, 0); u <= std::min(x + 1, pixels_.width - 1); ++u) isAlong |= !isOpen(u, v);
  return isAlong && !(*outline)(p);
}

// Clips a line to the canvas.
bool DepthCanvas::partOver(const OdGePoint3d& a, const OdGeVector3d& d, double& from, double& to) const {
  // Keeps the part where `delta` times the parameter is at most `room`, for one border at a time.
  // On a canvas 100 wide, a line from x = -50 to 150 gets 150 / 200 = 0.75 as its end and 50 / 200
  // = 0.25 as its start. Parallel to a border it is either kept or dropped.
  const auto cut = [&](double delta, double room) {
    if (delta == 0) return room >= 0;
    if (delta > 0)
      to = std::min(to, room / delta);
    else
      from = std::max(from, room / delta);
    return from <= to;
  };
  return cut(d.x, pixels_.width - a.x) && cut(-d.x, a.x) && cut(d.y, pixels_.height - a.y) && cut(-d.y, a.y);
}

// Edges may be drawn half a pixel beside their face, so look at the neighbouring pixels, too.
uint32_t DepthCanvas::colorAt(int x, int y, uint32_t argb, bool darkOnFaces) const {
  if (!darkOnFaces || hasFace_.empty()) return argb;
  for (int v = std::max(y - 1, 0); v <= std::min(y + 1, pixels_.height - 1); ++v)
    for (int u = std::max(x - 1, 0); u <= std::min(x + 1, pixels_.width - 1); ++u)
      if (hasFace_[size_t(v) * pixels_.width + u]) return argb & 0xFF000000;
  return argb;
}

// Fast path for most lines: one pixel wide, without clip or gaps.
void DepthCanvas::drawThin(const OdGePoint3d& a, const OdGePoint3d& b, uint32_t argb, double lift) {
  const OdGeVector3d d = b - a;
  const double longer = std::max(std::abs(d.x), std::abs(d.y));
  // Too long to count its steps in an int; draw() cuts it to the canvas first.
  if (!(longer < farOff)) return draw({a, b, argb, lift, 1, 0, object, darkOnFaces});
  const int whole = int(longer), steps = whole + (whole < longer);
  double from = 0, to = 1;
  const int width = pixels_.width, height = pixels_.height;
  // If both ends are on the canvas, the whole line is, and nothing has to be clipped.
  const auto isOver = [&](const OdGePoint3d& p) { return p.x >= 0 && p.y >= 0 && p.x <= width && p.y <= height; };
  if (!(isOver(a) && isOver(b)) && !partOver(a, d, from, to)) return;
  const bool isSteep = std::abs(d.y) > std::abs(d.x);
  const int before = isSteep ? 1 : width;  // offset to the pixel beside the line
  const int last = -floorOf(-to * steps);
  for (int step = floorOf(from * steps); step <= last; ++step) {
    const OdGePoint3d p = a + d * (steps > 0 ? double(step) / steps : 0);
    const int x = floorOf(p.x), y = floorOf(p.y);
    // A point exactly on the right or lower border of the canvas passes the clipping but has no
    // pixel.
    if (x < 0 || y < 0 || x >= width || y >= height || (outline && isOutside(p, x, y))) continue;
    const size_t at = size_t(y) * size_t(width) + size_t(x);
    double& depth = depths_[at];
    // At the silhouette of a curved face the pixel beside the line may be far in front of it, so compare with both
    // neighbours.
    const bool hasBefore = isSteep ? x > 0 : y > 0, hasNext = isSteep ? x + 1 < width : y + 1 < height;
    const auto isSeen = [&](double z) {
      return z >= depth || (hasBefore && z >= depths_[at - size_t(before)]) ||
             (hasNext && z >= depths_[at + size_t(before)]);
    };
    if (!isSeen(p.z + lift)) continue;
    // The slope is looked up only for points more than 0.3 behind the pixel. On a steep face such
    // a line may still belong to it; on a flat one it is hidden.
    if (lift == usualLift && p.z + liftOn(0) < depth && !isSeen(p.z + liftOn(slantAt(x, y)))) continue;
    markLine(x, y, p);
    paint(at, colorAt(x, y, argb, darkOnFaces));
  }
}

// Paints directly if nothing has to wait, be clipped or leave gaps; otherwise each segment goes
// through draw(). A single point becomes a dot.
void DepthCanvas::line(std::span<const OdGePoint3d> points, uint32_t argb, int width, double lift) {
  if (width == 1 && !linesLast_ && !clip && !gap_) {
    if (points.size() == 1) drawThin(points[0], points[0], argb, lift);
    for (size_t i = 0; i + 1 < points.size(); ++i) drawThin(points[i], points[i + 1], argb, lift);
    return;
  }
  if (points.size() == 1) draw({points[0], points[0], argb, lift, width, 0, object, darkOnFaces});
  double start = 0;
  for (size_t i = 0; i + 1 < points.size(); ++i) {
    draw({points[i], points[i + 1], argb, lift, width, start, object, darkOnFaces});
    // Measured like the steps in draw(), along the longer axis, so dashes run on around corners.
    start += std::max(std::abs(points[i + 1].x - points[i].x), std::abs(points[i + 1].y - points[i].y));
  }
}

// Draws a line as if by hand: jitter + 1 strokes, each moved a little at both ends, and extended
// by the overhang if it is open.
void DepthCanvas::sketch(std::span<const OdGePoint3d> points, uint32_t argb, int overhang, int jitter) {
  if (points.size() < 2) return;
  // Seeded by the points, so that equal lines always look the same.
  auto seed = uint32_t(std::llround(std::fmod((points[0].x * 7919 + points[1].y * 104729) / grain, 1e9)));
  const auto aside = [&] {
    seed = seed * 1664525 + 1013904223;
    // Uses the upper 24 bits for a value from -1 to 1. With a jitter of 2 and a grain of 1, a
    // point moves by up to 3 pixels.
    return jitter * grain * ((seed >> 8) / double(1 << 24) * 2 - 1) * 1.5;
  };
  const bool isClosed = points.front().distanceTo(points.back()) < 1e-6;
  double length = 0;
  for (size_t i = 0; i + 1 < points.size(); ++i) length += points[i].distanceTo(points[i + 1]);
  // Too short to be moved recognizably. It also keeps `length` above zero for the division below.
  if (length < 4 * grain) return line(points, argb, grain);
  const bool isThin = grain == 1 && !linesLast_ && !clip && !gap_;
  // A moved line no longer lies on its face, so it needs a greater tolerance to stay visible.
  const double lift = usualLift + 4 * jitter * grain;
  for (int stroke = 0; stroke <= jitter; ++stroke) {
    // A closed line gets the same offset at both ends, or it would come apart.
    const OdGeVector3d atStart(aside(), aside(), 0), atEnd = isClosed ? atStart : OdGeVector3d(aside(), aside(), 0);
    std::vector<OdGePoint3d> moved;
    double along = 0;
    for (size_t i = 0; i < points.size(); ++i) {
      if (i) along += points[i - 1].distanceTo(points[i]);
      // The offset changes evenly from the start to the end, so corners in between stay connected.
      moved.push_back(points[i] + atStart + (atEnd - atStart) * (along / length));
    }
    if (!isClosed && overhang) {
      moved.front() -= (moved[1] - moved[0]).normal() * (overhang * grain);
      moved.back() += (moved.back() - moved[moved.size() - 2]).normal() * (overhang * grain);
    }
    for (size_t i = 0; i + 1 < moved.size(); ++i) {
      if (isThin)
        drawThin(moved[i], moved[i + 1], argb, lift);
      else
        draw({moved[i], moved[i + 1], argb, lift, grain, 0, object, darkOnFaces});
    }
  }
}

// Whether another object is in front of the line within gap_ pixels.
bool DepthCanvas::isByOther(const Line& line, int x, int y, double z) const {
  const double lift = line.lift + gap_;  // an object that only touches the line isn't in front of it
  constexpr std::pair<int, int> neighbours[] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
  // Looks in eight directions at distances 1, 2, 3, 4, 7, 10 and so on. Farther out the steps are
  // wider to save time.
  for (int reach = 1; reach <= gap_; reach += reach < 4 ? 1 : 3) {
    for (const auto& [right, down] : neighbours) {
      const int u = x + right * reach, v = y + down * reach;
      if (u < 0 || v < 0 || u >= pixels_.width || v >= pixels_.height) continue;
      const size_t at = size_t(v) * pixels_.width + u;
      if (planeAt_[at] >= 0 && planes_[size_t(planeAt_[at])].object != line.object && depths_[at] > z + lift &&
          depths_[at] < nearest)
        return true;
    }
  }
  return false;
}

// Slope of the nearest face at a pixel.
double DepthCanvas::slantAt(int x, int y) const {
  const double depth = depths_[size_t(y) * pixels_.width + x];
  const auto step = [&](int u, int v) {
    const bool isThere = u >= 0 && v >= 0 && u < pixels_.width && v < pixels_.height;
    return isThere ? std::abs(depths_[size_t(v) * pixels_.width + u] - depth) : nearest;
  };
  // The smaller step of each direction counts, so a silhouette on one side doesn't look like a
  // steep face. For a pixel at the border of the canvas, the side that is missing is ignored this
  // way.
  return std::min(step(x - 1, y), step(x + 1, y)) + std::min(step(x, y - 1), step(x, y + 1));
}

bool DepthCanvas::isVisible(const Line& line, const OdGePoint3d& p, int x, int y) const {
  const double depth = depths_[size_t(y) * pixels_.width + x];
  // At the silhouette of a curved face the pixel beside the line may be far in front of it, so compare with both
  // neighbours.
  const bool isSteep = std::abs(line.to.y - line.from.y) > std::abs(line.to.x - line.from.x);
  const auto beside = [&](int aside) {
    const int u = x + (isSteep ? aside : 0), v = y + (isSteep ? 0 : aside);
    const bool isThere = u >= 0 && v >= 0 && u < pixels_.width && v < pixels_.height;
    return isThere ? depths_[size_t(v) * pixels_.width + u] : depth;
  };
  // The same rule as in drawThin(): beyond 0.3 the tolerance depends on the slope of the face.
  const bool mayLieBelow = line.lift == usualLift && p.z + liftOn(0) < depth;
  const double lift = mayLieBelow ? liftOn(slantAt(x, y)) : line.lift;
  // Being in front of one of the two neighbours is enough, which keeps lines along a silhouette
  // whole.
  return p.z + lift >= depth || p.z + lift >= std::min(beside(-1), beside(1));
}

// Adds the visible parts between two parameters of the line. Areas cover the lines of their plane that came before.
void DepthCanvas::collect(const Line& line, double from, double to) {
  enum Look { kNone, kVisible, kHidden };
  const OdGeVector3d offset = line.to - line.from;
  const double steps = std::max(1.0, std::ceil(std::max(std::abs(offset.x), std::abs(offset.y))));
  const auto lookAt = [&](double part) {
    const OdGePoint3d p = line.from + offset * part;
    const int x = std::clamp(floorOf(p.x), 0, pixels_.width - 1), y = std::clamp(floorOf(p.y), 0, pixels_.height - 1);
    if (line.clip ? !(*line.clip)(p) : !isOpen(x, y) || (outline && isOutside(p, x, y))) return kNone;
    const size_t at = size_t(y) * pixels_.width + x;
    // An area covers an earlier line only if that line isn't clearly in front of it.
    const bool isBelowArea = line.index + 1 < linesBelow_[at] && p.z - depths_[at] <= usualLift;
    if (!isBelowArea && isVisible(line, p, x, y) && !(gap_ && isByOther(line, x, y, p.z))) return kVisible;
    return hidden_ && isDrawn(hidden_->dashes, (line.start + part * steps) / grain) ? kHidden : kNone;
  };
  const auto add = [&](double first, double last, Look look) {
    if (look == kNone) return;
    const uint32_t argb = look == kHidden ? hidden_->argb.value_or(line.argb) : line.argb;
    const OdGePoint2d start = (line.from + offset * first).convert2d(), end = (line.from + offset * last).convert2d();
    std::vector<SeenLine>& lines = seen_->lines;
    // A part that starts where the last one ended, in the same look, extends it, so a polyline
    // comes out as one line with its corners.
    const bool goesOn = !lines.empty() && lines.back().argb == argb && lines.back().width == line.width &&
                        lines.back().points.back().isEqualTo(start);
    if (!goesOn) lines.push_back({{start}, argb, line.width});
    lines.back().points.push_back(end);
  };
  // The pixels at the ends belong to other faces as well.
  const double end = std::min(1.5 / steps, (to - from) / 2);
  // The first and last steps are looked at 1.5 steps inside the line. Of 10 steps, the first is
  // tested at 0.15 instead of 0.05; very short lines are tested in their middle.
  const auto lookOfStep = [&](double step) { return lookAt(std::clamp((step + 0.5) / steps, from + end, to - end)); };
  double step = std::floor(from * steps), begin = from;
  Look look = lookOfStep(step);
  while (++step < to * steps) {
    const Look next = lookOfStep(step);
    if (next == look || lookOfStep(step + 1) == look) continue;  // a single pixel is a rounding error
    // The new look has lasted for two steps, so the part before ends at the border between the
    // steps.
    add(begin, step / steps, look);
    begin = step / steps;
    look = next;
  }
  add(begin, to, look);
}

void DepthCanvas::draw(const Line& line) {
  if (const OdGeVector3d d = line.to - line.from; !(std::max(std::abs(d.x), std::abs(d.y)) < farOff)) {
    double from = 0, to = 1;
    if (!partOver(line.from, d, from, to)) return;
    Line near = line;
    // Only the part over the canvas is kept, and `start` moves along with it so that dashes stay
    // in place. The new line is drawn only if it is short enough now, which ends the recursion.
    near.from = line.from + d * from;
    near.to = line.from + d * to;
    near.start += from * std::max(std::abs(d.x), std::abs(d.y));
    const bool isNear = std::max(std::abs(near.to.x - near.from.x), std::abs(near.to.y - near.from.y)) < farOff;
    if (isNear) draw(near);
    return;
  }
  if (linesLast_ && !isFinishing_) {
    // The index is the order of drawing, which collect() compares with the areas. The clip is
    // stored too, as it may have changed by the time of finish().
    lines_.push_back(line);
    lines_.back().index = lines_.size() - 1;
    return void(lines_.back().clip = clip);
  }
  const Clip& shows = isFinishing_ ? line.clip : clip;
  const OdGePoint3d& a = line.from;
  const OdGeVector3d d = line.to - a;
  const double steps = std::ceil(std::max(std::abs(d.x), std::abs(d.y)));
  double from = 0, to = 1;
  if (!partOver(a, d, from, to)) return;
  // Nothing is painted when lines are collected, and no depth changes.
  if (seen_) return collect(line, from, to);
  const double last = std::ceil(to * steps);
  constexpr double straight = 0.01;
  const bool isThin = line.width == grain, isUpright = isThin && std::abs(d.x) < straight,
             isLevel = isThin && std::abs(d.y) < straight;
  for (double step = std::floor(from * steps); step <= last; ++step) {
    const OdGePoint3d p = a + d * (steps > 0 ? step / steps : 0);
    if (shows ? !(*shows)(p) : outline && isOutside(p, floorOf(p.x), floorOf(p.y))) continue;
    // Thin upright and level lines snap to multiples of the grain, so that they all look equally
    // sharp: with a grain of 2, x = 5.3 gives columns 4 and 5. Others are centred on the point; a
    // width of 3 starts one pixel before it.
    const int left = isUpright ? floorOf(p.x / grain) * grain : floorOf(p.x) - (line.width - 1) / 2;
    const int top = isLevel ? floorOf(p.y / grain) * grain : floorOf(p.y) - (line.width - 1) / 2;
    for (int y = std::max(top, 0); y < std::min(top + line.width, pixels_.height); ++y) {
      for (int x = std::max(left, 0); x < std::min(left + line.width, pixels_.width); ++x) {
        const size_t at = size_t(y) * pixels_.width + x;
        if (isVisible(line, p, x, y)) {
          // Another object passes closely in front, so the line stops short of it.
          if (gap_ && isByOther(line, x, y, p.z)) continue;
          markLine(x, y, p);
          paint(at, colorAt(x, y, line.argb, line.darkOnFaces));
        } else if (hidden_ && isOpen(x, y) && isDrawn(hidden_->dashes, (line.start + step) / grain)) {
          // Hidden parts leave depth and isLine_ as they are, since they aren't in front of
          // anything.
          pixels_.argb[at] = over(pixels_.argb[at], hidden_->argb.value_or(line.argb));
        }
      }
    }
  }
}
