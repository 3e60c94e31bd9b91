// The soft glow around highlighted objects. It is calculated in time slices while the user continues to work, and then
// composited over a finished picture of the drawing, even if the view has changed since.
#pragma once
#include <memory>
#include <vector>

#include "database/id.h"
#include "graphics/pixels.h"

class OdGsView;
struct InView;

class Glow {
 public:
  // For the objects in `named` and all highlighted objects in `block`. The view must have the size of the picture.
  Glow(const OdGsView& view, double scale, std::vector<InView> named, OdDbObjectId block = {});
  ~Glow();

  bool runSlice(double milliseconds);  // runs one time slice; false if done, or if the drawing has been closed
  void finish();
  // Composites the finished glow over the picture, which may show another view.
  void compositeOnto(Pixels& picture, const OdGsView& view, bool isOnPaper = false) const;

 private:
  struct Work;
  struct Light;
  std::unique_ptr<Light> light_;
  std::unique_ptr<Work> work_;
};
