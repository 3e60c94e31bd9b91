#pragma once

class OdDbHatch;

// Users specify pattern and gradient angles relative to the X axis of the UCS, but hatches store them relative to the X
// axis of their own plane. Returns the angle between the two.
double ucsAngleIn(const OdDbHatch& hatch);
