// Makes one of points that lie closer together than a distance.
#pragma once
#include "geometry/interrupt_poll.h"

struct WeldPoint {
  OdGePoint2d point;
  bool fixed = false;  // where an edge was drawn to end: kept in place of a computed crossing
  int group = -1;      // the answer: equal for welded points, counted from 0
};
// `same` names pairs that are one whatever their distance. The positions of the groups don't depend on the order.
std::vector<OdGePoint2d> weld(std::vector<WeldPoint>& points, double distance, InterruptPoll& poll,
                              const std::vector<std::pair<int, int>>& same = {});
