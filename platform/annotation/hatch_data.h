// Private parts of OdDbHatch: its gradient and cached results.
#pragma once
#include "annotation/hatch.h"
#include "graphics/draw.h"
#include "graphics/hatch_lines.h"

struct OdDbHatch::Gradient {
  OdString name = L"LINEAR";
  double angle = 0, shift = 0, tint = 0;
  bool isOneColor = false;
  std::vector<std::pair<double, OdCmColor>> colors;
};

struct OdDbHatch::Lines {
  std::vector<HatchSegment> segments;
  bool isTooDense = false;
};

struct OdDbHatch::Filling {
  std::optional<double> area;  // no value if it can't be determined
  std::vector<HatchLoop> bounds;

  size_t size() const {
    size_t size = bounds.size() * sizeof(HatchLoop);
    for (const HatchLoop& loop : bounds) size += loop.edges.size() * sizeof(HatchLoop::Edge);
    return size;
  }
};
