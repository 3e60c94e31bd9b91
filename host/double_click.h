// Handles double clicks in the drawing: edits a text, table cell or hatch, shows the properties of other objects, or
// activates the viewport of a layout.
#pragma once
#include "core/wintypes.h"
#include "geometry/point.h"

bool pasteIntoCellAt(const OdGePoint3d& point);  // in UCS coordinates; false if no cell is selected there
void openObjectAt(CPoint pixel, OdGePoint3d point);  // both describe the same point; `point` is in UCS coordinates
