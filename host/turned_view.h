// The view turns as if the mouse held the drawing: sideways around the vertical, up and down over the horizon, never
// upside down. What shows in the middle stays there.
#pragma once
#include "editor/views.h"

void turn(ViewState& view, double sideways, double upward);  // radians
bool canTurnView();                                          // not that of a sheet, nor a locked one
