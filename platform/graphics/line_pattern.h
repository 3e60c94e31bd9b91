// A linetype prepared for drawing: dashes and gaps, with text and shapes in between.
#pragma once
#include <functional>
#include <vector>

#include "geometry/point.h"
#include "graphics/text_style.h"

struct LinePattern {
  struct Dash {
    double length = 0;  // > 0 dash, < 0 gap, 0 dot
    OdString text;
    int shapeNumber = 0;  // in the shape file of `style`
    OdGiTextStyle style;
    OdGeVector2d offset;
    double rotation = 0, scale = 1;
    bool isUpright = false;   // rotation relative to the X axis instead of the line
    bool isReadable = false;  // turns text that would be upside down
    bool hasMark() const { return shapeNumber || !text.empty(); }
  };
  std::vector<Dash> dashes;
  double length() const;
};

// Whether the dashes would vanish in rounding errors. Such lines are drawn as continuous.
bool isTooLongForDashes(const LinePattern& pattern, double scale, double lineLength);

// Fits the pattern to a line so that it starts and ends with a dash; lines that are too short stay continuous. Calls
// `dash` and `mark` only for what touches [from, to].
void layDashes(const LinePattern& pattern, double scale, double lineLength, double from, double to,
               const std::function<void(double, double)>& dash,
               const std::function<void(double, const LinePattern::Dash&)>& mark);
