// Planar polylines as plain values: cutting, turning round, and taking them from geometry.
#pragma once
#include <optional>

#include "entities/path_segment.h"
#include "graphics/draw.h"

int segmentCount(const OdGiPolyline& shape);
PathSegment segmentOf(const OdGiPolyline& shape, int index);  // in the world
std::vector<PathSegment> segmentsOf(const OdGiPolyline& shape);

// Between two parameters; on a closed one the end may lie up to one turn behind the last vertex.
OdGiPolyline pieceOf(const OdGiPolyline& shape, double from, double to);
void reverse(OdGiPolyline& shape);
// Moves one end of an open polyline along the carrier of its segment. False when an arc would bite its own tail.
bool extendTo(OdGiPolyline& shape, double param);

// A chain of lines and arcs in a plane of this normal; nothing for any other curve.
std::optional<OdGiPolyline> shapeOf(const OdGeCurve3d& curve, const OdGeVector3d& normal);
