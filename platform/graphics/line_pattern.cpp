/*
 * Places dashes by measuring one period of the pattern, choosing how many periods the line holds,
 * and walking them piece by piece with a running position. Positions are distances along the line
 * in scaled units. The two callbacks receive the results in order, so nothing is stored between
 * calls.
 */
#include "graphics/line_pattern.h"

#include <cmath>

double LinePattern::length() const {
  double sum = 0;
  for (const Dash& dash : dashes) sum += std::abs(dash.length);
  return sum;
}

bool isTooLongForDashes(const LinePattern& pattern, double scale, double lineLength) {
  return lineLength > 1e12 * pattern.length() * scale;
}

void layDashes(const LinePattern& pattern, double scale, double lineLength, double from, double to,
               const std::function<void(double, double)>& dash,
               const std::function<void(double, const LinePattern::Dash&)>& mark) {
  double period = pattern.length() * scale;
  if (!(period > 0) || lineLength < period || isTooLongForDashes(pattern, scale, lineLength))
    return dash(std::max(from, 0.0), std::min(to, lineLength));

  // Shorten the first dash so that the last one gets the same length.
  double first = std::max(pattern.dashes[0].length, 0.0) * scale;
  double repeats = std::floor(lineLength / period);
  // What is left after the whole periods is shared between both ends. With dashes 4 and -2 at
  // scale 1 on a line of 20, the period is 6, repeats is 3 and end is (20 - 18 + 4) / 2 = 3. The
  // dashes are then 0 to 3, 5 to 9, 11 to 15 and 17 to 20.
  double end = (lineLength - repeats * period + first) / 2;
  if (pattern.dashes[0].length <= 0) {
    end = 0;
    repeats = std::ceil(lineLength / period);
  }
  double start = end - first;  // where the unshortened pattern would start

  from = std::max(from, 0.0);
  to = std::min(to, lineLength);
  if (end > 0 && from < end) dash(from, std::min(end, to));
  double skipped = std::max(0.0, std::floor((from - start) / period) - 1);
  for (double turn = skipped; turn <= repeats; ++turn) {
    double at = start + turn * period;
    if (at > to) break;
    for (size_t i = 0; i < pattern.dashes.size(); ++i) {
      const LinePattern::Dash& piece = pattern.dashes[i];
      double next = at + std::abs(piece.length) * scale;
      bool isEnd = end > 0 && turn == 0 && i == 0;  // already drawn above, with its adjusted length
      if (piece.length >= 0 && !isEnd && next >= from && at <= to) {
        bool isLast = turn == repeats && i == 0;
        double stop = isLast ? lineLength : std::min(next, lineLength);
        if (at <= lineLength) dash(std::max(at, from), std::min(stop, to));
        if (isLast) return;
      }
      if (piece.hasMark() && next >= from && next <= to) mark(next, piece);
      at = next;
    }
  }
}
