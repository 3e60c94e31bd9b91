#pragma once

class OdDbSpline;

// Appends the second spline to the first one, which keeps its direction. They must have a common end point. Reverses
// `further` if necessary; the caller keeps ownership.
bool joinSplinePair(OdDbSpline& spline, OdDbSpline& further);
