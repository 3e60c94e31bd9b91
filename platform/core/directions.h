// Angles that are counted from the base direction, and those that aren't.
#pragma once
#include "core/text.h"

double angleFromBase(double radians);  // from ANGBASE in the ANGDIR sense, of an angle from the X axis
// "N10d0'0"E", also "W": it names its own directions, whatever ANGBASE and ANGDIR are.
bool isBearing(std::wstring_view text);
