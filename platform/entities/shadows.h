// Shadows in views that shade faces: of parallel light, on other faces and on the ground at height zero.
#pragma once
#include <functional>

#include "geometry/point.h"

class DepthCanvas;
class OdGsView;
struct Pixels;

struct ParallelLight {
  OdGeVector3d source;  // the direction towards it
  OdGeExtents3d model;  // all that may cast shadows
  uint32_t onGround;    // the colour of a shadow there, which stands out from the background
  std::function<void(const OdGsView& fromLight, DepthCanvas& depths)> draw;
};
// Darkens what is in the shade, as the style of the view asks. The faces are drawn, the lines aren't yet.
void castShadows(Pixels& picture, const DepthCanvas& depths, const OdGsView& view, const ParallelLight& light);
