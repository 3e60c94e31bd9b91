#pragma once

class OdDbHatch;

// Users turn patterns and gradients from the X axis of the UCS, hatches keep the angle from the one of their own plane:
// what lies between the two.
double ucsAngleIn(const OdDbHatch& hatch);
