// Edges of regions and solids, drawn as what they are.
#pragma once
#include "geometry/curve3d.h"

class OdGiWorldDraw;
void drawEdge(const OdGeCurve3d& edge, OdGiWorldDraw* draw);
