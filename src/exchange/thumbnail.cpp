#include "exchange/thumbnail.h"

#include "core/variables.h"
#include "database/database.h"
#include "entities/previews.h"
#include "graphics/pixels.h"

void setThumbnailFromView(OdDbDatabase& drawing) {
  constexpr double longest = 256;
  OdGePoint2d screen(longest, 188);
  lmutads::getVar(L"SCREENSIZE", screen);
  const double scale = longest / std::max({screen.x, screen.y, 1.0});
  const int width = std::max(int(screen.x * scale), 64), height = std::max(int(screen.y * scale), 64);
  if (const HBITMAP picture = previewOf(drawing, width, height))
    drawing.setThumbnailBitmap(packedFromPicture(*picture));
}
