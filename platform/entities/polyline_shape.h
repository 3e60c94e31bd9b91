// Operations on planar polylines as plain values (OdGiPolyline): splitting, reversing, extending and converting from
// geometry.
#pragma once
#include <optional>

#include "entities/path_segment.h"
#include "graphics/draw.h"

int segmentCount(const OdGiPolyline& shape);
PathSegment segmentOf(const OdGiPolyline& shape, int index);  // WCS
std::vector<PathSegment> segmentsOf(const OdGiPolyline& shape);

// The part between two parameters; on a closed polyline `to` may be up to one turn after the last vertex.
OdGiPolyline pieceOf(const OdGiPolyline& shape, double from, double to);
void reverse(OdGiPolyline& shape);
// Extends one end of an open polyline along its line or arc. Returns false if the arc would overlap itself.
bool extendTo(OdGiPolyline& shape, double param);

// Converts a chain of lines and arcs in a plane with this normal; nullopt for any other curve.
std::optional<OdGiPolyline> shapeOf(const OdGeCurve3d& curve, const OdGeVector3d& normal);
