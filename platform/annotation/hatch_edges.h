// Edges of hatch loops: conversion for filling, transformation, reading and writing.
#pragma once
#include <memory>
#include <vector>

#include "geometry/curve2d.h"
#include "geometry/matrix.h"
#include "graphics/hatch_lines.h"

class OdDbDxfFiler;

int edgeTypeOf(const OdGeCurve2d& curve);  // 0 if a hatch can't have such an edge
void addEdge(HatchLoop& loop, const OdGeCurve2d& curve);
// The matrix must map the plane z = 0 to itself. Circles may become ellipses.
OdGeCurve2dPtr transformedEdge(const OdGeCurve2d& curve, const OdGeMatrix3d& map);

void writeEdge(OdDbDxfFiler& filer, const OdGeCurve2d& curve);
// Call it after reading the type. Null for damaged data.
OdGeCurve2dPtr readEdge(OdDbDxfFiler& filer, int type);
// Reverses edges that run against the direction of their loop, as some programs store them.
void putHeadToTail(std::vector<std::shared_ptr<const OdGeCurve2d>>& edges);
