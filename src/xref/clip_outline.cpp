#include "xref/clip_outline.h"

#include "entities/curve.h"
#include "geometry/edge_tree.h"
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
  const int count = points.length(), edges = closed ? count : count - 1;
  const auto edge = [&](int i) { return OdGeLineSeg2d(points[i], points[(i + 1) % count]); };
  const OdGeVector2d margin = OdGeVector2d(1, 1) * OdGeContext::gTol.equalPoint();
  std::vector<EdgeTree::Entry> boxes;
  for (int i = 0; i < edges; ++i) {
    OdGeExtents2d box;
    box.addPoint(edge(i).startPoint());
    box.addPoint(edge(i).endPoint());
    boxes.push_back({{box.minPoint - margin, box.maxPoint + margin}, i});
  }
  const EdgeTree tree(boxes);
  bool doMeet = false;
  for (int i = 0; i < edges && !doMeet; ++i) {
    tree.visit(boxes[size_t(i)].box, [&](int j) {
      const bool areNeighbours = j < i + 2 || (closed && i == 0 && j == count - 1);
      OdGePoint2d at;
      doMeet = doMeet || (!areNeighbours && edge(i).intersectWith(edge(j), at));
    });
  }
  return doMeet;
}
