// The current view looks straight down on a coordinate system, with the whole drawing in sight.
#pragma once
#include "geometry/matrix.h"

class OdDbUCSTableRecord;

void zoomPlanForSpace(const OdGeMatrix3d& coordinateSystem);  // in the model tab and in the viewports of sheets
void planViewCurrentUcs();
void planViewWorld();
void planViewOfUcsRecord(const OdDbUCSTableRecord* record);  // null: the current UCS

// The width and height of a view that shows a box, with the proportions of its window and a margin in units of it.
OdGePoint2d fitExtentsToView(const OdGeMatrix3d& worldToView, OdGePoint2d window, double margin, const OdGePoint3d& min,
                             const OdGePoint3d& max);
