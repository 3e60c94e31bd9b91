// Whether an outline can clip a viewport or an image.
#pragma once
#include "geometry/point.h"

class OdDbCurve;

enum class CurveExtent { kUsable = 0, kThin = 1, kWithoutArea = 2 };
CurveExtent classifyDegenerateCurve(const OdDbCurve& curve);
bool hasArea(const OdGePoint2dArray& corners);  // three on a line have none
// Two edges that are no neighbours meet.
bool isPolygonSelfIntersecting(const OdGePoint2dArray& points, bool closed);
