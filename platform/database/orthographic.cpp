#include "database/orthographic.h"

static const OrthographicAxes axes[] = {
    {{1, 0, 0}, {0, 1, 0}},   // top
    {{-1, 0, 0}, {0, 1, 0}},  // bottom
    {{1, 0, 0}, {0, 0, 1}},   // front
    {{-1, 0, 0}, {0, 0, 1}},  // back
    {{0, -1, 0}, {0, 0, 1}},  // left
    {{0, 1, 0}, {0, 0, 1}},   // right
};

const OrthographicAxes* orthographicAxes(OdDb::OrthographicView view) {
  return view >= OdDb::kTopView && view <= OdDb::kRightView ? &axes[view - 1] : nullptr;
}

OdDb::OrthographicView orthographicView(const OdGeVector3d& x, const OdGeVector3d& y) {
  for (int i = 0; i < 6; ++i) {
    if (x.isEqualTo(axes[i].x) && y.isEqualTo(axes[i].y)) return OdDb::OrthographicView(i + 1);
  }
  return OdDb::kNonOrthoView;
}

OdDb::OrthographicView orthographicView(const OdGeVector3d& direction) {
  for (int i = 0; i < 6; ++i) {
    if (direction.isCodirectionalTo(axes[i].direction())) return OdDb::OrthographicView(i + 1);
  }
  return OdDb::kNonOrthoView;
}

void squareAxes(OdGeVector3d& x, OdGeVector3d& y) {
  const OdGeVector3d right = x.normal(), up = right.crossProduct(y).normal().crossProduct(right);
  if (up.isZeroLength()) {
    x = OdGeVector3d::kXAxis;
    y = OdGeVector3d::kYAxis;
  } else if (right != x || up != y) {  // valid axes aren't changed by repeated saving
    x = right;
    y = up;
  }
}
