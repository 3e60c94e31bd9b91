// Tolerances for points and directions that are equal, but were computed in different ways.
#pragma once
#include "geometry/point.h"

inline constexpr OdGeTol directionTolerance(1e-6);  // for directions

// Tolerance for points near this place. It grows with the coordinates: those of surveys have fewer exact decimals.
inline double pointToleranceAt(const OdGePoint3d& place) {
  return std::clamp(1e-13 * place.asVector().length(), 1e-6, 1e-3);
}
inline OdGeTol toleranceAt(const OdGePoint3d& place) {
  return OdGeTol(pointToleranceAt(place), directionTolerance.equalVector());
}
// Sort key for points: equal points get neighbouring keys, different ones rarely do, even on axis-parallel lines.
inline double orderOf(const OdGePoint3d& place) { return place.x + 0.7548776662 * place.y + 0.5698402910 * place.z; }
inline bool isSamePlace(const OdGePoint3d& a, const OdGePoint3d& b) { return a.distanceTo(b) <= pointToleranceAt(a); }
// Whether a vector that starts at this place stays in the plane with this normal, within the tolerance.
inline bool isLevel(const OdGePoint3d& place, const OdGeVector3d& offset, const OdGeVector3d& normal) {
  return std::abs(offset.dotProduct(normal)) <= pointToleranceAt(place);
}
// How often a step fits into a length measured near this place, within the tolerance.
inline double stepsWithin(double length, double step, const OdGePoint3d& place) {
  return std::floor((length + pointToleranceAt(place)) / step);
}
