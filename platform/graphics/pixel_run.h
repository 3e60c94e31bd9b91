// Some pixels of a picture: the runs of its rows from the top, and of each from the left.
#pragma once
#include <compare>
#include <vector>

struct PixelRun {
  int row, from, to;
  auto operator<=>(const PixelRun&) const = default;
};
using PixelRuns = std::vector<PixelRun>;
