// Joins whole edges end to end, without splitting them at intersections.
#pragma once
#include "geometry/hatch_loop.h"
#include "geometry/interrupt_poll.h"

struct ChainEdge {
  OdGeCurve2dPtr curve;  // must be bounded
  OdDbObjectId tag;
  int loop = -1;  // edges with the same number already form a closed loop; -1 if none
};

// Returns closed loops and open chains, ordered by their earliest edges. At a junction the chain takes the sharpest
// left turn. A chain that returns to one of its vertices is split there, so loops that touch at one point stay
// separate.
OdArray<OdGeHatchLoop> chainEdges(OdArray<ChainEdge> edges, double weldDistance, double gap, InterruptPoll& poll);
