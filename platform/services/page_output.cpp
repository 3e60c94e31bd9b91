#include "services/page_output.h"

#include "core/path.h"
#include "database/database.h"
#include "database/layout.h"
#include "editor/document.h"
#include "entities/picture.h"
#include "graphics/canvas.h"

struct Page {
  OdGePoint3d corner;            // lower left, in the space
  double width = 0, height = 0;  // millimetres
};

// A sheet keeps the size of its paper, or of its limits while it has none. Everything else fills an A4 page.
static std::optional<Page> pageOfSheet() {
  const auto layout = open<OdDbLayout>(curDatabase()->currentLayoutId());
  if (!layout || layout->modelType()) return {};
  double width, height, left, bottom, right, top;
  layout->getPlotPaperSize(width, height);
  layout->getPlotPaperMargins(left, bottom, right, top);
  if (layout->plotRotation() % 2) std::swap(width, height);
  if (width > 0 && height > 0) return Page{{-left, -bottom, 0}, width, height};
  const OdGePoint2d min = layout->space().limitsMin, max = layout->space().limitsMax;
  if (max.x <= min.x || max.y <= min.y) return {};
  return Page{OdGePoint3d(min), max.x - min.x, max.y - min.y};
}

bool writePage(std::wstring_view path) {
  const OdDbObjectId space = curDatabase()->currentSpaceId();
  const bool isPdf = equalNoCase(fileExtension(path), L".pdf");
  constexpr double pointsPerMillimetre = 72 / 25.4;
  const std::optional<Page> sheet = pageOfSheet();
  const int width = int(std::ceil((sheet ? sheet->width : 297) * pointsPerMillimetre));
  const int height = int(std::ceil((sheet ? sheet->height : 210) * pointsPerMillimetre));
  OdGsView view = viewOfAll(space, width, height);
  if (sheet) {
    const OdGeVector3d size(width / pointsPerMillimetre, height / pointsPerMillimetre, 0);
    view.zoomExtents(sheet->corner, sheet->corner + size, 1);
  }

  const std::string file = nativePath(path);
  const auto canvas = isPdf ? Canvas::pdf(file, width, height) : Canvas::eps(file, width, height);
  PictureOptions onPaper;
  onPaper.background = 0xFFFFFFFF;
  onPaper.pixelsPerMillimetre = pointsPerMillimetre;
  drawBlock(*canvas, view, space, onPaper);
  return canvas->finish();
}
