#include "xref/clip_outline.h"

#include "entities/curve.h"
#include "geometry/linear2d.h"

CurveExtent classifyDegenerateCurve(const OdDbCurve& curve) {
  constexpr double nothing = 1e-10;
  OdGeExtents3d box;
  if (curve.getGeomExtents(box) != eOk) return CurveExtent::kUsable;
  const OdGeVector3d size = box.maxPoint - box.minPoint;
  if (size.x < nothing || size.y < nothing) return CurveExtent::kThin;
  double area = 0;
  return curve.getArea(area) == eOk && area < nothing ? CurveExtent::kWithoutArea : CurveExtent::kUsable;
}

bool hasArea(const OdGePoint2dArray& corners) {
  double twice = 0;
  for (size_t i = 0; i < corners.size(); ++i) {
    const OdGePoint2d &a = corners[i], &b = corners[(i + 1) % corners.size()];
    twice += a.x * b.y - b.x * a.y;
  }
  return std::fabs(twice) > 2e-10;
}

bool isPolygonSelfIntersecting(const OdGePoint2dArray& points, bool closed) {
  const size_t count = points.size();
  const auto edge = [&](size_t i) { return OdGeLineSeg2d(points[i], points[(i + 1) % count]); };
  const size_t edges = closed ? count : count - 1;
  OdGePoint2d at;
  for (size_t i = 0; count > 2 && i < edges; ++i) {
    for (size_t j = i + 2; j < edges; ++j) {
      const bool neighbours = closed && i == 0 && j == count - 1;
      if (!neighbours && edge(i).intersectWith(edge(j), at)) return true;
    }
  }
  return false;
}
