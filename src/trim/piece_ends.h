// Finds the pieces that end at a point without a look at all others.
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

 private:
  struct End {
    OdGePoint3d point;
    int piece;
  };
  using Cell = std::array<int64_t, 3>;
  Cell cellOf(const OdGePoint3d& point) const;

  double reach_;
  int count_ = 0;
  std::map<Cell, std::vector<End>> cells_;
};
