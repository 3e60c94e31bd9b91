// Closed outlines of straight edges, without a repeated first point.
#pragma once
#include <vector>

#include "geometry/point.h"

// By the even-odd rule. An edge gives the same answer from both sides: of two polygons that share it one has the point.
bool isInside(const OdGePoint2dArray& polygon, OdGePoint2d point);
bool isInside(const OdGePoint3dArray& polygon, OdGePoint2d point);  // seen from above
// Where a segment passes the edges, as fractions of its way between 0 and 1.
void addPassages(const OdGePoint2dArray& polygon, OdGePoint2d from, OdGePoint2d to, std::vector<double>& passages);
