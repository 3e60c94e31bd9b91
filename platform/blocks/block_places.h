// Positions of a block reference: one, or an array of rows and columns. Computed on demand, as there may be a million.
#pragma once
#include "geometry/matrix.h"

struct ViewPrism;

struct EvenSteps {
  OdGeVector3d step;
  int count = 1, from = 0;
};

class BlockPlaces {
 public:
  explicit BlockPlaces(const OdGeMatrix3d& first, const EvenSteps& rows = {}, const EvenSteps& columns = {})
      : first_(first), rows_(rows), columns_(columns) {}

  // Limits the positions to those where the box may intersect a region.
  void keepTo(const ViewPrism& region, OdGeExtents3d box);

  size_t size() const { return shown(rows_) * shown(columns_); }
  OdGeVector3d shift(size_t place) const;  // offset from the first position
  OdGeMatrix3d operator[](size_t place) const { return OdGeMatrix3d::translation(shift(place)) * first_; }
  BlockPlaces outermost() const;  // the corner positions: their extents are those of the whole array

  struct Iterator {
    const BlockPlaces* places;
    size_t at;
    OdGeMatrix3d operator*() const { return (*places)[at]; }
    Iterator& operator++() {
      ++at;
      return *this;
    }
    bool operator!=(const Iterator& other) const { return at != other.at; }
  };
  Iterator begin() const { return {this, 0}; }
  Iterator end() const { return {this, size()}; }

 private:
  size_t shown(const EvenSteps& line) const;
  OdGeMatrix3d first_;
  EvenSteps rows_, columns_;
};
