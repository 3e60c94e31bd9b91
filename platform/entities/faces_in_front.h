// What hides points in views with faces.
#pragma once
#include "database/id.h"
#include "geometry/point.h"
#include "graphics/view.h"

// The faces that show in a small region of the screen.
class FacesInFront {
 public:
  FacesInFront(OdDbObjectId block, const OdGsView& view, const ViewPrism& region);
  bool hide(const OdGePoint3d& point) const;  // WCS

 private:
  struct Face {
    std::vector<OdGePoint3dArray> loops;  // as they are seen; the holes behind the outline
  };
  class Collector;
  const ViewPrism region_;
  const double nearness_;  // what is so little deeper still lies on the face
  std::vector<Face> faces_;
};
