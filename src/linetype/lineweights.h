// The lineweights that exist, in millimetres and in inches.
#pragma once
#include "core/color.h"

void printLineweightList(bool inMillimetres);

// The one that a typed width means. In the middle between two the thinner one wins, in inches the thicker.
struct NearestLineweight {
  NearestLineweight(double typed, bool inInches);
  OdDb::LineWeight weight;
  double width;    // in the unit of the typed one
  bool isRounded;  // it is another one
};
