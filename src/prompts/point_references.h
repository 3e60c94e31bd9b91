// How the points of a new dimension were given: which end, centre or crossing of which object each one is.
#pragma once
#include "annotation/dimension_association.h"
#include "annotation/nested_entity.h"
#include "editor/selection.h"

struct DimAssocPointRef {
  OdDbOsnapPointRef::OsnapType osnapType = OdDbOsnapPointRef::kNone;
  OdDbFullSubentPath path, otherPath;  // the second object of a crossing
  OdArray<OdDbHandle> xrefHandles, otherXrefHandles;
  double nearPointParam = 0;
  OdGePoint3d point;  // WCS
  int index = 0;      // which point of the dimension it is, from 0 to 3
};
using DimAssocPointRefs = OdArray<DimAssocPointRef>;
OdDbOsnapPointRef pointRefOf(const DimAssocPointRef& record);
// Whether the reference made of it finds the point again where it was snapped, or finds nothing yet. The foot of a
// perpendicular or a tangent depends on where it comes from.
bool leadsBack(const OdDbOsnapPointRef& reference, const DimAssocPointRef& record, const OdGePoint3d* from = nullptr);

// Right after a prompt: how its point was snapped. False, and nothing added, for a free point and for one on an object
// that dimensions don't follow.
bool recordPickedPointRef(DimAssocPointRefs& references, int index);
// A point of an object that was selected to be dimensioned.
bool makeEntityPointRefs(DimAssocPointRefs& references, const lmutads::PickedGeometry& picked, const OdGePoint3d& point,
                         OdDbOsnapPointRef::OsnapType type, int index);
