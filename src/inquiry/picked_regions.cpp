#include "inquiry/picked_regions.h"

#include "boundary/picked_loops.h"
#include "editor/coordinates.h"
#include "solids/region.h"

OdArray<std::unique_ptr<OdDbRegion>> regionsAround(const OdGePoint3d& point, OdDbObjectIdArray* loopObjects) {
  const OdGeVector3d normal = ucsNormalVector();
  CKvHatchLoopBuilder builder(false);
  OdArray<std::unique_ptr<OdDbRegion>> regions;
  OdDbObjectIdArray outlines;
  if (builder.pickBoundaryPoint(point, normal, outlines) != HatchPick::kDone) return regions;
  for (const auto& loop : builder.derivedLoops())
    if (loopObjects) loopObjects->append(loop->boundaryIds);
  for (OdDbObjectId id : builder.createBoundaryObjects(normal, getUcsPlaneElevation(), false, true, false)) {
    const auto region = open<OdDbRegion>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!region) continue;
    regions.append(cloneOf(*region));
    region->erase();
  }
  const auto areaOf = [](const auto& region) {
    double area = 0;
    region->getArea(area);
    return area;
  };
  const auto outline = std::max_element(regions.begin(), regions.end(),
                                        [&](const auto& a, const auto& b) { return areaOf(a) < areaOf(b); });
  if (outline != regions.end()) std::iter_swap(regions.begin(), outline);
  return regions;
}
