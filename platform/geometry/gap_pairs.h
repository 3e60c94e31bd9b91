// Which free ends of edges a gap tolerance joins.
#pragma once
#include "geometry/interrupt_poll.h"

struct FreeEnd {
  OdGePoint2d point;
  int edge;
  int otherEnd;  // the vertex where that edge starts
  double edgeLength;
};
// Pairs no further apart than the gap, the nearest first, each end once. Edges shorter than the gap are not joined with
// themselves, so that a stroke stays one, nor with those from the same vertex: lines that overshoot a corner stay open.
std::vector<std::pair<int, int>> pairFreeEnds(const std::vector<FreeEnd>& ends, double gap, InterruptPoll& poll);
