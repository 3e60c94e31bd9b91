// The closed boundaries and open chains returned by OdGeHatchBuilder.
#pragma once
#include "database/id.h"
#include "geometry/curve2d.h"

enum class OdGeLocation { inside, outside, onEdge, failed };

struct OdGeHatchLoop {
  // Consecutive edges, reversed where needed: segments, arcs, elliptic arcs and NURBS curves.
  OdArray<OdGeCurve2dPtr> edges;
  OdArray<OdDbObjectId> tags;  // by edge: the object that it came from
  int level = 0;               // nesting depth: 0 outer contour, 1 island, 2 and more further inside
  bool closed = true;
  double widestGap = 0;  // of the gaps that were closed in a cell's contour; 0 for chains
  // By edge of a cell's contour: which of the edges that were added it is a part of. -1 for those that close gaps.
  OdArray<int> sources{};

  void reverse();
  // Normalises a closed loop: counter-clockwise, beginning with the edge that has the lowest start point (x, then y).
  void putInOrder(double weldDistance);
};
