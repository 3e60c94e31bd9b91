// The closed boundaries and open chains that OdGeHatchBuilder finds.
#pragma once
#include "database/id.h"
#include "geometry/curve2d.h"

// Where a point lies.
enum class OdGeLocation { inside, outside, onEdge, failed };

struct OdGeHatchLoop {
  // Head to tail, reversed where needed: segments, arcs, elliptic arcs and NURBS curves.
  OdArray<OdGeCurve2dPtr> edges;
  OdArray<OdDbObjectId> tags;  // what each edge came from
  int level = 0;               // 0 outer, 1 an island in it, 2 and more deeper
  bool closed = true;
  double widestGap = 0;  // that a cell runs across; chains don't tell

  void reverse();
  // Gives each closed loop one form, whichever way it was found: counter-clockwise, the edge with the lowest start
  // point (x, then y) first.
  void putInOrder(double weldDistance);
};
