#include "editor/screen_picture.h"

#include <list>

#include "core/variables.h"
#include "database/database.h"
#include "database/styles/shown_view.h"
#include "editor/active_viewport.h"
#include "editor/current_space.h"
#include "editor/output.h"
#include "editor/screen_aids.h"
#include "editor/session.h"
#include "editor/views.h"
#include "entities/entity.h"
#include "entities/picture.h"

namespace {

class Vectors final : public OdGiDrawable {
 public:
  explicit Vectors(OdGePoint3dArray rubberBand) : rubberBand_(std::move(rubberBand)) {}

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override {
    for (const TemporaryVector& vector : temporaryVectors()) {
      const OdGePoint3d ends[] = {vector.from, vector.to};
      draw->subEntityTraits().setColor(vector.color < 0 ? 7 : vector.color);
      draw->geometry().polyline(ends);
    }
    draw->subEntityTraits().setColor(7);
    if (rubberBand_.size() > 1) draw->geometry().polyline(rubberBand_);
    return true;
  }

 private:
  OdGePoint3dArray rubberBand_;
};

}  // namespace

// What the current viewport shows, or one beside it.
static Pixels pictureOf(OdGsView view, const OdDbViewportTableRecord* tile) {
  const EditorSession& current = session();
  const Vectors vectors(!tile && current.rubberBand ? current.rubberBand() : OdGePoint3dArray());
  for (const OdGiDrawable* drawable : current.transients.drawables()) view.add(drawable);
  const OdDbEntity* dragged = current.preview ? current.preview() : nullptr;
  if (dragged) view.add(dragged);
  view.add(&vectors);
  std::list<UcsIcon> icons;
  if (tile) {
    icons.emplace_back(view, *tile);
  } else {
    icons.emplace_back(view);
    if (isSheetViewport(kvedGetCurViewportObjectId())) {
      for (OdDbObjectId id : viewportsOnScreen())
        if (const auto viewport = open<OdDbViewport>(id); viewport->isOn() && !viewport->isSheet())
          icons.emplace_back(view, *viewport);
    }
  }
  for (const UcsIcon& icon : icons) view.add(&icon);
  const ScreenGrid grid(view);
  PictureOptions options;
  if (!tile) options.behind = &grid;
  options.lockedLayerFading = std::max(shortVariable(L"LAYLOCKFADECTL", 50), 0);
  return drawPicture(view, lmutads::getCurrentSpaceId(), view.width(), view.height(), options);
}

static void put(Pixels& screen, const Pixels& part, int left, int top, uint32_t frame) {
  for (int y = 0; y < part.height && top + y < screen.height; ++y) {
    for (int x = 0; x < part.width && left + x < screen.width; ++x) {
      const bool isFrame = x == 0 || y == 0 || x == part.width - 1 || y == part.height - 1;
      screen.at(left + x, top + y) = isFrame ? frame : part.at(x, y);
    }
  }
}

// The Model tab may be divided: the viewport at work has a brighter frame.
Pixels pictureOfScreen() {
  const OdDbDatabase* drawing = workingDatabase();
  const OdDbObjectIdArray tiles = drawing && drawing->tilemode() ? viewportsOnScreen() : OdDbObjectIdArray();
  if (tiles.size() < 2) return pictureOf(currentGsView(), nullptr);
  const OdGePoint2d whole = wholeScreen();
  Pixels screen(int(whole.x), int(whole.y), 0xFF000000);
  for (OdDbObjectId id : tiles) {
    const auto tile = open<OdDbViewportTableRecord>(id);
    const OdGePoint2d low = tile->lowerLeftCorner(), high = tile->upperRightCorner();
    const int width = int(std::round((high.x - low.x) * whole.x)), height = int(std::round((high.y - low.y) * whole.y));
    const int left = int(std::round(low.x * whole.x)), top = int(std::round((1 - high.y) * whole.y));
    if (width < 1 || height < 1 || left < 0 || top < 0) continue;
    const bool isCurrent = id == drawing->activeViewportId();
    const Pixels part =
        isCurrent ? pictureOf(currentGsView(), nullptr) : pictureOf(shownView(tile->view(), width, height), tile.get());
    put(screen, part, left, top, isCurrent ? 0xFFC0C0C0 : 0xFF505050);
  }
  return screen;
}
