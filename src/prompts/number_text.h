// Numbers as prompts and listings show them: with the zeros that they need, whatever DIMZIN says.
// System variables by type: core/variables.h.
#pragma once
#include "core/text.h"

// Unit and precision -1: those of the drawing.
OdString formatDistanceDimzin1(double value, int unit = -1, int precision = -1);
OdString formatLinearDistance(double value);  // scientific where the drawing's unit gets too long
OdString formatAngleDimzin0(double radians, int unit = -1, int precision = -1);
// In scientific form above the threshold.
OdString distanceToString(double value, double threshold = 1.7976931348623157e308);
OdString angleToStringDimzin(double angle);
