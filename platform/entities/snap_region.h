// Object snaps of what is under the cursor: of a long polyline or a solid only the edge there.
#pragma once
#include <span>

#include "geometry/point.h"

class OdGeCurve3d;
struct ViewPrism;

// While it lives, curves and edges offer object snaps only where they touch a region of the world.
class SnapsOnlyIn {
 public:
  explicit SnapsOnlyIn(const ViewPrism& region);
  ~SnapsOnlyIn();
  SnapsOnlyIn(const SnapsOnlyIn&) = delete;

 private:
  const ViewPrism* before_;
};

// Without a region everything does.
bool offersSnaps(std::span<const OdGePoint3d> line);
bool offersSnaps(const OdGeCurve3d& curve);
