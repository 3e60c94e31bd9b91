// Object snaps of what is under the cursor: of a long polyline or a solid only the edge there.
#pragma once
#include <functional>
#include <span>

#include "graphics/view.h"

class OdGeCurve3d;

// While it lives, curves and edges offer object snaps only where they touch a region of the world, and show there.
class SnapsOnlyIn {
 public:
  using IsHidden = std::function<bool(const OdGePoint3d&)>;
  explicit SnapsOnlyIn(const ViewPrism& region, IsHidden isHidden = {});
  explicit SnapsOnlyIn(const OdGeMatrix3d& toWorld);  // where they did before, in the space of a block
  ~SnapsOnlyIn();
  SnapsOnlyIn(const SnapsOnlyIn&) = delete;

 private:
  struct Asked {
    const ViewPrism* region = nullptr;
    IsHidden isHidden;
  };
  friend bool offersSnaps(std::span<const OdGePoint3d> line);
  friend bool offersSnaps(const OdGeCurve3d& curve);
  static Asked& asked();
  Asked before_;
  ViewPrism inBlock_;
};

// Without a region everything does.
bool offersSnaps(std::span<const OdGePoint3d> line);
bool offersSnaps(const OdGeCurve3d& curve);
// The corners of a picture's outline: those of its sides that are near the cursor. What is seen within them is traced.
void offerCorners(std::span<const OdGePoint3d> closedOutline, OdGePoint3dArray& points);
