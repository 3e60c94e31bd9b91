// Open polylines as plain values, cut back or led on at an end, and put together.
#pragma once
#include "graphics/draw.h"

OdGePoint2d inPlane(const OdGiPolyline& shape, const OdGePoint3d& point);

// What is left of a segment, from one point of its carrier to another: tapers keep their slope, arcs their circle. The
// vertex that starts it.
OdGiPolyline::Vertex partOfSegment(const OdGiPolyline& shape, int segment, const OdGePoint3d& from,
                                   const OdGePoint3d& to);
// The polyline ends at the point, on a segment or its carrier; what comes behind goes.
void endAt(OdGiPolyline& shape, int segment, const OdGePoint3d& point);
// Both of one plane. Ends that touch become one vertex, unless a segment is wanted there.
void appendShape(OdGiPolyline& shape, const OdGiPolyline& more, bool withSegment = false);
