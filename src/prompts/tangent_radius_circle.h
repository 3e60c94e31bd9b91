#pragma once
#include "core/result.h"
#include "geometry/point.h"

// What is told when no circle fits.
enum class TangentCircleFor { kCircle = 0, kSphere = 1, kTorus = 2 };

// Asks for two objects and the radius of a circle that touches both. A default radius of 0 is none. RTNORM: the circle
// is there, WCS, in the plane of the UCS. `prompts`: two texts for the objects, or null for the usual ones.
HostStatus getTanTanRadiusCircle(double defaultRadius, OdGePoint3d& center, double& radius, OdGeVector3d& normal,
                                 const wchar_t* const* prompts = nullptr,
                                 TangentCircleFor kind = TangentCircleFor::kCircle);
