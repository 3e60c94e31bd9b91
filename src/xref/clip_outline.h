// Checks whether an outline is suitable for clipping a viewport or image.
#pragma once
#include "geometry/point.h"

class OdDbCurve;

enum class CurveExtent { kUsable = 0, kThin = 1, kWithoutArea = 2 };
CurveExtent classifyDegenerateCurve(const OdDbCurve& curve);
bool hasArea(const OdGePoint2dArray& corners);  // false if all corners are on one line
// Whether any two edges that aren't neighbours intersect.
bool isPolygonSelfIntersecting(const OdGePoint2dArray& points, bool closed);
