// Orbits the view as if the mouse held the drawing: horizontally around the vertical axis, vertically up to the poles
// but never upside down. The centre of the view stays in place.
#pragma once
#include "editor/views.h"

void orbit(ViewState& view, double sideways, double upward);  // angles in radians
bool canOrbit();                                              // false for a layout and for a locked viewport
