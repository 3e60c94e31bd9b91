// Shared by the commands that create a mesh between curves.
#pragma once
#include "core/result.h"
#include "database/id.h"
#include "geometry/point.h"

class OdDbCurve;

// Creates a mesh from rows with equal numbers of points and adds it to the current space: a polygon mesh or, depending
// on MESHTYPE, a smooth one. A row with a single point is an apex. With isRing, the last row is connected to the first.
// RTERROR if it fails.
HostStatus addSurfaceMesh(const std::vector<OdGePoint3dArray>& rows, bool rowsAreClosed, bool isRing = false);

// Reports and returns true if a grid would have too many vertices for a drawing.
bool refuseHugeMesh(double vertices);

// Divides a curve into pieces of equal length, starting at `from`. The result doesn't repeat the start of a closed
// curve.
OdGePoint3dArray divided(const OdDbCurve& curve, int pieces, double from = 0);
