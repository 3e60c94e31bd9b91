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

DepthCanvas::DepthCanvas(Pixels& target) : pixels_(target), depths_(target.argb.size(), -nearest) {}

void DepthCanvas::linesLast(bool showsHidden, std::optional<uint32_t> hiddenArgb) {
  linesLast_ = true, showsHidden_ = showsHidden, hiddenArgb_ = hiddenArgb;
}

void DepthCanvas::outlineFaces(int width, uint32_t argb) {
  outlineWidth_ = width, outlineArgb_ = argb;
  hasFace_.assign(depths_.size(), false);
}

void DepthCanvas::finish() {
  isFinishing_ = true;
  drawOutline();
  for (const Line& line : lines_) draw(line);
  lines_.clear(), isFinishing_ = false;
}

void DepthCanvas::drawOutline() {
  if (outlineWidth_ <= 0) return;
  const int width = pixels_.width, height = pixels_.height, reach = std::max(outlineWidth_ / 2, 1);
  const auto isFace = [&](int x, int y) {
    return x >= 0 && y >= 0 && x < width && y < height && hasFace_[size_t(y) * width + x];
  };
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      if (!isFace(x, y) || (isFace(x - 1, y) && isFace(x + 1, y) && isFace(x, y - 1) && isFace(x, y + 1))) continue;
      for (int v = std::max(y - reach, 0); v <= std::min(y + reach, height - 1); ++v)
        for (int u = std::max(x - reach, 0); u <= std::min(x + reach, width - 1); ++u)
          if (depths_[size_t(v) * width + u] < nearest) pixels_.at(u, v) = over(pixels_.at(u, v), outlineArgb_);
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
  if (loops.empty() || loops[0].size() < 3) return false;
  normal = {};
  const OdGePoint3dArray& outer = loops[0];
  origin = outer[0];
  for (size_t i = 1; i + 1 < outer.size(); ++i) normal += (outer[i] - origin).crossProduct(outer[i + 1] - origin);
  return std::abs(normal.z) > 1e-9 * normal.length();  // else it is seen edge-on
}

void DepthCanvas::face(std::span<const OdGePoint3dArray> loops, uint32_t argb) {
  OdGeVector3d normal;
  OdGePoint3d origin;
  if (!planeOf(loops, normal, origin)) return;
  double top = 1e300, bottom = -1e300;
  for (const OdGePoint3d& p : loops[0]) top = std::min(top, p.y), bottom = std::max(bottom, p.y);
  std::vector<double> crossings;
  const int last = std::min(pixels_.height - 1, int(std::floor(bottom - 0.5)));
  for (int row = std::max(0, int(std::ceil(top - 0.5))); row <= last; ++row) {
    const double y = row + 0.5;
    crossings.clear();
    for (const OdGePoint3dArray& loop : loops) {
      for (size_t i = 0, j = loop.size() - 1; i < loop.size(); j = i++) {
        const OdGePoint3d &a = loop[i], &b = loop[j];
        if ((a.y <= y) != (b.y <= y)) crossings.push_back(a.x + (b.x - a.x) * (y - a.y) / (b.y - a.y));
      }
    }
    std::sort(crossings.begin(), crossings.end());
    for (size_t i = 0; i + 1 < crossings.size(); i += 2) {
      const int end = std::min(pixels_.width - 1, int(std::floor(crossings[i + 1] - 0.5)));
      for (int x = std::max(0, int(std::ceil(crossings[i] - 0.5))); x <= end; ++x) {
        const double z = origin.z - (normal.x * (x + 0.5 - origin.x) + normal.y * (y - origin.y)) / normal.z;
        const size_t at = size_t(row) * pixels_.width + x;
        if (z < depths_[at]) continue;
        if (argb >> 24 == 255) depths_[at] = float(z);
        if (!hasFace_.empty()) hasFace_[at] = true;
        pixels_.at(x, row) = over(pixels_.at(x, row), argb);
      }
    }
  }
}

void DepthCanvas::line(std::span<const OdGePoint3d> points, uint32_t argb, int width, double lift) {
  if (points.size() == 1) draw({points[0], points[0], argb, lift, width});
  for (size_t i = 0; i + 1 < points.size(); ++i) draw({points[i], points[i + 1], argb, lift, width});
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
    for (size_t i = 0; i + 1 < moved.size(); ++i) draw({moved[i], moved[i + 1], argb, usualLift + 4 * jitter, 1});
  }
}

void DepthCanvas::draw(const Line& line) {
  if (linesLast_ && !isFinishing_) return lines_.push_back(line);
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
    const int left = int(std::floor(p.x)) - (line.width - 1) / 2, top = int(std::floor(p.y)) - (line.width - 1) / 2;
    for (int y = std::max(top, 0); y < std::min(top + line.width, pixels_.height); ++y) {
      for (int x = std::max(left, 0); x < std::min(left + line.width, pixels_.width); ++x) {
        float& depth = depths_[size_t(y) * pixels_.width + x];
        uint32_t& pixel = pixels_.at(x, y);
        if (p.z + line.lift >= depth) {
          depth = std::max(depth, float(p.z)), pixel = over(pixel, line.argb);
        } else if (showsHidden_ && depth < nearest && std::fmod(step, 4) < 2) {
          pixel = over(pixel, hiddenArgb_.value_or(line.argb));
        }
      }
    }
  }
}
