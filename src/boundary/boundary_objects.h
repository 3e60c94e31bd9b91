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
// What other modules reach as "CreateBoundaryFun": the outlines of objects in the current drawing plane, or all loops.
std::vector<BoundaryEntity> createBoundaryFun(const OdDbObjectIdArray& ids, bool asPolylines, bool allLoops);
