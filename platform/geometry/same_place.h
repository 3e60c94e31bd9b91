// How far apart two ways to reckon one place may end: coordinates of surveys leave fewer digits behind the point.
#pragma once
#include "geometry/point.h"

inline double slackAt(const OdGePoint3d& place) { return std::clamp(1e-13 * place.asVector().length(), 1e-6, 1e-3); }
