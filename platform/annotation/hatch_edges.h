// The edges of hatch loops: as geometry to fill, under a transformation, as groups of a file.
#pragma once
#include <memory>
#include <vector>

#include "geometry/curve2d.h"
#include "geometry/matrix.h"
#include "graphics/hatch_lines.h"

class OdDbDxfFiler;

int edgeTypeOf(const OdGeCurve2d& curve);  // 0: no edge of a hatch
void addEdge(HatchLoop& loop, const OdGeCurve2d& curve);
// The map must keep the plane z = 0. Circles may become ellipses.
OdGeCurve2dPtr transformedEdge(const OdGeCurve2d& curve, const OdGeMatrix3d& map);

void writeEdge(OdDbDxfFiler& filer, const OdGeCurve2d& curve);
// After its type was read. Null for damaged data.
OdGeCurve2dPtr readEdge(OdDbDxfFiler& filer, int type);
// Some programs store edges that run against their loop: they are turned round.
void putHeadToTail(std::vector<std::shared_ptr<const OdGeCurve2d>>& edges);
