// The options of array commands: each asks, and changes the array at once with every answer.
#pragma once
#include <functional>

#include "array/array_data.h"

enum ArrayAxis { kColumns = 0, kRows = 1, kLevels = 2 };

HostStatus promptArrayCount(ArrayRun& run, OdDbObjectId body, RectArrayData& data);
HostStatus promptArraySpacing(OdDbObjectId body, RectArrayData& data);
HostStatus promptArrayAxis(ArrayRun& run, OdDbObjectId body, ArrayData& data, ArrayAxis axis);

HostStatus promptPolarItemCount(ArrayRun& run, OdDbObjectId body, PolarArrayData& data);
HostStatus promptPolarAngleBetween(OdDbObjectId body, PolarArrayData& data);
HostStatus promptPolarFillAngle(OdDbObjectId body, PolarArrayData& data);
HostStatus promptPolarRotateItems(OdDbObjectId body, PolarArrayData& data);

HostStatus selectPathCurve(OdDbObjectId& path, OdGePoint3d& pickPoint);  // WCS
HostStatus promptPathMethod(OdDbObjectId body, PathArrayData& data);
HostStatus promptPathItems(ArrayRun& run, OdDbObjectId body, PathArrayData& data);
HostStatus promptPathAlignItems(OdDbObjectId body, PathArrayData& data);
HostStatus promptPathMaintainZ(OdDbObjectId body, PathArrayData& data);
HostStatus promptPathTangentDirection(ArrayRun& run, OdDbObjectId body, PathArrayData& data);

HostStatus promptArrayAssociativity(ArrayRun& run);
// WCS; the point is replaced on RTNORM.
HostStatus promptArrayBasePoint(ArrayRun& run, OdGePoint3d& point, bool showCentroid, bool rubberBandFromPoint);
HostStatus promptPathArrayBasePoint(ArrayRun& run, OdGePoint3d& point, bool showPathEnd);

// The pick-first set is this array alone: its grips show.
void selectArray(OdDbObjectId array);

// A question with Yes and No that shows the present state. Enter: RTNONE, nothing changes.
HostStatus promptFlag(const OdString& question, bool& flag);

// A count that may be an expression, asked until the array may have so many items. Enter: RTNONE, or as if the present
// count had been typed.
enum class OnEnter { kGoesBack, kKeepsCount };
HostStatus promptCount(const ArrayRun& run, const OdString& question, OnEnter onEnter, int& count,
                       const std::function<bool(int)>& isAllowed);
