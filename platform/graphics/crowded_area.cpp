/*
 * Measures how much of each pixel an area covers, by marking on subpixels where edges cross and
 * adding the marks up from left to right. coverCrowded hands the rows to forEachRow, whose threads
 * share a counter; each row has its own marks and its own line of output.
 */
#include "graphics/crowded_area.h"

#include <atomic>
#include <thread>

// Fractions of rows count, and parts beyond the range don't: a triangle from y = 0 to 10 gives 20,
// once down and once up.
double crossedRows(std::span<const OdGePoint2d> outline, int top, int bottom) {
  double rows = 0;
  const auto within = [&](double y) { return std::clamp(y, double(top), double(bottom)); };
  for (double last = outline.empty() ? 0 : within(outline.back().y); const OdGePoint2d& p : outline)
    rows += std::abs(within(p.y) - std::exchange(last, within(p.y)));
  return rows;
}

int rowsAtOnce() { return std::max(int(std::thread::hardware_concurrency()), 1); }

void forEachRow(int top, int bottom, const std::function<void(int)>& work) {
  std::atomic<int> next = top;
  const auto takeRows = [&] {
    for (int row; (row = next++) < bottom;) work(row);
  };
  // Declared after the counter and takeRows, so that the threads are joined before what they refer
  // to goes away.
  std::vector<std::jthread> helpers;
  const int most = std::min(rowsAtOnce(), bottom - top);
  for (int i = 1; i < most; ++i) helpers.emplace_back(takeRows);
  takeRows();
}

void coverCrowded(std::span<const OdGePoint2dArray> loops, bool nonZero, const PixelBox& box, unsigned char* covered,
                  int bytesPerRow) {
  constexpr int lines = 15, parts = 32;  // that a pixel is looked at along, and of each
  const int width = box.right - box.left, end = width * parts;
  forEachRow(box.top, box.bottom, [&](int row) {
    // The extra column takes edges to the right of the box, which no pixel may count. Those to the
    // left are clamped to column 0 and so count for the whole row.
    std::vector<int> turns(size_t(end + 1) * lines);  // edges that run down there, less those that run up
    for (const OdGePoint2dArray& loop : loops) {
      for (const OdGePoint2d* a = loop.empty() ? nullptr : &loop.back(); const OdGePoint2d& b : loop) {
        const OdGePoint2d& start = *std::exchange(a, &b);
        const double from = (start.y - row) * lines + 0.5, to = (b.y - row) * lines + 0.5;
        const int first = int(std::clamp(from, 0.0, double(lines))), last = int(std::clamp(to, 0.0, double(lines)));
        if (first == last) continue;
        const double step = (b.x - start.x) * parts / (to - from);
        double x = (start.x - box.left) * parts + (std::min(first, last) + 1 - from) * step + 0.5;
        int* line = &turns[size_t(end + 1) * size_t(std::min(first, last))];
        for (int i = std::abs(last - first); i > 0; --i, x += step, line += end + 1)
          line[int(std::clamp(x, 0.0, double(end)))] += last > first ? 1 : -1;
      }
    }
    std::vector<int> inside(size_t(width), 0);
    for (int i = 0; i < lines; ++i) {
      const int* turn = &turns[size_t(end + 1) * size_t(i)];
      int around = 0;
      for (int& part : inside)
        for (int k = 0; k < parts; ++k) around += *turn++, part += nonZero ? around != 0 : around & 1;
    }
    unsigned char* pixel = covered + ptrdiff_t(row - box.top) * bytesPerRow;
    // With 240 of 480 subpixels inside, (240 * 255 + 240) / 480 gives 128.
    for (int part : inside) *pixel++ = static_cast<unsigned char>((part * 255 + lines * parts / 2) / (lines * parts));
  });
}
