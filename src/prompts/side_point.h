#pragma once
#include "editor/coordinates.h"
#include "editor/session.h"

// Right after a prompt for a side: the point, or the mouse itself where a snap led it onto the object that is in
// question, which has no side. WCS.
inline OdGePoint3d sidePoint(const OdGePoint3d& answer, bool liesOnObject) {
  const auto hand = session().handThere();
  return liesOnObject && hand ? kvdbUcs2Wcs(*hand) : answer;
}
