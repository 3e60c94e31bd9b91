// Cached lines and triangles of bodies. When the view rotates, they only have to be transformed.
#pragma once
#include "solids/modeller.h"

class OdGiWorldDraw;

// Edges and isolines of a body as polylines, as precise as the view needs them.
struct BodyLines {
  struct Line {
    int part;  // index of the edge or face
    OdGePoint3dArray points;
  };
  double deviation = 0;
  int isolineCount = -1;  // -1: isolines weren't requested
  std::vector<Line> edges, isolines;
};

std::shared_ptr<const BodyLines> linesOf(const BodyShape& body, double deviation, int isolineCount);

// The modeller's triangles, with the cache attached.
const std::vector<BodyTriangles>& drawnTriangles(const BodyShape& body, double deviation);

// For a body that is much larger than the view: finer triangles for the visible part only. Empty if the usual ones are
// fine enough.
std::vector<BodyTriangles> trianglesInSight(const BodyShape& body, double deviation, OdGiWorldDraw& draw);
