// Conversion between angles from the X axis and angles from the user's base direction (ANGBASE, ANGDIR).
#pragma once
#include "core/text.h"

double angleFromBase(double radians);  // converts an angle from the X axis
// Recognises surveyor's bearings such as "N10d0'0"E" or "W". They are absolute: ANGBASE and ANGDIR don't apply.
bool isBearing(std::wstring_view text);
