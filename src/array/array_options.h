// The options of the array commands. Each one asks for values and updates the array after every answer.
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
// Ask for a base point (WCS); `point` changes only if the result is RTNORM.
HostStatus promptArrayBasePoint(ArrayRun& run, OdGePoint3d& point, bool showCentroid, bool rubberBandFromPoint);
HostStatus promptPathArrayBasePoint(ArrayRun& run, OdGePoint3d& point, bool showPathEnd);

// Makes the array the only selected object, so that its grips appear.
void selectArray(OdDbObjectId array);

// Asks a yes/no question with the current value as default. RTNONE for Enter, which changes nothing.
HostStatus promptFlag(const OdString& question, bool& flag);

// Asks for a count or an expression, until isAllowed accepts it. Enter returns RTNONE, or with kKeepsCount acts as if
// the current count had been entered.
enum class OnEnter { kGoesBack, kKeepsCount };
HostStatus promptCount(const ArrayRun& run, const OdString& question, OnEnter onEnter, int& count,
                       const std::function<bool(int)>& isAllowed);
