// What pictures keep with a body: a view that turns has only to place it.
#pragma once
#include "solids/modeller.h"

class OdGiWorldDraw;

// Its edges and the lines over its curved faces, as finely as a picture needs them.
struct BodyLines {
  struct Line {
    int part;  // edge or face
    OdGePoint3dArray points;
  };
  double deviation = 0;
  int isolineCount = -1;  // none were asked for
  std::vector<Line> edges, isolines;
};

std::shared_ptr<const BodyLines> linesOf(const BodyShape& body, double deviation, int isolineCount);

// As the modeller gives them, with what was kept.
const std::vector<BodyTriangles>& drawnTriangles(const BodyShape& body, double deviation);

// Of a body that is far larger than the view, only what shows there. Empty: the others are fine enough.
std::vector<BodyTriangles> trianglesInSight(const BodyShape& body, double deviation, OdGiWorldDraw& draw);
