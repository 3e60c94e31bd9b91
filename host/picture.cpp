#include "picture.h"

#include "core/missing_files.h"
#include "core/path.h"
#include "core/writing_failed.h"
#include "database/database.h"
#include "editor/document.h"
#include "editor/screen_picture.h"
#include "entities/picture.h"
#include "graphics/image_file.h"
#include "plot/page_output.h"

static bool saveImageOf(OdDbObjectId space, const OdString& path) {
  constexpr int width = 1024, height = 768;
  takeMissingFiles();  // discard files that the window recorded as missing
  PictureOptions options;
  options.background = spaceOnScreen().options.background;  // layouts are white
  const auto picture = drawPicture(viewOfAll(space, width, height), space, width, height, options);
  printMissingParts(path);
  return saveImage(path, picture);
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
  const bool saved = isPage ? writePage(absolutePath(path)) : saveImageOf(space, path);
  return saved ? OdString() : writingFailed(path);
}
