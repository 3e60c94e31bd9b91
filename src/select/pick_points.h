// Where the user touched an object when he selected it.
#pragma once
#include "editor/selection_set.h"

// WCS: the pick, the crossings of a fence, or where the sides of a window cross the object as the view shows it. None
// for other ways to select.
OdArray<OdGePoint3d> getSelectionPickPoints(const SelectedObject& object);
