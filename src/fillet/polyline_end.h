// Trims, extends and joins open polylines given as plain values.
#pragma once
#include "graphics/draw.h"

OdGePoint2d inPlane(const OdGiPolyline& shape, const OdGePoint3d& point);

// The start vertex of the part of a segment between two points on it or its extension. Tapered widths keep their slope.
OdGiPolyline::Vertex partOfSegment(const OdGiPolyline& shape, int segment, const OdGePoint3d& from,
                                   const OdGePoint3d& to);
// Ends the polyline at a point on the segment or its extension; removes everything after it.
void endAt(OdGiPolyline& shape, int segment, const OdGePoint3d& point);
// Both shapes must be coplanar. Coincident ends are merged unless withSegment is set.
void appendShape(OdGiPolyline& shape, const OdGiPolyline& more, bool withSegment = false);
