#include "editor/segment_grips.h"

#include <cmath>

#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "geometry/curve3d.h"

OdArray<OdGePoint3d> middlesOfSegments(const OdDbEntity& entity) {
  const auto* polyline2d = castTo<OdDb2dPolyline>(&entity);
  const auto* polyline3d = castTo<OdDb3dPolyline>(&entity);
  const bool isPlain = castTo<OdDbPolyline>(&entity) || (polyline2d && polyline2d->polyType() == OdDb::k2dSimplePoly) ||
                       (polyline3d && polyline3d->polyType() == OdDb::k3dSimplePoly);
  return isPlain ? dynamic_cast<const SegmentedCurve&>(entity).middlesOfSegments() : OdArray<OdGePoint3d>();
}

// Makes an arc segment pass through this point; its endpoints don't change.
static void bend(OdDbPolyline& polyline, int segment, const OdGePoint3d& middle) {
  OdGePoint2d start, end;
  polyline.getPointAt(segment, start);
  polyline.getPointAt((segment + 1) % polyline.numVerts(), end);
  const OdGePoint2d through = (OdGeMatrix3d::worldToPlane(polyline.normal()) * middle).convert2d();
  const OdGeVector2d back = start - through, on = end - through, chord = end - start;
  if (back.length() < 1e-9 || on.length() < 1e-9) return;
  const double angle = std::acos(std::clamp(back.dotProduct(on) / (back.length() * on.length()), -1.0, 1.0));
  const bool isRight = chord.x * -back.y - chord.y * -back.x < 0;
  polyline.setBulgeAt(segment, (isRight ? 1 : -1) * std::tan((OdaPI - angle) / 2));
}

OdResult moveGrips(OdDbEntity& entity, const OdArray<int>& grips, const OdGeVector3d& offset) {
  const OdArray<OdGePoint3d> middles = middlesOfSegments(entity);
  OdArray<int> vertices, arcs;
  const auto add = [&](int vertex) {
    if (!vertices.contains(vertex)) vertices.append(vertex);
  };
  auto* polyline = castTo<OdDbPolyline>(&entity);
  OdGePoint3dArray points;
  if (!middles.isEmpty()) entity.getGripPoints(points);
  for (int grip : grips) {
    const int segment = gripOfSegment(grip);
    double bulge = 0;
    if (grip >= 0) {
      add(grip);
    } else if (segment >= middles.length()) {
      return eInvalidIndex;
    } else if (polyline && polyline->getBulgeAt(segment, bulge) == eOk && bulge) {
      arcs.append(segment);
    } else {
      add(segment);
      add((segment + 1) % points.length());
    }
  }
  const OdResult result = vertices.isEmpty() ? eOk : entity.moveGripPointsAt(vertices, offset);
  for (int segment : arcs) bend(*polyline, segment, middles[segment] + offset);
  return result;
}
