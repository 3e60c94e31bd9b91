// What becomes of a line's colour and width on paper.
#pragma once
#include <optional>
#include <unordered_map>
#include <vector>

#include "database/id.h"

struct PlotPen {
  std::optional<uint32_t> rgb;  // none: that of the object
  double width = 0;             // millimetres; 0: that of the object
  double ink = 1;               // less is paler
  bool isGray = false;
  bool isColorless() const { return isGray || (rgb && *rgb % 0x10101 == 0); }
  bool operator==(const PlotPen&) const = default;
};

struct PlotPens {
  std::vector<PlotPen> byColor;                      // from colour 1 on
  std::unordered_map<OdDbObjectId, PlotPen> byName;  // of plot styles; the null id: of objects without one
  bool areColorless = false;                         // all of them: faces, too, that go by none show in shades of gray
};
