#pragma once
#include "editor/coordinates.h"
#include "editor/session.h"

// Call directly after a prompt for a side. If an object snap moved the point onto the object itself, it has no side;
// then returns the actual mouse position. WCS.
inline OdGePoint3d sidePoint(const OdGePoint3d& answer, bool liesOnObject) {
  const auto rawCursor = session().rawCursorUcs();
  return liesOnObject && rawCursor ? kvdbUcs2Wcs(*rawCursor) : answer;
}
