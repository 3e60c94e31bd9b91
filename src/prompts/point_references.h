// Associative dimensions: records which point of which object (endpoint, centre, intersection, …) each dimension point
// was snapped to.
#pragma once
#include "annotation/dimension_association.h"
#include "annotation/nested_entity.h"
#include "editor/selection.h"

struct DimAssocPointRef {
  OdDbOsnapPointRef::OsnapType osnapType = OdDbOsnapPointRef::kNone;
  OdDbFullSubentPath path, otherPath;  // otherPath: the second object of an intersection
  OdArray<OdDbHandle> xrefHandles, otherXrefHandles;
  double nearPointParam = 0;
  OdGePoint3d point;  // WCS
  int index = 0;      // index of the dimension's point, 0 to 3
};
using DimAssocPointRefs = OdArray<DimAssocPointRef>;
OdDbOsnapPointRef pointRefOf(const DimAssocPointRef& record);
DimAssocPointRef recordOf(const OdDbOsnapPointRef& reference, int index, const OdGePoint3d& point);
// Whether the reference reproduces the snapped point, or can't be resolved yet: perpendicular and tangent points depend
// on `from`.
bool reproducesPoint(const OdDbOsnapPointRef& reference, const DimAssocPointRef& record,
                     const OdGePoint3d* from = nullptr);

// Call directly after a prompt: records how its point was snapped. Returns false for points without a snap, or on an
// object that can't be referenced.
bool recordPickedPointRef(DimAssocPointRefs& references, int index);
// For a point of an object that was selected to be dimensioned.
bool makeEntityPointRefs(DimAssocPointRefs& references, const lmutads::PickedGeometry& picked, const OdGePoint3d& point,
                         OdDbOsnapPointRef::OsnapType type, int index);
