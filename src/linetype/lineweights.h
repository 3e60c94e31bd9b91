// The available lineweights, in millimetres and inches.
#pragma once
#include "core/color.h"

void printLineweightList(bool inMillimetres);

// The lineweight nearest to a typed width. Halfway between two, the thinner one is chosen; with inches the thicker one.
struct NearestLineweight {
  NearestLineweight(double typed, bool inInches);
  OdDb::LineWeight weight;
  double width;    // in the unit of the typed width
  bool isRounded;  // differs from the typed width
};
