#include "picture.h"

#include <cmath>

#include "core/path.h"
#include "database/database.h"
#include "database/layout.h"
#include "editor/document.h"
#include "entities/picture.h"
#include "graphics/image_file.h"
#include "output_file.h"

static bool saveImageOf(OdDbObjectId space, const OdString& path) {
  constexpr int width = 1024, height = 768;
  return saveImage(path, drawPicture(viewOfAll(space, width, height), space, width, height));
}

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

static bool savePageOf(OdDbObjectId space, const OdString& path, bool isPdf) {
  constexpr double pointsPerMillimetre = 72 / 25.4;
  const std::optional<Page> sheet = pageOfSheet();
  const int width = int(std::ceil((sheet ? sheet->width : 297) * pointsPerMillimetre));
  const int height = int(std::ceil((sheet ? sheet->height : 210) * pointsPerMillimetre));
  OdGsView view = viewOfAll(space, width, height);
  if (sheet) {
    const OdGeVector3d size(width / pointsPerMillimetre, height / pointsPerMillimetre, 0);
    view.zoomExtents(sheet->corner, sheet->corner + size, 1);
  }

  const std::string file = nativePath(absolutePath(path));
  const auto canvas = isPdf ? Canvas::pdf(file, width, height) : Canvas::eps(file, width, height);
  PictureOptions onPaper;
  onPaper.background = 0xFFFFFFFF;
  onPaper.pixelsPerMillimetre = pointsPerMillimetre;
  drawBlock(*canvas, view, space, onPaper);
  return canvas->finish();
}

OdString problemWithPictureName(const OdString& path) {
  return problemWithOutput(path, L".png .jpg .jpeg .bmp .tif .tiff .pdf .eps");
}

OdString savePicture(const OdString& path) {
  const OdString problem = problemWithPictureName(path);
  if (!problem.empty()) return problem;
  const OdDbObjectId space = curDatabase()->currentSpaceId();
  const OdString form = fileExtension(path).lower();
  const bool isPage = form == L".pdf" || form == L".eps";
  const bool saved = isPage ? savePageOf(space, path, form == L".pdf") : saveImageOf(space, path);
  return saved ? OdString() : writingFailed(path);
}
