// Whole edges joined end to end, without cutting any.
#pragma once
#include "geometry/hatch_loop.h"
#include "geometry/interrupt_poll.h"

struct ChainEdge {
  OdGeCurve2dPtr curve;  // bounded
  OdDbObjectId tag;
  int loop = -1;  // edges of the same number are a closed loop as they stand
};

// Closed loops and open chains, by their earliest edges. At a junction the sharpest turn to the left goes on, and a
// chain that comes back to itself is cut there: loops that touch at one point stay apart.
OdArray<OdGeHatchLoop> chainEdges(OdArray<ChainEdge> edges, double weldDistance, double gap, InterruptPoll& poll);
