// The six orthographic views and the coordinate systems that face them.
#pragma once
#include "database/database.h"

struct OrthographicAxes {
  OdGeVector3d x, y;
  OdGeVector3d direction() const { return x.crossProduct(y); }  // towards the viewer
};
const OrthographicAxes* orthographicAxes(OdDb::OrthographicView view);  // null for none
OdDb::OrthographicView orthographicView(const OdGeVector3d& x, const OdGeVector3d& y);
OdDb::OrthographicView orthographicView(const OdGeVector3d& direction);

// Files may hold axes of any length and angle, which would stretch and bend what is drawn by them. Without a plane they
// become those of the world.
void squareAxes(OdGeVector3d& x, OdGeVector3d& y);
