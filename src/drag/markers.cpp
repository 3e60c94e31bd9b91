#include "drag/markers.h"

#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/output.h"

// Between points of the screen's plane.
static void drawStroke(const OdGeMatrix3d& toWorld, const OdGePoint3d& from, const OdGePoint3d& to) {
  kvedGrDraw(kvdbWcs2Ucs(toWorld * from), kvdbWcs2Ucs(toWorld * to), -1);
}

void drawVertexCrossMarker(const OdGePoint3d& point) {
  const OdGeMatrix3d toScreen = lmutads::getCurViewWcs2DcsMatrix(), toWorld = toScreen.inverse();
  const OdGePoint3d center = toScreen * kvdbUcs2Wcs(point);
  const double arm = realVariable(L"VIEWSIZE") / 50;
  drawStroke(toWorld, center + OdGeVector3d(-arm, arm, 0), center + OdGeVector3d(arm, -arm, 0));
  drawStroke(toWorld, center + OdGeVector3d(-arm, -arm, 0), center + OdGeVector3d(arm, arm, 0));
}

void drawDirectionArrowMarker(const OdGePoint3d& point, const OdGeVector3d& direction) {
  const OdGeMatrix3d toScreen = lmutads::getCurViewWcs2DcsMatrix(), toWorld = toScreen.inverse();
  const OdGeVector3d way = OdGeVector3d((toScreen * kvdbUcs2Wcs(direction)).convert2d()).normal();
  if (way.isZeroLength()) return;  // straight toward the viewer
  const OdGePoint3d center = (toScreen * kvdbUcs2Wcs(point)).convert2d();
  const double length = realVariable(L"VIEWSIZE") / 8;
  const OdGePoint3d tip = center + way * (length / 2);
  drawStroke(toWorld, center - way * (length / 2), tip);
  for (double turn : {OdaPI / 6, -OdaPI / 6}) {
    drawStroke(toWorld, tip - OdGeVector3d(way).rotateBy(turn, OdGeVector3d::kZAxis) * (length / 6), tip);
  }
}
