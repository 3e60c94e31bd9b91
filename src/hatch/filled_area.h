// The area filled by several loops: all points within an odd number of them.
#pragma once
#include "boundary/loop.h"
#include "geometry/boolean_loop.h"

class FilledArea {
 public:
  void add(const HatchLoopInfo& loop, const OdGeVector3d& normal);  // texts are ignored
  bool isEmpty() const { return loops_.empty(); }
  OdGeLocation locate(OdGePoint2d point) const;
  // Whether any part of the edges is inside, outside or on the outline, as given by `where`.
  bool hasPart(const HatchLoopInfo::Curves& edges, OdGeLocation where) const;

 private:
  std::vector<OdGeBooleanLoop> loops_;
  HatchLoopInfo::Curves edges_;
  mutable EdgeTree loopTree_, edgeTree_;  // built by the first query, as there may be thousands
  mutable size_t indexed_ = 0;            // how many loops they contain
};
