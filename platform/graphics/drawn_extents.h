// The box of everything that a drawable draws.
#pragma once
#include "geometry/matrix.h"

class OdGiContext;
class OdGiDrawable;
struct OdGiClipBoundary;

// Not valid when nothing is drawn but what has no end: rays, construction lines. Of the drawable as it is turned.
OdGeExtents3d drawnExtents(const OdGiDrawable& drawable, const OdGiContext* context = nullptr,
                           const OdGeMatrix3d* turn = nullptr);

// What is left of the box of something that is clipped, by the frame around the clip's outline. The whole of it where
// the clip hides its inside, or is looked at from aside.
OdGeExtents3d clippedBox(const OdGeExtents3d& box, const OdGiClipBoundary& clip, const OdGeMatrix3d& placeOfClipped);
