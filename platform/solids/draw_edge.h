// Draws edges of regions and solids.
#pragma once
#include "geometry/curve3d.h"

class OdGiWorldDraw;
void drawEdge(const OdGeCurve3d& edge, OdGiWorldDraw* draw);
