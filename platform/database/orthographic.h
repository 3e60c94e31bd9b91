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
