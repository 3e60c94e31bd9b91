// How views that hide what lies behind show faces and their edges.
#pragma once
#include <optional>

#include "core/color.h"

struct FaceStyle {
  enum Lighting { kPlain, kLit, kWarmToCool } lighting = kLit;
  enum Colors { kOwn, kBackground, kOneColor, kTinted, kPale } colors = kOwn;
  OdCmEntityColor color;  // the one colour, or the tint
  uint8_t alpha = 255;
  bool showsMaterials = false;  // their colours go before those of objects

  bool hasEdges = true, showsHiddenEdges = false;
  std::optional<OdCmEntityColor> edgeColor, hiddenEdgeColor;  // else that of the object
  int overhang = 0, jitter = 0;                               // pixels: lines as if drawn by hand
  int outline = 0;                                            // pixels: around all faces together
  OdCmEntityColor outlineColor;
};
