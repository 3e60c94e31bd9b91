// Splits splines that were joined from several curves.
#pragma once
#include "geometry/nurbs3d.h"

// The curve as a line or an arc if it has that shape, else null.
OdGeCurve3dPtr asLineOrArc(const OdGeCurve3d& curve);
// The pieces between the corners of the spline, as lines and arcs where possible. Empty if it has no corners.
OdArray<OdGeCurve3dPtr> splitAtCorners(const OdGeNurbCurve3d& spline);
