// Welds points that are closer together than a distance.
#pragma once
#include "geometry/interrupt_poll.h"

struct WeldPoint {
  OdGePoint2d point;
  bool fixed = false;  // an end of a drawn edge: takes precedence over computed intersections
  int group = -1;      // result: the same for welded points, counted from 0
};
// Returns the position of each group, independent of the order of the points. `same` lists pairs to weld at any
// distance.
std::vector<OdGePoint2d> weld(std::vector<WeldPoint>& points, double distance, InterruptPoll& poll,
                              const std::vector<std::pair<int, int>>& same = {});
