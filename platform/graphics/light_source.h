// What a light does to the faces that it reaches.
#pragma once
#include <algorithm>
#include <array>
#include <cmath>

#include "geometry/point.h"

struct LightSource {
  bool isDistant = false;  // parallel rays from everywhere
  bool isSpot = false;     // only within the falloff angle, in full within the hotspot
  OdGePoint3d position;
  OdGeVector3d direction;                       // of the rays in the middle
  double hotspot = 0, falloff = 0;              // of whole cones
  double hotspotCosine = 1, falloffCosine = 1;  // of their halves
  int attenuation = 0;                          // 0 none, 1 inverse linear, 2 inverse square
  bool hasLimits = false;
  double start = 0, end = 0;                // nothing arrives beyond the end
  double reach = 1;                         // so far attenuation takes nothing away
  std::array<double, 3> color = {1, 1, 1};  // times the intensity
  bool castsShadows = false;
  int softness = 1;  // from 1 on: how far the edge of a shadow fades

  static constexpr double everywhere = 0.175;  // what there is also where no light falls
  // Much light makes a face no more than white, and where there is more of it it still is brighter.
  static double seen(double light) {
    constexpr double bright = 0.8;
    return light <= bright ? light : 1 - (1 - bright) * std::exp((bright - light) / (1 - bright));
  }

  // How much of the light a face takes up there, on the side to which the normal points.
  double on(const OdGePoint3d& at, const OdGeVector3d& normal) const {
    const OdGeVector3d ray = isDistant ? direction : at - position;
    const double distance = ray.length();
    if (distance == 0) return 0;
    double part = std::max(0.0, -ray.dotProduct(normal)) / distance;
    if (isDistant) return part;
    if (hasLimits && distance > end) return 0;
    const double way = std::max(1.0, (hasLimits ? distance - start : distance) / reach);
    if (attenuation == 1) part /= way;
    if (attenuation == 2) part /= way * way;
    if (!isSpot || part <= 0) return part;
    const double cosine = ray.dotProduct(direction) / distance / direction.length();
    if (cosine <= falloffCosine) return 0;
    return cosine >= hotspotCosine ? part : part * (falloff - 2 * std::acos(cosine)) / (falloff - hotspot);
  }
};
