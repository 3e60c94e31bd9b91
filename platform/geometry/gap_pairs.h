// Which free ends of edges a gap tolerance joins.
#pragma once
#include "geometry/interrupt_poll.h"

struct FreeEnd {
  OdGePoint2d point;
  int edge;
  double edgeLength;
};
// Pairs no further apart than the gap, the nearest first, each end once. The two ends of one edge are joined only when
// the edge is longer than the gap: a short stroke stays one.
std::vector<std::pair<int, int>> pairFreeEnds(const std::vector<FreeEnd>& ends, double gap, InterruptPoll& poll);
