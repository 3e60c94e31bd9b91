// Finds the pieces that end at a point without a look at all others, and hands them out one by one.
#pragma once
#include <array>
#include <map>
#include <vector>

#include "geometry/point.h"

class PieceEnds {
 public:
  explicit PieceEnds(double reach) : reach_(reach) {}  // ends that lie closer together are one

  void add(const OdGePoint3d& start, const OdGePoint3d& end);  // the next piece, counted from 0
  std::vector<int> at(const OdGePoint3d& point) const;         // in their order; twice what begins and ends there

  // Which piece a path with these ends takes next: all are gone through in their order, again and again until none
  // fits any more. Each comes once; -1 at the end.
  int take(const OdGePoint3d& start, const OdGePoint3d& end);

 private:
  struct End {
    OdGePoint3d point;
    int piece;
  };
  using Cell = std::array<int64_t, 4>;  // its size, and its place
  int sizeAt(double coordinate) const;

  double reach_;
  int last_ = -1;
  std::vector<bool> isTaken_;
  std::map<Cell, std::vector<End>> cells_;
};
