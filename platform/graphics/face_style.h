// How views that hide what lies behind show faces and their edges.
#pragma once
#include <optional>

#include "core/color.h"

struct FaceStyle {
  bool operator==(const FaceStyle&) const = default;

  enum Lighting { kPlain, kLit, kWarmToCool } lighting = kLit;
  enum Colors { kOwn, kBackground, kOneColor, kTinted, kPale } colors = kOwn;
  OdCmEntityColor color;  // the one colour, or the tint
  uint8_t alpha = 255;
  bool showsMaterials = false;  // their colours go before those of objects
  bool isSmooth = true;         // the facets of curved surfaces can't be told apart
  double shine = 0;             // 0 to 1: how large highlights are
  bool shadows = false, groundShadows = false;

  bool hasEdges = true, hasIsolines = true;
  bool edgesOnTop = false;                   // no face hides them
  std::optional<OdCmEntityColor> edgeColor;  // else that of the object
  struct Lines {
    bool operator==(const Lines&) const = default;
    std::optional<OdCmEntityColor> color;
    int dashes = 1;  // as visual styles number their linetypes
  };
  std::optional<Lines> hiddenEdges, intersections;  // none: not shown. The others are where two objects meet
  double smoothBend = 0;                            // degrees: edges between facets that bend less aren't shown
  int haloGap = 0;                                  // pixels: lines end so far before the object that hides them
  int overhang = 0, jitter = 0;                     // pixels: lines as if drawn by hand
  int outline = 0;                                  // pixels: around all faces together
  OdCmEntityColor outlineColor;
};
