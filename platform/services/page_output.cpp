#include "services/page_output.h"

#include "core/path.h"
#include "database/database.h"
#include "database/layout.h"
#include "editor/document.h"
#include "entities/picture.h"
#include "entities/spatial_index.h"
#include "graphics/canvas.h"
#include "services/printable_area.h"

struct Page {
  OdGePoint3d corner;                       // lower left, in the space
  double width = 297, height = 210;         // millimetres
  std::optional<double> unitsInMillimetre;  // none: all of the space fits
};

// What is printed of a sheet that isn't laid onto its paper as it is.
static OdGeExtents3d plottedPart(const OdDbLayout& layout) {
  const OdDbPlotSettings::Settings& s = layout.settings();
  const OdDbLayout::Space space = layout.space();
  switch (s.plotType) {
    case 1:
      return extentsOf(layout.getBlockTableRecordId());
    case 2:
      return {OdGePoint3d(space.limitsMin), OdGePoint3d(space.limitsMax)};
    case 4:
      return {OdGePoint3d(s.windowMin), OdGePoint3d(s.windowMax)};
    default:
      return {};
  }
}

static Page pageWithPaper(const OdDbLayout& layout) {
  const OdDbPlotSettings::Settings& s = layout.settings();
  const int turns = s.rotation & 3;  // of the paper below the sheet
  const double margins[] = {s.marginLeft, s.marginBottom, s.marginRight, s.marginTop};
  const OdGeVector3d margin(margins[turns], margins[(turns + 1) % 4], 0);
  Page page{{}, s.paperWidth, s.paperHeight, unitsPerMillimetre(layout)};
  if (turns % 2) std::swap(page.width, page.height);
  double& unit = *page.unitsInMillimetre;
  const SheetArea area = printableAreaOf(layout);
  const OdGeVector3d room(area.width / unit, area.height / unit, 0);
  const OdGeExtents3d part = plottedPart(layout);
  const OdGeVector3d size = part.isValid() ? part.maxPoint - part.minPoint : OdGeVector3d();
  if (!(size.x > 0 || size.y > 0)) {
    page.corner = area.center - (room / 2 + margin) * unit;
    return page;
  }
  const bool fits = s.flags & OdDbPlotSettings::kUseStandardScale && s.standardScale == 0;
  if (fits && room.x > 0 && room.y > 0) unit = std::max(size.x / room.x, size.y / room.y);
  OdGeVector3d away(s.origin.x, s.origin.y, 0);
  if (turns % 2) std::swap(away.x, away.y);
  if (s.flags & OdDbPlotSettings::kPlotCentered) away = (room - size / unit) / 2;
  page.corner = part.minPoint - (away + margin) * unit;
  return page;
}

// A sheet keeps the size of its paper, or of its limits while it has none. The model fills an A4 page.
static Page pageOf(const OdDbLayout& layout) {
  if (layout.modelType()) return {};
  if (layout.settings().paperWidth > 0 && layout.settings().paperHeight > 0) return pageWithPaper(layout);
  const OdGePoint2d min = layout.space().limitsMin, max = layout.space().limitsMax;
  if (max.x <= min.x || max.y <= min.y) return {};
  const double unit = unitsPerMillimetre(layout);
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
