// Determines how loops are nested: outer loops, islands inside them, and loops further inside.
#pragma once
#include <set>

#include "boundary/loop.h"
#include "geometry/boolean_loop.h"
#include "geometry/edge_tree.h"

class HatchLoopSorter {
 public:
  using Loops = std::vector<HatchLoopInfo*>;

  HatchLoopSorter(const OdGeVector3d& normal, Loops loops);
  bool sort(InterruptPoll* poll = nullptr);  // false if a loop is empty
  int groupCount() const { return int(groups_.size()); }
  // Both functions set the types of the loops and return outer loops first. False if there are only texts.
  bool getGroup(int i, Loops& group);  // an outer loop with its islands and texts
  bool getAllLoops(Loops& loops);

 private:
  bool isText(int i) const;
  bool overlap(int i, int j) const;  // whether their bounding boxes overlap
  bool isInside(int i, int outer) const;
  HatchLoopInfo* as(int type, int i) const;  // sets the type: kExternal, kOutermost or neither

  Loops loops_;
  OdArray<OdGeBooleanLoop> shapes_;         // by loop
  std::set<int> outer_, islands_, deeper_;  // indices of loops
  std::vector<int> groups_;                 // indices of outer loops
  EdgeTree members_;                        // boxes of the loops that may be inside others
};

bool boxesOverlap(const OdGeExtents3d& a, const OdGeExtents3d& b);
OdGeExtents2d boxAround(const OdGeExtents3d& box);  // the corresponding 2D box, slightly larger
