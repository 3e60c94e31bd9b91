#include "graphics/depth_canvas.h"

DepthCanvas::DepthCanvas(Pixels& target) : pixels_(target), depths_(target.argb.size(), -3e38f) {}

void DepthCanvas::keepTo(std::span<const OdGePoint2d> outline) {
  constexpr float nearest = 3e38f;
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

void DepthCanvas::face(std::span<const OdGePoint3dArray> loops, uint32_t rgb) {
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
        float& depth = depths_[size_t(row) * pixels_.width + x];
        if (z < depth) continue;
        depth = float(z), pixels_.at(x, row) = 0xFF000000 | rgb;
      }
    }
  }
}

void DepthCanvas::line(std::span<const OdGePoint3d> points, uint32_t rgb) {
  constexpr double lift = 1.5;  // edges lie on their faces: they must win there
  for (size_t i = 0; i + 1 < points.size(); ++i) {
    OdGePoint3d a = points[i];
    const OdGeVector3d d = points[i + 1] - a;
    const double steps = std::ceil(std::max(std::abs(d.x), std::abs(d.y)));
    // Only the part over the canvas.
    double from = 0, to = 1;
    auto cut = [&](double delta, double room) {
      if (delta == 0) return room >= 0;
      delta > 0 ? to = std::min(to, room / delta) : from = std::max(from, room / delta);
      return from <= to;
    };
    if (!cut(d.x, pixels_.width - a.x) || !cut(-d.x, a.x) || !cut(d.y, pixels_.height - a.y) || !cut(-d.y, a.y))
      continue;
    for (double step = std::floor(from * steps); step <= std::ceil(to * steps); ++step) {
      const OdGePoint3d p = a + d * (steps > 0 ? step / steps : 0);
      const int x = int(std::floor(p.x)), y = int(std::floor(p.y));
      if (x < 0 || y < 0 || x >= pixels_.width || y >= pixels_.height) continue;
      float& depth = depths_[size_t(y) * pixels_.width + x];
      if (p.z + lift < depth) continue;
      depth = std::max(depth, float(p.z)), pixels_.at(x, y) = 0xFF000000 | rgb;
    }
  }
}
