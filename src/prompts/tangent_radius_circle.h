// Constructs a circle that is tangent to two objects, for CIRCLE, SPHERE and TORUS.
#pragma once
#include "core/result.h"
#include "geometry/point.h"

// Determines the error message if no circle exists.
enum class TangentCircleFor { kCircle = 0, kSphere = 1, kTorus = 2 };

// Prompts for two objects and the radius of a circle tangent to both. A default radius of 0 means none. On RTNORM, the
// centre is in WCS and the circle parallel to the UCS plane. `prompts` contains two texts for the objects, or is null
// for the default.
HostStatus getTanTanRadiusCircle(double defaultRadius, OdGePoint3d& center, double& radius, OdGeVector3d& normal,
                                 const wchar_t* const* prompts = nullptr,
                                 TangentCircleFor kind = TangentCircleFor::kCircle);
