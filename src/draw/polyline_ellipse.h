// An ellipse as a closed polyline of arcs, for programs that know no ellipses.
#pragma once
#include <memory>

class OdDbEllipse;
class OdDb2dPolyline;

// The whole ellipse; no arc strays from it by more than the tolerance.
std::unique_ptr<OdDb2dPolyline> polylineAlong(const OdDbEllipse& ellipse, double tolerance);
