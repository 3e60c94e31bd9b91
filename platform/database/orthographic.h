// The six orthographic views and the axes of their coordinate systems.
#pragma once
#include "database/database.h"

struct OrthographicAxes {
  OdGeVector3d x, y;
  OdGeVector3d direction() const { return x.crossProduct(y); }  // towards the viewer
};
const OrthographicAxes* orthographicAxes(OdDb::OrthographicView view);  // null for kNonOrthoView
OdDb::OrthographicView orthographicView(const OdGeVector3d& x, const OdGeVector3d& y);
OdDb::OrthographicView orthographicView(const OdGeVector3d& direction);

// Makes two axes perpendicular unit vectors. Files may contain others, which would distort geometry. If they are
// parallel or zero, the world axes are used.
void squareAxes(OdGeVector3d& x, OdGeVector3d& y);
