// Free curves that are arcs or ellipses by their shape.
#pragma once
#include "geometry/curve3d.h"

// The line, arc, circle or ellipse that a curve follows all along, in its direction. Null: none, or the curve is too
// short a piece of one to tell.
OdGeCurve3dPtr asPlainCurve(const OdGeCurve3d& curve);
