#include "editor/screen_picture.h"

#include "core/variables.h"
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

Pixels pictureOfScreen() {
  const EditorSession& current = session();
  const Vectors vectors(current.rubberBand ? current.rubberBand() : OdGePoint3dArray());
  OdGsView view = currentGsView();
  for (const OdGiDrawable* drawable : current.transients.drawables()) view.add(drawable);
  const OdDbEntity* dragged = current.preview ? current.preview() : nullptr;
  if (dragged) view.add(dragged);
  view.add(&vectors);
  const UcsIcon icon(view);
  view.add(&icon);
  const ScreenGrid grid(view);
  PictureOptions options;
  options.behind = &grid;
  options.lockedLayerFading = std::max(shortVariable(L"LAYLOCKFADECTL", 50), 0);
  return drawPicture(view, lmutads::getCurrentSpaceId(), view.width(), view.height(), options);
}
