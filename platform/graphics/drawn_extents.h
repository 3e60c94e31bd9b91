// The box of everything that a drawable draws.
#pragma once
#include "geometry/matrix.h"

class OdGiContext;
class OdGiDrawable;

// Not valid when nothing is drawn or something has no end: rays, construction lines. Of the drawable as it is turned.
OdGeExtents3d drawnExtents(const OdGiDrawable& drawable, const OdGiContext* context = nullptr,
                           const OdGeMatrix3d* turn = nullptr);
