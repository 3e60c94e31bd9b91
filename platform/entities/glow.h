// A soft light around objects that stand out. It is drawn bit by bit, while the user goes on working, and lies over
// pictures that show the objects already, also after the view has moved.
#pragma once
#include <memory>
#include <vector>

#include "database/id.h"
#include "graphics/pixels.h"

class OdGsView;
struct InView;

class Glow {
 public:
  // Around the objects that are named, and all that stand out in a block. The view has the size of the picture.
  Glow(const OdGsView& view, double scale, std::vector<InView> named, OdDbObjectId block = {});
  ~Glow();

  bool goOn(double milliseconds);  // false: it is finished, or the drawing has been closed
  void finish();
  void layOver(Pixels& picture, const OdGsView& view, bool isOnPaper = false) const;  // when it is finished; the view as above

 private:
  struct Work;
  struct Light;
  std::unique_ptr<Light> light_;
  std::unique_ptr<Work> work_;
};
