// Recognises splines that have the shape of a simple curve.
#pragma once
#include "geometry/curve3d.h"

// Returns the line, arc, circle or ellipse that has the shape and direction of the curve. Null if there is none, or if
// the curve is too short to decide.
OdGeCurve3dPtr asPlainCurve(const OdGeCurve3d& curve);
