/*
 * Splits a body at a plane, and turns the loops of a planar area into a hatch. Both are building
 * blocks for sections and work independently of each other.
 */
#include "solids/section_cut.h"

#include <cmath>

bool partBody(const BodyShape& body, const OdGePlane& plane, BodyShape& front, BodyShape& back) {
  front = back = nullptr;
  const OdGeExtents3d box = modeller().extents(body);
  const OdGeVector3d half = (box.maxPoint - box.minPoint) / 2, normal = plane.normal();
  // Half the extent of the box along the normal. If its centre is farther from the plane than
  // that, slicing is skipped: with a reach of 1 and a centre 5 ahead, the whole body becomes
  // `front`.
  const double reach = std::abs(half.x * normal.x) + std::abs(half.y * normal.y) + std::abs(half.z * normal.z);
  const double ahead = (box.center() - plane.pointOnPlane()).dotProduct(normal);
  const bool passesBy = box.isValid() && std::abs(ahead) > reach;
  if (!passesBy && !modeller().slice(body, plane, front, back)) return false;
  if (!front && !back) (ahead > 0 ? front : back) = body;
  return true;
}

std::unique_ptr<OdDbHatch> hatchOver(const OdDbRegion& area, const OdGeVector3d& normal) {
  OdGePlane plane;
  OdGeExtents3d box;
  if (area.getPlane(plane) != eOk || area.getGeomExtents(box) != eOk) return nullptr;
  // Curves are flattened in proportion to the size of the area: a diagonal of 100 allows a
  // deviation of 0.01.
  const double deviation = 1e-4 * (box.maxPoint - box.minPoint).length();
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(normal);
  auto hatch = std::make_unique<OdDbHatch>();
  hatch->setNormal(normal);
  hatch->setElevation((toPlane * plane.pointOnPlane()).z);
  for (const OdDbRegion::Loop& loop : area.loops()) {
    OdGePoint2dArray outline;
    for (const OdDbRegion::Edge& edge : loop) {
      const OdGeInterval range = edge->getInterval();
      OdGePoint3dArray points;
      edge->getSamplePoints(range.lowerBound(), range.upperBound(), deviation, points);
      if (!points.empty()) points.pop_back();  // the next edge starts there
      for (const OdGePoint3d& point : points) outline.push_back((toPlane * point).convert2d());
    }
    // Fewer than three points enclose nothing.
    if (outline.size() > 2) hatch->appendLoop(OdDbHatch::kPolyline, outline, {});
  }
  return hatch;
}
