/*
 * Rasterizes areas with very many edges by counting, for each scan line of a row, where the
 * winding changes, and summing these changes from left to right. The edges come from a callback,
 * made by edgesOf for closed loops or by edgesOfStroke for a wide line, and rasterizeDense asks it
 * for one row at a time. forRows splits the rows among threads, so the callback runs in several of
 * them at once.
 */
#include "graphics/dense_fill.h"

#include <thread>

#include "core/child_process.h"

double crossedRows(std::span<const OdGePoint2d> outline, int top, int bottom) {
  double rows = 0;
  const auto within = [&](double y) { return std::clamp(y, double(top), double(bottom)); };
  for (double last = outline.empty() ? 0 : within(outline.back().y); const OdGePoint2d& p : outline)
    rows += std::abs(within(p.y) - std::exchange(last, within(p.y)));
  return rows;
}

Edges edgesOf(std::span<const OdGePoint2dArray> loops) {
  // Captures the span, not the points: the loops must outlive the returned callback.
  return [loops](int, const Edge& edge) {
    for (const OdGePoint2dArray& loop : loops)
      for (const OdGePoint2d* last = loop.empty() ? nullptr : &loop.back(); const OdGePoint2d& p : loop)
        edge(*std::exchange(last, &p), p);
  };
}

Edges edgesOfStroke(std::span<const OdGePoint2d> line, double width) {
  const double half = width / 2;
  // A circle of offsets around each corner; each segment's outline uses half of it.
  std::vector<OdGeVector2d> round(size_t(8 + half));
  for (size_t i = 0; i < round.size(); ++i) {
    const double angle = 2 * OdaPI * double(i) / double(round.size());
    round[i] = OdGeVector2d(std::cos(angle), std::sin(angle)) * half;
  }
  // The line is captured as a span and must outlive the callback, while the circle is copied.
  // Circles and rectangles overlap, so they need the nonzero rule; with the even-odd rule the
  // overlaps would become holes.
  return [line, half, round](int row, const Edge& edge) {
    for (size_t i = 0; i < line.size(); ++i) {
      const OdGePoint2d& a = line[i];
      if (a.y + half > row && a.y - half < row + 1)
        for (size_t k = 0; k < round.size(); ++k) edge(a + round[k], a + round[(k + 1) % round.size()]);
      if (i + 1 == line.size()) break;
      const OdGePoint2d& b = line[i + 1];
      if (std::max(a.y, b.y) + half <= row || std::min(a.y, b.y) - half >= row + 1) continue;
      const double length = a.distanceTo(b);
      // Avoids a division by zero; the circle around the corner already covers this point.
      if (length == 0) continue;
      const OdGeVector2d right = (b - a).perpVector() * (half / length);
      edge(a - right, b - right);
      edge(b - right, b + right);
      edge(b + right, a + right);
      edge(a + right, a - right);
    }
  };
}

int processors() {
  // Cached, because the call reads a system file.
  static const int all = std::max(int(std::thread::hardware_concurrency()), 1);
  return all;
}

void forRows(int top, int bottom, const std::function<void(int top, int bottom)>& work) {
  const int parts = isChildProcess() ? 1 : std::clamp(processors(), 1, std::max(bottom - top, 1));
  // 10 rows in 4 parts end at 2, 5, 7 and 10. The product is taken in 64 bits, as it may exceed an
  // int.
  const auto end = [&](int part) { return top + int(int64_t(bottom - top) * part / parts); };
  std::vector<std::jthread> helpers;
  for (int i = 1; i < parts; ++i) helpers.emplace_back(work, end(i), end(i + 1));
  work(top, end(1));
}

void rasterizeDense(const Edges& edges, bool nonZero, const PixelBox& box, unsigned char* covered, int bytesPerRow) {
  constexpr int lines = 15, parts = 32;  // scan lines per pixel, and positions on each
  const int width = box.right - box.left, end = width * parts;
  // Compares before it converts, because a double too large for an int has no defined conversion.
  const auto upTo = [](int most, double value) { return value > 0 ? value < most ? int(value) : most : 0; };
  const auto coverRow = [&](int row, std::vector<int>& turns) {
    turns.assign(size_t(end + 1) * lines, 0);  // winding changes: edges that run down minus edges that run up
    edges(row, [&](const OdGePoint2d& a, const OdGePoint2d& b) {
      // Scan line i runs at (i + 0.5) / 15 of the row. The added 0.5 makes truncation give the
      // first scan line at or below the point, so edges that share a corner never count a scan
      // line twice.
      const double from = (a.y - row) * lines + 0.5, to = (b.y - row) * lines + 0.5;
      const int first = upTo(lines, from), last = upTo(lines, to);
      if (first == last) return;
      const double step = (b.x - a.x) * parts / (to - from);
      double x = (a.x - box.left) * parts + (std::min(first, last) + 1 - from) * step + 0.5;
      int* line = &turns[size_t(end + 1) * size_t(std::min(first, last))];
      for (int i = std::abs(last - first); i > 0; --i, x += step, line += end + 1)
        line[upTo(end, x)] += last > first ? 1 : -1;
    });
    std::vector<int> inside(size_t(width), 0);
    for (int i = 0; i < lines; ++i) {
      const int* turn = &turns[size_t(end + 1) * size_t(i)];
      int around = 0;
      for (int& part : inside)
        for (int k = 0; k < parts; ++k) {
          around += *turn++;
          part += nonZero ? around != 0 : around & 1;
        }
    }
    unsigned char* pixel = covered + ptrdiff_t(row - box.top) * bytesPerRow;
    for (int part : inside) *pixel++ = static_cast<unsigned char>((part * 255 + lines * parts / 2) / (lines * parts));
  };
  forRows(box.top, box.bottom, [&](int row, int bottom) {
    // The buffer is kept from row to row, so each thread allocates it just once.
    for (std::vector<int> turns; row < bottom; ++row) coverRow(row, turns);
  });
}
