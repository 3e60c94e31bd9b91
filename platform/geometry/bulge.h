// A bulge is the tangent of a quarter of the angle that an arc spans.
#pragma once
#include <cmath>

// The centre of a flatter arc lies so far away that a line is nearer to it than anything computed from the centre.
inline bool isStraight(double bulge) { return std::abs(bulge) < 1e-8; }
