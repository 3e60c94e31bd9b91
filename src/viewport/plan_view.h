// Sets the current view to the plan view of a coordinate system and zooms to the whole drawing.
#pragma once
#include "geometry/matrix.h"

class OdDbUCSTableRecord;

void zoomPlanForSpace(const OdGeMatrix3d& coordinateSystem);  // on the Model tab and in viewports of sheets
void planViewCurrentUcs();
void planViewWorld();
void planViewOfUcsRecord(const OdDbUCSTableRecord* record);  // null: the current UCS

// Width and height of a view that shows the whole box, with the window's aspect ratio. The margin is in units of
// `window`.
OdGePoint2d fitExtentsToView(const OdGeMatrix3d& worldToView, OdGePoint2d window, double margin, const OdGePoint3d& min,
                             const OdGePoint3d& max);
