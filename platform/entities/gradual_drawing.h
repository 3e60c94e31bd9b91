// Draws large drawables, such as blocks with many entities, in time slices while the user continues to work.
#pragma once
#include "entities/resumable_loop.h"

class GradualDrawing {
 public:
  // Continues where the last call stopped. The caller must pass the same picture, view and drawable until this returns
  // true, which means that everything is drawn.
  bool drawMore(Pixels& picture, const OdGsView& view, const OdGiDrawable& drawable, double milliseconds,
                uint32_t background = 0xFF000000);

 private:
  DrawingPosition place_;
  std::unique_ptr<Canvas> canvas_;
  bool isTold_ = false;  // everything has been sent to the canvas, which may still have to paint some of it
};
