// Changes what the viewport at work shows, without turning the view.
#pragma once
#include "core/result.h"
#include "geometry/point.h"

class OdDbEntity;

// Says so when the view of the viewport at work is locked: then it must stay.
bool refusesLockedView();

// Windows on a sheet and in its viewports always have one. A scale or a height is kept as it was given.
enum class Margin { kNone, kSmall };
HostStatus setViewHeightAt(double height, OdGePoint2d center, Margin margin = Margin::kNone);  // display coordinates
HostStatus zoomToWindow(OdGePoint2d corner, OdGePoint2d other, Margin margin);
HostStatus zoomToWindow(const OdGePoint3d& corner, const OdGePoint3d& other);  // UCS, as they show on the screen
HostStatus zoomToBox(const OdGeExtents3d& box);                                // WCS
// Display coordinates with their depth: all of them come into sight.
HostStatus zoomToPoints(const OdGePoint3dArray& points, Margin margin = Margin::kSmall);
OdGePoint3dArray cornersInDisplay(const OdGeExtents3d& box);  // WCS
OdGePoint3dArray cornersInDisplay(const OdDbEntity& entity);
OdGePoint3dArray cornersOfThawed();  // around what lies on no frozen layer
HostStatus zoomExtents();            // of all that is drawn, else the limits
void zoomExtentsQuietly();           // as a ZOOM of its own, with its place in the history
OdGeExtents3d drawingLimits();

OdGePoint2d inDisplay(const OdGePoint3d& ucs);
