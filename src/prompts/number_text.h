// Number formatting for prompts and listings, independent of DIMZIN. Typed access to system variables is in
// core/variables.h.
#pragma once
#include "core/text.h"

// -1: unit and precision of the drawing.
OdString formatDistanceDimzin1(double value, int unit = -1, int precision = -1);
OdString formatLinearDistance(double value);  // scientific if the text would be too long in the drawing's unit
OdString formatAngleDimzin0(double radians, int unit = -1, int precision = -1);
// Uses scientific notation for values above the threshold.
OdString distanceToString(double value, double threshold = 1.7976931348623157e308);
OdString angleToStringDimzin(double angle);
