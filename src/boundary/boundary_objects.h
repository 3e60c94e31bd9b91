// Polylines and regions along loops.
#pragma once
#include "boundary/loop.h"

// A closed polyline of lines and arcs, or a region. Null when the curves don't form one.
std::unique_ptr<OdDbEntity> makeBoundaryEntity(const HatchLoopInfo::Curves& curves, bool asPolyline,
                                               const OdGeVector3d& normal, double elevation);

struct BoundaryEntity {
  std::unique_ptr<OdDbEntity> entity;  // not in the drawing
  int level = 1;                       // 1 for an outline of the objects, more for loops within
  OdDbObjectIdArray sources;
};
// Around all objects of a plane, which may cross, or with all loops within. Without an entity: it can't be one.
// With texts: also around those of several lines and of dimensions that lie outside.
std::vector<BoundaryEntity> outlinesOf(const OdDbObjectIdArray& ids, const OdGeVector3d& normal, double elevation,
                                       bool asPolylines, bool allLoops, bool withTexts = false);
// What other modules reach as "CreateBoundaryFun": the outlines of objects in the current drawing plane, or all loops.
std::vector<BoundaryEntity> createBoundaryFun(const OdDbObjectIdArray& ids, bool asPolylines, bool allLoops);
