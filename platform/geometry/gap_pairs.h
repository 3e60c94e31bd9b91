// Decides which free ends of edges to join within a gap tolerance.
#pragma once
#include "geometry/interrupt_poll.h"

struct FreeEnd {
  OdGePoint2d point;
  int edge;
  int otherEnd;  // vertex at the other end of that edge
  double edgeLength;
};
// Pairs ends that are no further apart than `gap`, nearest first, each end once. Doesn't join an edge shorter than the
// gap with itself, nor edges from a common vertex: lines that overshoot a corner stay open.
std::vector<std::pair<int, int>> pairFreeEnds(const std::vector<FreeEnd>& ends, double gap, InterruptPoll& poll);
