// Tells which loops lie in which: outer ones, islands in them, and what lies deeper.
#pragma once
#include <set>

#include "boundary/loop.h"
#include "geometry/boolean_loop.h"
#include "geometry/edge_tree.h"

class HatchLoopSorter {
 public:
  using Loops = std::vector<HatchLoopInfo*>;

  HatchLoopSorter(const OdGeVector3d& normal, Loops loops);
  bool sort(InterruptPoll* poll = nullptr);  // false when a loop is empty
  int groupCount() const { return int(groups_.size()); }
  // Both give the loops their types, the outer ones first. False when there is nothing but texts.
  bool getGroup(int i, Loops& group);  // an outer loop with its islands and texts
  bool getAllLoops(Loops& loops);

 private:
  bool isText(int i) const;
  bool overlap(int i, int j) const;  // their boxes do
  bool liesIn(int i, int outer) const;
  HatchLoopInfo* as(int type, int i) const;  // the loop, external, outermost or neither

  Loops loops_;
  OdArray<OdGeBooleanLoop> shapes_;         // of the loops
  std::set<int> outer_, islands_, deeper_;  // indices of the loops
  std::vector<int> groups_;                 // the outer ones
  EdgeTree members_;                        // the boxes of those that may belong to others
};

bool boxesOverlap(const OdGeExtents3d& a, const OdGeExtents3d& b);
OdGeExtents2d boxAround(const OdGeExtents3d& box);  // all that overlaps it touches this
