// Draws what consists of many others bit by bit, while the user goes on working.
#pragma once
#include "entities/parts_in_turn.h"

class GradualDrawing {
 public:
  // Goes on where it stopped, over what the picture shows on that background. Picture, view and drawable stay the
  // same until all is there. True: that was the last of it.
  bool drawMore(Pixels& picture, const OdGsView& view, const OdGiDrawable& drawable, double milliseconds,
                uint32_t background = 0xFF000000);

 private:
  PlaceInParts place_;
  std::unique_ptr<Canvas> canvas_;
  bool isTold_ = false;  // the canvas has all of it, and may still have to paint some
};
