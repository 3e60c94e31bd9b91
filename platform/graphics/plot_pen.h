// What becomes of a line's colour and width on paper.
#pragma once
#include <cstdint>
#include <optional>

struct PlotPen {
  std::optional<uint32_t> rgb;  // none: that of the object
  double width = 0;             // millimetres; 0: that of the object
  double ink = 1;               // less is paler
  bool isGray = false;
};
