// Shadows in views that shade faces: on other faces, and on the ground at height zero.
#pragma once
#include <functional>
#include <vector>

#include "core/steps.h"
#include "geometry/point.h"

class DepthCanvas;
class OdGsView;
struct LightSource;
struct Pixels;

struct ShadowCasters {
  OdGeExtents3d box;  // around all of them
  std::function<void(const OdGsView& fromLight, DepthCanvas& depths)> draw;
};
struct ParallelLight {
  OdGeVector3d source;  // the direction towards it
  uint32_t onGround;    // the colour of a shadow there, which stands out from the background
  bool fallsOnFaces, fallsOnGround;
};
// Darkens what is in the shade. The faces are drawn, the lines aren't yet.
void castShadows(Pixels& picture, const DepthCanvas& depths, const OdGsView& view, const ShadowCasters& casters,
                 const ParallelLight& light);
// The same for faces that were lit by these lights: takes away from each what something else keeps from it.
Steps castShadows(Pixels& picture, const DepthCanvas& depths, const OdGsView& view, const ShadowCasters& casters,
                  const std::vector<LightSource>& lights);
