// The box of everything that a drawable draws.
#pragma once
#include "geometry/point.h"

class OdGiContext;
class OdGiDrawable;

// Not valid when nothing is drawn or something has no end: rays, construction lines.
OdGeExtents3d drawnExtents(const OdGiDrawable& drawable, const OdGiContext* context = nullptr);
