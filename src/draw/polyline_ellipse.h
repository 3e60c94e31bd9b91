// Approximates an ellipse by a closed polyline of arcs, for programs without ellipses.
#pragma once
#include <memory>

class OdDbEllipse;
class OdDb2dPolyline;

// Returns the full ellipse. `tolerance` is the maximum deviation.
std::unique_ptr<OdDb2dPolyline> polylineAlong(const OdDbEllipse& ellipse, double tolerance);
