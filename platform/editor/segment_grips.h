// Polylines have a grip in the middle of each segment, besides those of their vertices: it takes a straight one along
// as a whole, and bends an arc.
#pragma once
#include "core/array.h"
#include "geometry/point.h"

class OdDbEntity;

constexpr int gripOfSegment(int segment) { return -1 - segment; }
OdArray<OdGePoint3d> middlesOfSegments(const OdDbEntity& entity);  // none: it is no such polyline
// Also takes grips of vertices.
OdResult moveGrips(OdDbEntity& entity, const OdArray<int>& grips, const OdGeVector3d& way);
