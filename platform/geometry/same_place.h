// Places and directions that are one, though they were reckoned in two ways.
#pragma once
#include "geometry/point.h"

inline constexpr OdGeTol sameWay(1e-6);  // for directions

// How far apart such places may be: coordinates of surveys leave fewer digits behind the point.
inline double slackAt(const OdGePoint3d& place) { return std::clamp(1e-13 * place.asVector().length(), 1e-6, 1e-3); }
inline OdGeTol touchAt(const OdGePoint3d& place) { return OdGeTol(slackAt(place), sameWay.equalVector()); }
// An order in which the same places lie beside one another and others don't, also those of an upright line.
inline double orderOf(const OdGePoint3d& place) { return place.x + 0.7548776662 * place.y + 0.5698402910 * place.z; }
inline bool isSamePlace(const OdGePoint3d& a, const OdGePoint3d& b) { return a.distanceTo(b) <= slackAt(a); }
// What leads this way from a place, as far as it is drawn, stays in the plane there.
inline bool isLevel(const OdGePoint3d& place, const OdGeVector3d& way, const OdGeVector3d& normal) {
  return std::abs(way.dotProduct(normal)) <= slackAt(place);
}
// How often a step fits into a way that is as long as it looks there.
inline double stepsWithin(double length, double step, const OdGePoint3d& place) {
  return std::floor((length + slackAt(place)) / step);
}
