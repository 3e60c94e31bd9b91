// Colour and width of plotted lines, from a plot style.
#pragma once
#include <optional>
#include <unordered_map>
#include <vector>

#include "database/id.h"

struct PlotPen {
  std::optional<uint32_t> rgb;  // nullopt: the object's colour
  double width = 0;             // millimetres; 0: the object's lineweight
  double ink = 1;               // screening: less than 1 is paler
  bool isGray = false;
  bool isColorless() const { return isGray || (rgb && *rgb % 0x10101 == 0); }
  bool operator==(const PlotPen&) const = default;
};

struct PlotPens {
  std::vector<PlotPen> byColor;                      // index 0 is for colour 1
  std::unordered_map<OdDbObjectId, PlotPen> byName;  // by plot style; null id: for objects without one
  // Set if all pens are colourless. Shaded faces without a pen are then plotted in greyscale, too.
  bool areColorless = false;
};
