// Where a block stands: once, or in rows and columns. There may be a million places: each is worked out when its turn
// comes.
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

  // Leaves those where a box, moved along from the first place, may show in a region.
  void keepTo(const ViewPrism& region, OdGeExtents3d box);

  size_t size() const { return shown(rows_) * shown(columns_); }
  OdGeVector3d shift(size_t place) const;  // from the first one
  OdGeMatrix3d operator[](size_t place) const { return OdGeMatrix3d::translation(shift(place)) * first_; }
  BlockPlaces outermost() const;  // of all: what they reach, these do

  struct Iterator {
    const BlockPlaces* places;
    size_t at;
    OdGeMatrix3d operator*() const { return (*places)[at]; }
    Iterator& operator++() { return ++at, *this; }
    bool operator!=(const Iterator& other) const { return at != other.at; }
  };
  Iterator begin() const { return {this, 0}; }
  Iterator end() const { return {this, size()}; }

 private:
  size_t shown(const EvenSteps& line) const;
  OdGeMatrix3d first_;
  EvenSteps rows_, columns_;
};
