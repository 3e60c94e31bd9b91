/*
 * Samples a curve into short chords and projects them to a 2D polygon in picture coordinates,
 * without equal neighbours.
 */
#include "images/curve_outline.h"

#include "entities/curve.h"
#include "geometry/curve3d.h"

OdGePoint2dArray outlineAlong(const OdDbCurve& curve, const OdGeMatrix3d& toPicture) {
  OdGePoint2dArray outline;
  const auto shape = curve.getGeCurve();
  OdGeExtents3d box;
  if (!shape || curve.getGeomExtents(box) != eOk) return outline;
  const OdGeInterval range = shape->getInterval();
  OdGePoint3dArray points;
  // The tolerance grows with the curve: a box diagonal of 100 gives 0.05. The floor keeps it
  // positive for a curve without size.
  shape->getSamplePoints(range.lowerBound(), range.upperBound(),
                         std::max(1e-9, (box.maxPoint - box.minPoint).length() / 2000), points);
  for (const OdGePoint3d& point : points) {
    const OdGePoint2d inPicture = (toPicture * point).convert2d();
    if (outline.isEmpty() || !inPicture.isEqualTo(outline.last())) outline.append(inPicture);
  }
  if (outline.length() > 1 && outline.first().isEqualTo(outline.last())) outline.pop_back();
  return outline;
}
