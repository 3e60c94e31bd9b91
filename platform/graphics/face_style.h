// Visual style of faces and edges in views with hidden surfaces.
#pragma once
#include <optional>

#include "core/color.h"

struct FaceStyle {
  bool operator==(const FaceStyle&) const = default;

  enum Lighting { kPlain, kLit, kWarmToCool } lighting = kLit;
  enum Colors { kOwn, kBackground, kOneColor, kTinted, kPale } colors = kOwn;
  OdCmEntityColor color;  // for kOneColor and kTinted
  uint8_t alpha = 255;
  bool showsMaterials = false;  // material colours have priority over object colours
  bool isSmooth = true;         // smooth shading instead of flat facets
  double shine = 0;             // 0 to 1: size of highlights
  bool shadows = false, groundShadows = false;

  bool hasEdges = true, hasIsolines = true;
  bool edgesOnTop = false;                   // faces don't hide them
  std::optional<OdCmEntityColor> edgeColor;  // nullopt: the object's colour
  struct Lines {
    bool operator==(const Lines&) const = default;
    std::optional<OdCmEntityColor> color;
    int dashes = 1;  // numbered as in visual styles
  };
  // nullopt: not shown. Intersections are the lines where two objects meet.
  std::optional<Lines> hiddenEdges, intersections;
  double smoothBend = 0;         // degrees; edges between facets with a smaller angle are hidden
  int haloGap = 0;               // pixels between a line and the object that hides it
  int overhang = 0, jitter = 0;  // pixels; for hand-drawn lines
  int outline = 0;               // pixels; width of the silhouette around all faces
  OdCmEntityColor outlineColor;
};
