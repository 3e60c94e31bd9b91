// Splines that several joined curves became.
#pragma once
#include "geometry/nurbs3d.h"

// A line or an arc where the curve runs along one, else null.
OdGeCurve3dPtr asLineOrArc(const OdGeCurve3d& curve);
// The pieces between its corners, lines and arcs as such; nothing where it has no corners.
OdArray<OdGeCurve3dPtr> splitAtCorners(const OdGeNurbCurve3d& spline);
