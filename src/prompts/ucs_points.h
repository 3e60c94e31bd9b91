// Helper functions for WCS points that are interpreted in the UCS.
#pragma once
#include "editor/coordinates.h"
#include "geometry/measure.h"

// For "use first point as displacement": converts the point's UCS coordinates to a WCS vector.
inline OdGeVector3d asDisplacement(const OdGePoint3d& point) { return point - kvdbUcs2Wcs(OdGePoint3d::kOrigin); }

inline double angleInUcs(const OdGePoint3d& from, const OdGePoint3d& to) {
  return kvutAngle(kvdbWcs2Ucs(from), kvdbWcs2Ucs(to));
}
inline double distanceInUcs(const OdGePoint3d& a, const OdGePoint3d& b) {
  return kvutDistance(kvdbWcs2Ucs(a), kvdbWcs2Ucs(b));
}

// Return the point with one of its UCS coordinates replaced: by a value, or by that of another point.
inline OdGePoint3d withUcsCoordinate(const OdGePoint3d& point, double OdGePoint3d::*axis, double value) {
  OdGePoint3d moved = kvdbWcs2Ucs(point);
  moved.*axis = value;
  return kvdbUcs2Wcs(moved);
}
inline OdGePoint3d setUcsZ(const OdGePoint3d& point, double z) { return withUcsCoordinate(point, &OdGePoint3d::z, z); }
inline OdGePoint3d setUcsXOrY(const OdGePoint3d& point, double value, bool isX) {
  return withUcsCoordinate(point, isX ? &OdGePoint3d::x : &OdGePoint3d::y, value);
}
inline OdGePoint3d replaceUcsX(const OdGePoint3d& point, const OdGePoint3d& other) {
  return setUcsXOrY(point, kvdbWcs2Ucs(other).x, true);
}
inline OdGePoint3d replaceUcsY(const OdGePoint3d& point, const OdGePoint3d& other) {
  return setUcsXOrY(point, kvdbWcs2Ucs(other).y, false);
}
inline OdGePoint3d replaceUcsZ(const OdGePoint3d& point, const OdGePoint3d& other) {
  return setUcsZ(point, kvdbWcs2Ucs(other).z);
}
