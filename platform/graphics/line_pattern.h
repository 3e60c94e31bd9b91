// Linetypes as they are drawn: dashes and gaps along a line, with texts and shapes between them.
#pragma once
#include <functional>
#include <vector>

#include "geometry/point.h"
#include "graphics/text_style.h"

struct LinePattern {
  struct Dash {
    double length = 0;  // > 0 drawn, < 0 gap, 0 dot
    OdString text;
    int shapeNumber = 0;  // of the style's shape file
    OdGiTextStyle style;
    OdGeVector2d offset;
    double rotation = 0, scale = 1;
    bool isUpright = false;   // the rotation doesn't follow the line
    bool isReadable = false;  // a text that would be upside down is turned in its place
    bool hasMark() const { return shapeNumber || !text.empty(); }
  };
  std::vector<Dash> dashes;
  double length() const;
};

// Where rounding leaves nothing of a dash: the line is drawn as one.
bool isTooLongForDashes(const LinePattern& pattern, double scale, double lineLength);

// Lays the pattern along a line so that it begins and ends with a dash. A line too short for it stays whole.
// Only what touches [from, to] is given.
void layDashes(const LinePattern& pattern, double scale, double lineLength, double from, double to,
               const std::function<void(double, double)>& dash,
               const std::function<void(double, const LinePattern::Dash&)>& mark);
