#include "services/printable_area.h"

#include "database/layout.h"

static double paperUnit(const OdDbLayout& layout) { return layout.plotPaperUnits() == 0 ? 25.4 : 1; }  // millimetres

LayoutArea printableAreaOf(const OdDbLayout& layout) {
  const OdDbPlotSettings::Settings& s = layout.settings();
  double width = s.paperWidth - s.marginLeft - s.marginRight, height = s.paperHeight - s.marginBottom - s.marginTop;
  double originX = s.origin.x, originY = s.origin.y;
  if (s.rotation % 2) {
    std::swap(width, height);
    std::swap(originX, originY);
  }
  const double unit = layout.unitsPerMillimetre();
  const OdGePoint2d image = s.imageOrigin;
  return {width * unit,
          height * unit,
          {(width / 2 - originX) * unit - image.x / paperUnit(layout),
           (height / 2 - originY) * unit - image.y / paperUnit(layout), 0}};
}
