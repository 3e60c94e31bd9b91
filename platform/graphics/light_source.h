// A light source for shading: how much light it casts on a face.
#pragma once
#include <algorithm>
#include <array>
#include <cmath>

#include "geometry/point.h"

struct LightSource {
  bool isDistant = false;  // parallel light
  bool isSpot = false;     // only within the falloff angle; full intensity within the hotspot angle
  OdGePoint3d position;
  OdGeVector3d direction;                       // of the central ray
  double hotspot = 0, falloff = 0;              // full cone angles
  double hotspotCosine = 1, falloffCosine = 1;  // of half the angles
  int attenuation = 0;                          // 0 none, 1 inverse linear, 2 inverse square
  bool hasLimits = false;
  double start = 0, end = 0;                // no light beyond `end`
  double reach = 1;                         // distance up to which attenuation has no effect
  std::array<double, 3> color = {1, 1, 1};  // multiplied by the intensity
  bool castsShadows = false;
  int softness = 1;  // 1 or more: width of the penumbra

  static constexpr double everywhere = 0.175;  // ambient light
  // Tone mapping: bright faces don't exceed white, but still differ.
  static double seen(double light) {
    constexpr double bright = 0.8;
    return light <= bright ? light : 1 - (1 - bright) * std::exp((bright - light) / (1 - bright));
  }

  // How much light a face receives at a point, on the side to which the normal points.
  double on(const OdGePoint3d& at, const OdGeVector3d& normal) const {
    const OdGeVector3d ray = isDistant ? direction : at - position;
    const double distance = ray.length();
    if (distance == 0) return 0;
    double part = std::max(0.0, -ray.dotProduct(normal)) / distance;
    if (isDistant) return part;
    if (hasLimits && distance > end) return 0;
    const double relative = std::max(1.0, (hasLimits ? distance - start : distance) / reach);
    if (attenuation == 1) part /= relative;
    if (attenuation == 2) part /= relative * relative;
    if (!isSpot || part <= 0) return part;
    const double cosine = ray.dotProduct(direction) / distance / direction.length();
    if (cosine <= falloffCosine) return 0;
    return cosine >= hotspotCosine ? part : part * (falloff - 2 * std::acos(cosine)) / (falloff - hotspot);
  }
};
