#include "inquiry/picked_regions.h"

#include "boundary/picked_loops.h"
#include "core/translation.h"
#include "editor/coordinates.h"
#include "editor/picking.h"
#include "editor/refusal.h"
#include "solids/region.h"

std::unique_ptr<OdDbRegion> regionAround(const OdGePoint3d& point, const OdString& noBoundary,
                                         OdDbObjectIdArray* loopObjects) {
  if (viewportAround(point)) {
    refuse(Text{0, L"\nThe point is in a viewport. To measure the model, activate the viewport first (MSPACE)."});
    return nullptr;
  }
  const OdGeVector3d normal = ucsNormalVector();
  CKvHatchLoopBuilder builder(false);
  OdArray<std::unique_ptr<OdDbRegion>> regions;
  OdDbObjectIdArray outlines;
  if (builder.pickBoundaryPoint(point, normal, outlines) == HatchPick::kDone) {
    for (const auto& loop : builder.derivedLoops())
      if (loopObjects) loopObjects->append(loop->boundaryIds);
    for (OdDbObjectId id : builder.createBoundaryObjects(normal, getUcsPlaneElevation(), false, true, false)) {
      const auto region = open<OdDbRegion>(id, OdDb::kForWrite, kOpenOnLockedLayer);
      if (!region) continue;
      regions.append(cloneOf(*region));
      region->erase();
    }
  }
  const auto areaOf = [](const auto& region) {
    double area = 0;
    region->getArea(area);
    return area;
  };
  const auto outline = std::ranges::max_element(regions, {}, areaOf);
  if (outline == regions.end()) {
    refuse(noBoundary);
    return nullptr;
  }
  std::unique_ptr<OdDbRegion> whole = std::move(*outline);
  regions.erase(outline);
  std::vector<OdDbRegion*> islands;
  for (const auto& island : regions) islands.push_back(island.get());
  const auto holes = together(islands, *whole);
  if (holes) whole->booleanOper(OdDb::kBoolSubtract, *holes);
  return whole;
}
