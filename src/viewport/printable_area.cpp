#include "viewport/printable_area.h"

#include "database/database.h"
#include "database/layout.h"
#include "editor/document.h"

static constexpr double inch = 25.4;  // millimetres

SheetArea printableAreaOf(const OdDbLayout& layout) {
  const OdDbPlotSettings::Settings& s = layout.settings();
  double width = s.paperWidth - s.marginLeft - s.marginRight, height = s.paperHeight - s.marginBottom - s.marginTop;
  double originX = s.origin.x, originY = s.origin.y;
  if (s.rotation % 2) std::swap(width, height), std::swap(originX, originY);
  const double scale = s.scaleNumerator > 0 && s.scaleDenominator > 0 ? s.scaleDenominator / s.scaleNumerator : 1;
  const double unit = scale / (s.paperUnits == 0 ? inch : 1);
  const OdGePoint2d image = s.imageOrigin;
  return {width * unit,
          height * unit,
          {(width / 2 - originX) * unit - image.x / (s.paperUnits == 0 ? inch : 1),
           (height / 2 - originY) * unit - image.y / (s.paperUnits == 0 ? inch : 1), 0}};
}

HostStatus getLayoutPrintableArea(SheetArea& area) {
  const OdDbDatabase* database = curDatabase();
  const auto layout = open<OdDbLayout>(database ? database->currentLayoutId() : OdDbObjectId());
  if (!layout) return RTERROR;
  area = printableAreaOf(*layout);
  if (area.width > 0 && area.height > 0) return RTNORM;
  // No paper was ever chosen: the limits stand for it.
  const OdDbLayout::Space& space = layout->space();
  const OdGePoint2d low = space.limitsMin, high = space.limitsMax;
  area = {high.x - low.x, high.y - low.y, OdGePoint3d(lerp(low, high, 0.5))};
  return RTNORM;
}
