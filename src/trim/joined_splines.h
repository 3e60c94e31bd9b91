#pragma once

class OdDbSpline;

// The first spline goes on along the second, which it has to meet at one of their ends; it keeps its direction. The
// second comes out turned the way it was needed, and stays the caller's.
bool joinSplinePair(OdDbSpline& spline, OdDbSpline& further);
