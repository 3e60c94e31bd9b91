#include "picture.h"

#include "database/database.h"
#include "editor/document.h"
#include "entities/picture.h"
#include "graphics/image_file.h"

OdString savePicture(const OdString& path) {
  constexpr int width = 1024, height = 768;
  const OdDbObjectId space = curDatabase()->currentSpaceId();
  const Pixels picture = drawPicture(viewOfAll(space, width, height), space, width, height);
  return saveImage(path, picture) ? OdString() : formatText(L"The picture %s can't be written", path);
}
