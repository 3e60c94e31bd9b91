#include "services/page_output.h"

#include "core/path.h"
#include "database/database.h"
#include "database/layout.h"
#include "editor/document.h"
#include "entities/picture.h"
#include "graphics/canvas.h"
#include "services/printable_area.h"

struct Page {
  OdGePoint3d corner;                       // lower left, in the space
  double width = 297, height = 210;         // millimetres
  std::optional<double> unitsInMillimetre;  // none: all of the space fits
};

// A sheet keeps the size of its paper, or of its limits while it has none. The model fills an A4 page.
static Page pageOf(const OdDbLayout& layout) {
  if (layout.modelType()) return {};
  const OdDbPlotSettings::Settings& s = layout.settings();
  const double unit = unitsPerMillimetre(layout);
  if (s.paperWidth > 0 && s.paperHeight > 0) {
    // The paper is turned below the sheet.
    const double margins[] = {s.marginLeft, s.marginBottom, s.marginRight, s.marginTop};
    const int turns = s.rotation & 3;
    const SheetArea area = printableAreaOf(layout);
    const OdGeVector3d away(area.width / 2 + margins[turns] * unit, area.height / 2 + margins[(turns + 1) % 4] * unit,
                            0);
    return {area.center - away, turns % 2 ? s.paperHeight : s.paperWidth, turns % 2 ? s.paperWidth : s.paperHeight,
            unit};
  }
  const OdGePoint2d min = layout.space().limitsMin, max = layout.space().limitsMax;
  if (max.x <= min.x || max.y <= min.y) return {};
  return {OdGePoint3d(min), (max.x - min.x) / unit, (max.y - min.y) / unit, unit};
}

bool writePage(std::wstring_view path) {
  const auto layout = open<OdDbLayout>(curDatabase()->currentLayoutId());  // also while one works in a viewport of it
  const OdDbObjectId space = layout->getBlockTableRecordId();
  const bool isPdf = equalNoCase(fileExtension(path), L".pdf");
  constexpr double pointsPerMillimetre = 72 / 25.4;
  const Page page = pageOf(*layout);
  const int width = int(std::ceil(page.width * pointsPerMillimetre));
  const int height = int(std::ceil(page.height * pointsPerMillimetre));
  OdGsView view = viewOfAll(space, width, height);
  if (page.unitsInMillimetre) {
    const double unitsInPoint = *page.unitsInMillimetre / pointsPerMillimetre;
    view.zoomExtents(page.corner, page.corner + OdGeVector3d(width, height, 0) * unitsInPoint, 1);
  }

  const std::string file = nativePath(path);
  const auto canvas = isPdf ? Canvas::pdf(file, width, height) : Canvas::eps(file, width, height);
  PictureOptions onPaper;
  onPaper.background = 0xFFFFFFFF;
  onPaper.pixelsPerMillimetre = pointsPerMillimetre;
  onPaper.lineWeights = layout->settings().flags & OdDbPlotSettings::kPrintLineweights;
  onPaper.thinnestLine = 0.1 * pointsPerMillimetre;
  drawBlock(*canvas, view, space, onPaper);
  return canvas->finish();
}
