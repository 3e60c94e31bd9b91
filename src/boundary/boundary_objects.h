// Creates polylines and regions from closed loops.
#pragma once
#include "boundary/loop.h"

// Creates a closed polyline of lines and arcs, or a region. Null if the curves don't form one.
std::unique_ptr<OdDbEntity> makeBoundaryEntity(const HatchLoopInfo::Curves& curves, bool asPolyline,
                                               const OdGeVector3d& normal, double elevation);

struct BoundaryEntity {
  std::unique_ptr<OdDbEntity> entity;  // not added to a drawing
  int level = 1;                       // nesting depth: 1 for outer loops
  OdDbObjectIdArray sources;
};
// The outlines of all objects in a plane, which may cross each other; with allLoops also the loops inside. An element
// has no entity if none could be created from its loop. With withTexts, also creates outlines of multiline texts and
// dimensions that are outside the others.
std::vector<BoundaryEntity> outlinesOf(const OdDbObjectIdArray& ids, const OdGeVector3d& normal, double elevation,
                                       bool asPolylines, bool allLoops, bool withTexts = false);
// Other modules call this by the name "CreateBoundaryFun". Outlines in the current UCS plane; with allLoops also the
// loops inside.
std::vector<BoundaryEntity> createBoundaryFun(const OdDbObjectIdArray& ids, bool asPolylines, bool allLoops);
