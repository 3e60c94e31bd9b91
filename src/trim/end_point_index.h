// Spatial hash of end points: finds the pieces that end at a point, and returns each piece only once.
#pragma once
#include <array>
#include <map>
#include <vector>

#include "geometry/point.h"

class EndPointIndex {
 public:
  explicit EndPointIndex(double reach) : reach_(reach) {}  // `reach` is the tolerance for equal points

  void add(const OdGePoint3d& start, const OdGePoint3d& end);  // pieces are numbered from 0
  std::vector<int> at(const OdGePoint3d& point) const;         // in ascending order; contains closed pieces twice

  // Returns the next unused piece that continues a path with these ends, or -1. Goes through the pieces cyclically,
  // starting after the last one.
  int take(const OdGePoint3d& start, const OdGePoint3d& end);

 private:
  struct End {
    OdGePoint3d point;
    int piece;
  };
  using Cell = std::array<int64_t, 4>;  // size and position
  int sizeAt(double coordinate) const;

  double reach_;
  int last_ = -1;
  std::vector<bool> isTaken_;
  std::map<Cell, std::vector<End>> cells_;
};
