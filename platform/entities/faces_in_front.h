// Finds out which points are hidden by faces in shaded and hidden-line views.
#pragma once
#include "database/id.h"
#include "geometry/point.h"
#include "graphics/view.h"

// The faces that are visible in a small region of the screen.
class FacesInFront {
 public:
  FacesInFront(OdDbObjectId block, const OdGsView& view, const ViewPrism& region);
  bool hide(const OdGePoint3d& point) const;  // whether a face is in front of the point (WCS)

 private:
  struct Face {
    std::vector<OdGePoint3dArray> loops;  // in view coordinates: the outline, then its holes
  };
  class Collector;
  const ViewPrism region_;
  const double nearness_;  // points up to this far behind a face count as lying on it
  std::vector<Face> faces_;
};
