// Inside a hatch: its gradient and its computed lines.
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
