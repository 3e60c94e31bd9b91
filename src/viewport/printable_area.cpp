#include "viewport/printable_area.h"

#include "database/database.h"
#include "database/layout.h"
#include "editor/document.h"

HostStatus getLayoutPrintableArea(LayoutArea& area) {
  const OdDbDatabase* database = curDatabase();
  const auto layout = open<OdDbLayout>(database ? database->currentLayoutId() : OdDbObjectId());
  if (!layout) return RTERROR;
  area = printableAreaOf(*layout);
  if (area.width > 0 && area.height > 0) return RTNORM;
  // No paper size has been chosen: use the limits.
  const OdDbLayout::Space& space = layout->space();
  const OdGePoint2d low = space.limitsMin, high = space.limitsMax;
  area = {high.x - low.x, high.y - low.y, OdGePoint3d(lerp(low, high, 0.5))};
  return RTNORM;
}
