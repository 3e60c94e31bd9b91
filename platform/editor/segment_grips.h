// Midpoint grips of polyline segments. Dragging one moves a straight segment, or changes the curvature of an arc.
#pragma once
#include "core/array.h"
#include "geometry/point.h"

class OdDbEntity;

constexpr int gripOfSegment(int segment) { return -1 - segment; }
OdArray<OdGePoint3d> middlesOfSegments(const OdDbEntity& entity);  // empty if the entity isn't a polyline
// `grips` may contain vertex grips too.
OdResult moveGrips(OdDbEntity& entity, const OdArray<int>& grips, const OdGeVector3d& offset);
