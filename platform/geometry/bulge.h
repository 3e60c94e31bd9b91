// The bulge of an arc: tan(angle / 4), 0 for a straight segment.
#pragma once
#include <cmath>

// A flatter arc has its centre so far away that a line is more accurate than anything computed from the centre.
inline bool isStraight(double bulge) { return std::abs(bulge) < 1e-8; }
