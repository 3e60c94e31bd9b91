#include "services/metafile_output.h"

#include "core/long_work.h"
#include "core/path.h"
#include "core/user_break.h"
#include "editor/views.h"
#include "entities/drawing_context.h"
#include "entities/drawing_task.h"
#include "entities/entity.h"
#include "entities/picture.h"
#include "entities/resumable_loop.h"
#include "entities/viewport.h"

bool kvdbWmfOut(std::wstring_view path, const std::vector<const OdDbEntity*>& entities) {
  const OdGsView view = currentGsView();
  const auto canvas = Canvas::metafile(nativePath(path), view.width(), view.height());
  const OdGiContextForDbDatabase context(entities.empty() ? nullptr : entities[0]->database());
  PictureOptions options;
  options.background = 0xFFFFFFFF;
  options.thinnestLine = 0.1 * options.pixelsPerMillimetre;
  for (const OdDbEntity* entity : entities) {
    if (const auto* viewport = castTo<OdDbViewport>(entity)) drawThroughViewport(*canvas, view, *viewport, options);
  }
  GradualRenderer renderer(*canvas, view, options, &context);
  constexpr double slice = 100;  // milliseconds
  LongWork work;
  for (const OdDbEntity* entity : entities) {
    DrawingPosition place;
    while (!work.isCancelled() && !renderer.drawMore(*entity, place, DrawingTask::after(slice))) {
    }
  }
  return !isEscTyped() && canvas->finish();
}
