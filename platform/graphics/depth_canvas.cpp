#include "graphics/depth_canvas.h"

static constexpr float nearest = 3e38f;  // nothing is drawn there

static uint32_t over(uint32_t below, uint32_t argb) {
  const uint32_t alpha = argb >> 24;
  if (alpha == 255) return argb;
  const auto part = [&](int shift) {
    return ((below >> shift & 255) * (255 - alpha) + (argb >> shift & 255) * alpha) / 255 << shift;
  };
  return 0xFF000000 | part(16) | part(8) | part(0);
}

uint32_t mixed(uint32_t a, uint32_t b, double partOfB) {
  const auto part = [&](int shift) {
    return uint32_t((a >> shift & 255) * (1 - partOfB) + (b >> shift & 255) * partOfB) << shift;
  };
  return part(16) | part(8) | part(0);
}

DepthCanvas::DepthCanvas(Pixels& target)
    : isLine_(target.argb.size()), pixels_(target), depths_(target.argb.size(), -nearest) {}

std::optional<double> DepthCanvas::depthAt(int x, int y) const {
  if (x < 0 || y < 0 || x >= pixels_.width || y >= pixels_.height) return std::nullopt;
  const float depth = depths_[size_t(y) * pixels_.width + x];
  return std::abs(depth) < nearest ? std::optional<double>(depth) : std::nullopt;
}

bool DepthCanvas::isOpen(int x, int y) const { return depths_[size_t(y) * pixels_.width + x] < nearest; }

void DepthCanvas::showHidden(const Lines& how) { linesLast_ = true, hidden_ = how; }

void DepthCanvas::showIntersections(const Lines& how) { keepPlanes(), intersections_ = how; }

void DepthCanvas::leaveGaps(int pixels) { keepPlanes(), gap_ = pixels; }

void DepthCanvas::keepPlanes() {
  linesLast_ = true;
  planeAt_.assign(depths_.size(), -1);
}

void DepthCanvas::outlineFaces(int width, uint32_t argb) {
  outlineWidth_ = width, outlineArgb_ = argb;
  hasFace_.assign(depths_.size(), false);
}

void DepthCanvas::finish() {
  isFinishing_ = true;
  std::ranges::stable_sort(waiting_, {}, &Face::depth);
  for (const Face& face : waiting_) {
    object = face.object, clip = face.clip;
    fill(face.loops, face.isNonZero, face.isArea, false, face.color);
  }
  waiting_.clear(), clip = nullptr;
  drawIntersections();
  drawOutline();
  for (const Line& line : lines_) draw(line);
  lines_.clear(), isFinishing_ = false;
}

void DepthCanvas::drawOutline() {
  if (outlineWidth_ <= 0) return;
  const int width = pixels_.width, height = pixels_.height, reach = std::max(outlineWidth_ / 2, 1);
  const auto isFace = [&](int x, int y) {  // or may go on there: nobody sees
    if (x < 0 || y < 0 || x >= width || y >= height) return true;
    return hasFace_[size_t(y) * width + x] || depths_[size_t(y) * width + x] == nearest;
  };
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      if (!hasFace_[size_t(y) * width + x] ||
          (isFace(x - 1, y) && isFace(x + 1, y) && isFace(x, y - 1) && isFace(x, y + 1)))
        continue;
      for (int v = std::max(y - reach, 0); v <= std::min(y + reach, height - 1); ++v)
        for (int u = std::max(x - reach, 0); u <= std::min(x + reach, width - 1); ++u)
          if (depths_[size_t(v) * width + u] < nearest) pixels_.at(u, v) = over(pixels_.at(u, v), outlineArgb_);
    }
  }
}

// Pixels drawn and left out by turns.
static bool isDrawn(int dashes, double at) {
  using Pattern = std::array<int, 4>;
  constexpr Pattern patterns[] = {{6, 6, 6, 6}, {2, 2, 2, 2}, {4, 4, 4, 4},   {8, 4, 8, 4},  {16, 4, 16, 4},
                                  {4, 2, 4, 6}, {8, 2, 8, 6}, {16, 2, 16, 6}, {8, 4, 16, 4}, {2, 6, 2, 6}};
  if (dashes < 2 || dashes > int(std::size(patterns)) + 1) return true;
  const Pattern& pattern = patterns[dashes - 2];
  at = std::fmod(at, pattern[0] + pattern[1] + pattern[2] + pattern[3]);
  return at < pattern[0] || (at >= pattern[0] + pattern[1] && at < pattern[0] + pattern[1] + pattern[2]);
}

void DepthCanvas::drawIntersections() {
  if (!intersections_) return;
  // Between two pixels each face is the nearer one on its own side, also where the other one would go on. A step from
  // one to the other is an outline.
  constexpr double step = 8;
  const auto meet = [&](int x, int y, int u, int v) {
    const int a = planeAt_[size_t(y) * pixels_.width + x], b = planeAt_[size_t(v) * pixels_.width + u];
    if (a < 0 || b < 0 || planes_[size_t(a)].object == planes_[size_t(b)].object) return false;
    const Plane &here = planes_[size_t(a)], &there = planes_[size_t(b)];
    if (here.normal.isParallelTo(there.normal)) return false;
    const double near = here.depthAt(x + 0.5, y + 0.5), far = there.depthAt(u + 0.5, v + 0.5);
    return std::abs(near - far) < step && near >= there.depthAt(x + 0.5, y + 0.5) - 1e-3 &&
           far >= here.depthAt(u + 0.5, v + 0.5) - 1e-3;
  };
  const uint32_t argb = intersections_->argb.value_or(0xFFFFFFFF);
  for (int y = 0; y < pixels_.height; ++y) {
    for (int x = 0; x < pixels_.width; ++x) {
      const bool isUpright = x + 1 < pixels_.width && meet(x, y, x + 1, y);
      if (!isUpright && !(y + 1 < pixels_.height && meet(x, y, x, y + 1))) continue;
      if (isDrawn(intersections_->dashes, isUpright ? y : x)) pixels_.at(x, y) = argb;
    }
  }
}

void DepthCanvas::keepTo(std::span<const OdGePoint2d> outline) {
  std::vector<double> crossings;
  for (int row = 0; row < pixels_.height; ++row) {
    const double y = row + 0.5;
    crossings.clear();
    for (size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++) {
      const OdGePoint2d &a = outline[i], &b = outline[j];
      if ((a.y <= y) != (b.y <= y)) crossings.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
    }
    std::sort(crossings.begin(), crossings.end());
    const auto line = depths_.begin() + ptrdiff_t(row) * pixels_.width;
    const auto at = [&](double x) { return line + int(std::clamp(std::ceil(x - 0.5), 0.0, double(pixels_.width))); };
    auto done = line;
    for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
      std::fill(done, at(crossings[i]), nearest);
      done = at(crossings[i + 1]);
    }
    std::fill(done, line + pixels_.width, nearest);
  }
}

// The height of a face over each pixel, from its plane.
static bool planeOf(std::span<const OdGePoint3dArray> loops, OdGeVector3d& normal, OdGePoint3d& origin) {
  for (const OdGePoint3dArray& outer : loops) {
    if (outer.size() < 3) continue;
    normal = {}, origin = outer[0];
    for (size_t i = 1; i + 1 < outer.size(); ++i) normal += (outer[i] - origin).crossProduct(outer[i + 1] - origin);
    if (std::abs(normal.z) > 1e-9 * normal.length()) return true;  // else it is seen edge-on
  }
  return false;
}

template <class Shade>
void DepthCanvas::show(std::span<const OdGePoint3dArray> loops, bool isNonZero, bool isArea, bool isOpaque,
                       Shade color) {
  if (isOpaque || isFinishing_) return fill(loops, isNonZero, isArea, isOpaque, color);
  double sum = 0;
  size_t count = 0;
  for (const OdGePoint3dArray& loop : loops)
    for (const OdGePoint3d& p : loop) sum += p.z, ++count;
  waiting_.push_back(
      {{loops.begin(), loops.end()}, isNonZero, isArea, color, object, clip, count ? sum / double(count) : 0});
}

// The first and the last pixel whose middle lies behind or before a place; without calling the library.
constexpr double farOff = 1e9;
static inline int firstFrom(double place) {
  const double from = std::clamp(place - 0.5, -farOff, farOff);
  const int whole = int(from);
  return whole + (whole < from);
}
static inline int lastUpTo(double place) {
  const double to = std::clamp(place - 0.5, -farOff, farOff);
  const int whole = int(to);
  return whole - (whole > to);
}

// How far a line that lies on a face may seem to lie behind it, half a pixel aside. More hides it: a leg below a board.
static double liftOn(double slant) { return std::min(DepthCanvas::usualLift, 0.3 + slant); }

template <class Shade>
void DepthCanvas::fillRow(const Plane& plane, int row, double from, double to, bool isArea, bool isOpaque,
                          const Shade& color) {
  const double y = row + 0.5;
  const double lift = liftOn((std::abs(plane.normal.x) + std::abs(plane.normal.y)) / std::abs(plane.normal.z));
  const int end = std::min(pixels_.width - 1, lastUpTo(to));
  for (int x = std::max(0, firstFrom(from)); x <= end; ++x) {
    const double z = plane.depthAt(x + 0.5, y);
    const size_t at = size_t(row) * pixels_.width + x;
    if (clip && !(*clip)(OdGePoint3d(x + 0.5, y, z))) continue;
    if (!hasFace_.empty() && depths_[at] < nearest) hasFace_[at] = true;  // also behind lines drawn before
    if (z + 1e-3 + std::abs(z) * 1e-6 < depths_[at]) continue;            // of faces in one plane the last one shows
    if (!isArea && isLine_[at] && depths_[at] < nearest && z - depths_[at] <= lift) continue;
    if (isOpaque) depths_[at] = float(z), isLine_[at] = false;
    if (!planeAt_.empty() && (planeAt_[at] < 0 || z >= planes_[size_t(planeAt_[at])].depthAt(x + 0.5, y)))
      planeAt_[at] = int(planes_.size()) - 1;
    pixels_.at(x, row) = over(pixels_.at(x, row), color(x + 0.5, y));
  }
}

template <class Shade>
void DepthCanvas::fill(std::span<const OdGePoint3dArray> loops, bool isNonZero, bool isArea, bool isOpaque,
                       const Shade& color) {
  Plane plane{{}, {}, object};
  if (!planeOf(loops, plane.normal, plane.origin)) return;
  if (!planeAt_.empty()) planes_.push_back(plane);
  double top = 1e300, bottom = -1e300;
  for (const OdGePoint3dArray& loop : loops)
    for (const OdGePoint3d& p : loop) top = std::min(top, p.y), bottom = std::max(bottom, p.y);
  std::vector<std::pair<double, int>> crossings;  // and which way the outline runs there
  const int last = std::min(pixels_.height - 1, int(std::floor(bottom - 0.5)));
  for (int row = std::max(0, int(std::ceil(top - 0.5))); row <= last; ++row) {
    const double y = row + 0.5;
    crossings.clear();
    for (const OdGePoint3dArray& loop : loops) {
      for (size_t i = 0, j = loop.size() - 1; i < loop.size(); j = i++) {
        const OdGePoint3d &a = loop[i], &b = loop[j];
        if ((a.y <= y) != (b.y <= y))
          crossings.emplace_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y), a.y < b.y ? 1 : -1);
      }
    }
    std::sort(crossings.begin(), crossings.end());
    int depth = 0;
    for (size_t i = 0; i + 1 < crossings.size(); ++i) {
      depth += isNonZero ? crossings[i].second : 1;
      if (isNonZero ? depth == 0 : depth % 2 == 0) continue;
      fillRow(plane, row, crossings[i].first, crossings[i + 1].first, isArea, isOpaque, color);
    }
  }
}

void DepthCanvas::face(std::span<const OdGePoint3dArray> loops, uint32_t argb) {
  show(loops, false, false, argb >> 24 == 255, [argb](double, double) { return argb; });
}

void DepthCanvas::area(std::span<const OdGePoint3dArray> loops, uint32_t argb, bool isNonZero) {
  show(loops, isNonZero, true, argb >> 24 == 255, [argb](double, double) { return argb; });
}

void DepthCanvas::face(std::span<const OdGePoint3dArray> loops, bool isOpaque, Color argb) {
  show(loops, false, false, isOpaque, std::move(argb));
}

void DepthCanvas::picture(const OdGePoint3dArray& outline, bool isOpaque, Color argb) {
  show({&outline, 1}, false, true, isOpaque, std::move(argb));
}

// Of a triangle: how they run on from its corners.
struct RunningShades {
  RunningShades(const std::array<OdGePoint3d, 3>& corners, const DepthCanvas::Shades& argb)
      : a(corners[0]), ab(corners[1] - a), ac(corners[2] - a), area(ab.x * ac.y - ac.x * ab.y), argb(argb) {}

  uint32_t operator()(double x, double y) const {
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

void DepthCanvas::triangle(const std::array<OdGePoint3d, 3>& corners, const Shades& argb) {
  const RunningShades shades(corners, argb);
  if (shades.area == 0) return;
  const OdGePoint3dArray loop(corners.begin(), corners.end());
  show({&loop, 1}, false, false, argb[0] >> 24 == 255, shades);
}

void DepthCanvas::triangle(const std::array<OdGePoint3d, 3>& corners, const std::function<Shades()>& argb) {
  const auto& [a, b, c] = corners;
  const int first = std::max(0, firstFrom(std::min(a.y, std::min(b.y, c.y)))),
            last = std::min(pixels_.height - 1, lastUpTo(std::max(a.y, std::max(b.y, c.y))));
  if (first > last) return;
  constexpr double rounding = 1e-6;
  const int left = firstFrom(std::min(a.x, std::min(b.x, c.x)) - rounding),
            right = lastUpTo(std::max(a.x, std::max(b.x, c.x)) + rounding);
  if (left > right || right < 0 || left >= pixels_.width) return;
  const Plane plane{a, (b - a).crossProduct(c - a), object};
  if (!(std::abs(plane.normal.z) > 1e-9 * plane.normal.length())) return;  // seen edge-on
  if (!planeAt_.empty()) planes_.push_back(plane);
  std::optional<RunningShades> shades;
  bool isPlain = false;
  const auto color = [&](double x, double y) {
    if (!shades) {
      shades.emplace(corners, argb());
      isPlain = shades->argb[0] == shades->argb[1] && shades->argb[0] == shades->argb[2];
    }
    return isPlain ? shades->argb[0] : (*shades)(x, y);
  };
  for (int row = first; row <= last; ++row) {
    const double y = row + 0.5;
    std::array<double, 3> crossings;
    size_t count = 0;
    for (size_t i = 0, j = 2; i < 3; j = i++) {
      const OdGePoint3d &from = corners[i], &to = corners[j];
      if ((from.y <= y) != (to.y <= y)) crossings[count++] = from.x + (to.x - from.x) * (y - from.y) / (to.y - from.y);
    }
    if (count == 2)
      fillRow(plane, row, std::min(crossings[0], crossings[1]), std::max(crossings[0], crossings[1]), false, true,
              color);
  }
}

void DepthCanvas::line(std::span<const OdGePoint3d> points, uint32_t argb, int width, double lift) {
  if (points.size() == 1) draw({points[0], points[0], argb, lift, width, 0, object});
  double start = 0;
  for (size_t i = 0; i + 1 < points.size(); ++i) {
    draw({points[i], points[i + 1], argb, lift, width, start, object});
    start += std::max(std::abs(points[i + 1].x - points[i].x), std::abs(points[i + 1].y - points[i].y));
  }
}

void DepthCanvas::sketch(std::span<const OdGePoint3d> points, uint32_t argb, int overhang, int jitter) {
  if (points.size() < 2) return;
  // The same lines come out alike each time.
  auto seed = uint32_t(std::llround(std::fmod(points[0].x * 7919 + points[1].y * 104729, 1e9)));
  const auto aside = [&] {
    seed = seed * 1664525 + 1013904223;
    return jitter * ((seed >> 8) / double(1 << 24) * 2 - 1) * 1.5;
  };
  const bool isClosed = points.front().distanceTo(points.back()) < 1e-6;
  double length = 0;
  for (size_t i = 0; i + 1 < points.size(); ++i) length += points[i].distanceTo(points[i + 1]);
  if (length < 4) return line(points, argb);
  for (int stroke = 0; stroke <= jitter; ++stroke) {
    const OdGeVector3d atStart(aside(), aside(), 0), atEnd = isClosed ? atStart : OdGeVector3d(aside(), aside(), 0);
    std::vector<OdGePoint3d> moved;
    double along = 0;
    for (size_t i = 0; i < points.size(); ++i) {
      if (i) along += points[i - 1].distanceTo(points[i]);
      moved.push_back(points[i] + atStart + (atEnd - atStart) * (along / length));
    }
    if (!isClosed && overhang) {
      moved.front() -= (moved[1] - moved[0]).normal() * overhang;
      moved.back() += (moved.back() - moved[moved.size() - 2]).normal() * overhang;
    }
    for (size_t i = 0; i + 1 < moved.size(); ++i)
      draw({moved[i], moved[i + 1], argb, usualLift + 4 * jitter, 1, 0, object});
  }
}

// Another object stands in front of what lies so near by.
bool DepthCanvas::isByOther(const Line& line, int x, int y, double z) const {
  const double lift = line.lift + gap_;  // an object that the line only touches isn't in front of it
  constexpr std::pair<int, int> ways[] = {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}};
  for (int reach = 1; reach <= gap_; reach += reach < 4 ? 1 : 3) {
    for (const auto& [right, down] : ways) {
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

// How steep the nearest face is.
double DepthCanvas::slantAt(int x, int y) const {
  const double depth = depths_[size_t(y) * pixels_.width + x];
  const auto step = [&](int u, int v) {
    const bool isThere = u >= 0 && v >= 0 && u < pixels_.width && v < pixels_.height;
    return isThere ? std::abs(depths_[size_t(v) * pixels_.width + u] - depth) : double(nearest);
  };
  return std::min(step(x - 1, y), step(x + 1, y)) + std::min(step(x, y - 1), step(x, y + 1));
}

void DepthCanvas::draw(const Line& line) {
  if (linesLast_ && !isFinishing_) {
    lines_.push_back(line);
    return void(lines_.back().clip = clip);
  }
  const Clip& shows = isFinishing_ ? line.clip : clip;
  const OdGePoint3d& a = line.from;
  const OdGeVector3d d = line.to - a;
  const double steps = std::ceil(std::max(std::abs(d.x), std::abs(d.y)));
  // Only the part over the canvas.
  double from = 0, to = 1;
  const auto cut = [&](double delta, double room) {
    if (delta == 0) return room >= 0;
    delta > 0 ? to = std::min(to, room / delta) : from = std::max(from, room / delta);
    return from <= to;
  };
  if (!cut(d.x, pixels_.width - a.x) || !cut(-d.x, a.x) || !cut(d.y, pixels_.height - a.y) || !cut(-d.y, a.y)) return;
  for (double step = std::floor(from * steps); step <= std::ceil(to * steps); ++step) {
    const OdGePoint3d p = a + d * (steps > 0 ? step / steps : 0);
    if (shows && !(*shows)(p)) continue;
    const int left = int(std::floor(p.x)) - (line.width - 1) / 2, top = int(std::floor(p.y)) - (line.width - 1) / 2;
    for (int y = std::max(top, 0); y < std::min(top + line.width, pixels_.height); ++y) {
      for (int x = std::max(left, 0); x < std::min(left + line.width, pixels_.width); ++x) {
        float& depth = depths_[size_t(y) * pixels_.width + x];
        uint32_t& pixel = pixels_.at(x, y);
        // On the contour of a round face the pixel beside the line already lies far in front of it.
        const bool isSteep = std::abs(d.y) > std::abs(d.x);
        const auto beside = [&](int way) {
          const int u = x + (isSteep ? way : 0), v = y + (isSteep ? 0 : way);
          const bool isThere = u >= 0 && v >= 0 && u < pixels_.width && v < pixels_.height;
          return isThere ? depths_[size_t(v) * pixels_.width + u] : depth;
        };
        const bool mayLieBelow = line.lift == usualLift && p.z + liftOn(0) < depth;
        const double lift = mayLieBelow ? liftOn(slantAt(x, y)) : line.lift;
        if (p.z + lift >= depth || p.z + lift >= std::min(beside(-1), beside(1))) {
          if (gap_ && isByOther(line, x, y, p.z)) continue;
          depth = std::max(depth, float(p.z)), pixel = over(pixel, line.argb);
          isLine_[size_t(y) * pixels_.width + x] = true;
        } else if (hidden_ && depth < nearest && isDrawn(hidden_->dashes, line.start + step)) {
          pixel = over(pixel, hidden_->argb.value_or(line.argb));
        }
      }
    }
  }
}
