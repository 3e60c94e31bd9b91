#include "services/metafile_output.h"

#include "core/path.h"
#include "core/user_break.h"
#include "editor/views.h"
#include "entities/drawing_context.h"
#include "entities/entity.h"
#include "entities/picture.h"
#include "entities/viewport.h"
#include "graphics/renderer.h"

bool kvdbWmfOut(std::wstring_view path, const std::vector<const OdDbEntity*>& entities) {
  const OdGsView view = currentGsView();
  const auto canvas = Canvas::metafile(nativePath(path), view.width(), view.height());
  const OdGiContextForDbDatabase context(entities.empty() ? nullptr : entities[0]->database());
  PictureOptions options;
  options.background = 0xFFFFFFFF;
  for (const OdDbEntity* entity : entities) {
    if (const auto* viewport = castTo<OdDbViewport>(entity)) drawThroughViewport(*canvas, view, *viewport, options);
  }
  Renderer renderer(*canvas, view, options, &context);
  for (const OdDbEntity* entity : entities) renderer.draw(entity);
  return !isEscTyped() && canvas->finish();
}
