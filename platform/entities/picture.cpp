#include "entities/picture.h"

#include "database/database.h"
#include "entities/display.h"
#include "entities/drawing_context.h"
#include "entities/entity.h"
#include "entities/spatial_index.h"

static PictureOptions on(uint32_t background) {
  PictureOptions options;
  options.background = background;
  return options;
}

static OdDbDatabase* drawingOf(const OdArray<const OdGiDrawable*>& drawables) {
  for (const OdGiDrawable* drawable : drawables) {
    auto* object = castTo<OdDbObject>(static_cast<const OdRxObject*>(drawable));
    if (object && object->database()) return object->database();
  }
  return workingDatabase();
}

Pixels drawPicture(const OdGsView& view, const OdArray<const OdGiDrawable*>& drawables, int width, int height,
                   uint32_t background) {
  Pixels pixels(width, height, background);
  OdGsView sized = view;
  sized.setSize(width, height);
  OdGiContextForDbDatabase context(drawingOf(drawables), view.viewportId());
  Canvas canvas(pixels);
  Renderer renderer(canvas, sized, on(background), &context);
  for (const OdGiDrawable* drawable : drawables) renderer.draw(drawable);
  canvas.finish();
  return pixels;
}

// Back to front, what the view can show.
static OdDbObjectIdArray visibleEntities(OdDbObjectId block, const OdGsView& view) {
  double width = view.fieldWidth() / 2 + 64 * view.pixelSize(), height = view.fieldHeight() / 2 + 64 * view.pixelSize();
  // A square pixel may show more than the field asks for.
  width = std::max(width, view.width() * view.pixelSize() / 2),
  height = std::max(height, view.height() * view.pixelSize() / 2);
  ViewPrism all{view.viewingMatrix(), {{-width, -height}, {width, -height}, {width, height}, {-width, height}}};
  return drawOrder(block, all);
}

static void drawEntity(Renderer& renderer, const OdDbEntity& entity) {
  const auto& parts = highlightedParts(entity.objectId());
  for (const OdDbFullSubentPath& part : parts) {
    OdArray<int> markers;
    if (!part.isNull()) entity.getGsMarkersAtSubentPath(part, markers);
    renderer.isHighlighting |= part.isNull();
    renderer.highlightedMarkers.insert(markers.begin(), markers.end());
  }
  renderer.draw(&entity);
  renderer.isHighlighting = false, renderer.highlightedMarkers.clear();
}

void drawBlock(Canvas& canvas, const OdGsView& view, OdDbObjectId block, const PictureOptions& options) {
  OdGiContextForDbDatabase context(block.database(), view.viewportId());
  Renderer renderer(canvas, view, options, &context);
  for (OdDbObjectId id : visibleEntities(block, view)) {
    if (auto entity = open<OdDbEntity>(id)) drawEntity(renderer, *entity);
  }
  for (const OdGiDrawable* drawable : view.drawables()) renderer.draw(drawable);
}

Pixels drawPicture(const OdGsView& view, OdDbObjectId block, int width, int height, const PictureOptions& options) {
  Pixels pixels(width, height, options.background);
  OdGsView sized = view;
  sized.setSize(width, height);
  Canvas canvas(pixels);
  drawBlock(canvas, sized, block, options);
  canvas.finish();
  return pixels;
}

OdGsView viewOfAll(OdDbObjectId block, int width, int height) {
  OdGsView view;
  view.setSize(width, height);
  OdGeExtents3d box = extentsOf(block);
  if (!box.isValid()) box = {{0, 0, 0}, {width / 100.0, height / 100.0, 0}};
  view.zoomExtents(box.minPoint, box.maxPoint);
  return view;
}
