#include "drag/markers.h"

#include "editor/coordinates.h"
#include "editor/screen_strokes.h"
#include "geometry/matrix.h"

void drawVertexCrossMarker(const OdGePoint3d& point) {
  constexpr double arm = 1 / 50.0;
  drawScreenStroke(kvdbUcs2Wcs(point), {-arm, arm}, {arm, -arm});
  drawScreenStroke(kvdbUcs2Wcs(point), {-arm, -arm}, {arm, arm});
}

void drawDirectionArrowMarker(const OdGePoint3d& point, const OdGeVector3d& direction) {
  const OdGeVector2d seen = (lmutads::getCurViewWcs2DcsMatrix() * kvdbUcs2Wcs(direction)).convert2d().normal();
  if (seen.isZeroLength()) return;  // the direction points at the viewer
  const OdGePoint3d center = kvdbUcs2Wcs(point);
  constexpr double half = 1 / 16.0;
  const OdGeVector2d tip = seen * half;
  drawScreenStroke(center, -tip, tip);
  for (double turn : {OdaPI / 6, -OdaPI / 6}) {
    drawScreenStroke(center, tip - OdGeVector2d(seen).rotateBy(turn) * (half / 3), tip);
  }
}
