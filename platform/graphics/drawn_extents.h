// Bounding box of everything that a drawable draws.
#pragma once
#include "geometry/matrix.h"

class OdGiContext;
class OdGiDrawable;
struct OdGiClipBoundary;

// Invalid if the drawable draws nothing, or only unbounded lines (rays, construction lines). `turn` transforms the
// drawable first.
OdGeExtents3d drawnExtents(const OdGiDrawable& drawable, const OdGiContext* context = nullptr,
                           const OdGeMatrix3d* turn = nullptr);

// Intersection of a bounding box with that of a clip boundary. Returns the whole box for inverted clips and those that
// aren't parallel to it.
OdGeExtents3d clippedBox(const OdGeExtents3d& box, const OdGiClipBoundary& clip, const OdGeMatrix3d& placeOfClipped);
