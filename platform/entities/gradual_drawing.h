// Draws what consists of many others bit by bit, while the user goes on working.
#pragma once
#include <vector>

#include "graphics/pixels.h"

class OdGiDrawable;
class OdGsView;

class GradualDrawing {
 public:
  // Goes on where it stopped, over what the picture shows on a dark background. Picture, view and drawable stay the
  // same until all is there. True: that was the last of it.
  bool drawMore(Pixels& picture, const OdGsView& view, const OdGiDrawable& drawable, double milliseconds);

 private:
  std::vector<size_t> next_;  // the place of the next part among its neighbours, after those of what holds it
};
