// Pans and zooms the current viewport without changing the view direction.
#pragma once
#include "core/result.h"
#include "geometry/point.h"

class OdDbEntity;

// Returns true after printing a message if the view of the current viewport is locked.
bool refusesLockedView();

// kSmall adds a few pixels around the content. Not for scales and heights that the user has entered.
enum class Margin { kNone, kSmall };
HostStatus setViewHeightAt(double height, OdGePoint2d center, Margin margin = Margin::kNone);  // in display coordinates
HostStatus zoomToWindow(OdGePoint2d corner, OdGePoint2d other, Margin margin);
// UCS points; zooms to what is visible between them.
HostStatus zoomToWindow(const OdGePoint3d& corner, const OdGePoint3d& other);
HostStatus zoomToBox(const OdGeExtents3d& box);  // WCS
// Makes all points visible. Display coordinates including depth.
HostStatus zoomToPoints(const OdGePoint3dArray& points, Margin margin = Margin::kSmall);
OdGePoint3dArray cornersInDisplay(const OdGeExtents3d& box);  // WCS
OdGePoint3dArray cornersInDisplay(const OdDbEntity& entity);
OdGePoint3dArray cornersOfThawed();  // corners of the bounding box, without frozen layers
HostStatus zoomExtents();            // to everything visible; to the limits if the drawing is empty
void zoomExtentsQuietly();           // like a separate ZOOM command, with its own entry in the view history
OdGeExtents3d drawingLimits();

OdGePoint2d inDisplay(const OdGePoint3d& ucs);
