// Shadow mapping for shaded views: shadows on faces and on the ground at height 0.
#pragma once
#include <functional>
#include <vector>

#include "core/resumable_task.h"
#include "geometry/point.h"

class DepthCanvas;
class OdGsView;
struct LightSource;
struct Pixels;

struct ShadowCasters {
  OdGeExtents3d box;  // of all casters
  std::function<void(const OdGsView& fromLight, DepthCanvas& depths)> draw;
};
struct ParallelLight {
  OdGeVector3d source;  // direction towards the light
  uint32_t onGround;    // colour of ground shadows, in contrast to the background
  bool fallsOnFaces, fallsOnGround;
};
// Darkens the pixels that are in shadow. Call after drawing the faces and before drawing the lines.
void castShadows(Pixels& picture, const DepthCanvas& depths, const OdGsView& view, const ShadowCasters& casters,
                 const ParallelLight& light);
// The same for faces lit by these lights: where a light is blocked, removes its contribution.
ResumableTask castShadows(Pixels& picture, const DepthCanvas& depths, const OdGsView& view,
                          const ShadowCasters& casters, const std::vector<LightSource>& lights);
