// Points where the user picked a selected object.
#pragma once
#include "editor/selection_set.h"

// Returns (in WCS) the picked point, or the intersections of the object with the fence or selection window as seen on
// the screen. Empty for other selection methods.
OdArray<OdGePoint3d> getSelectionPickPoints(const SelectedObject& object);
