#include "block/block_picture.h"

#include "entities/entity.h"
#include "entities/picture.h"
#include "windows/controls.h"

static constexpr uint32_t background = 0xFFFFFFFF;

static void show(const CWnd& dialog, int control, const std::function<Pixels(int width, int height)>& draw) {
  const CStatic& frame = dialog.item<CStatic>(control);
  const CSize size = frame.GetClientRect().Size();
  const bool isDrawn = draw && size.cx > 0 && size.cy > 0;
  frame.SetBitmap(isDrawn ? std::make_shared<Pixels>(draw(size.cx, size.cy)) : HBITMAP());
}

void showBlockPicture(const CWnd& dialog, int control, OdDbObjectId block) {
  if (block.isNull()) return show(dialog, control, {});
  show(dialog, control, [&](int width, int height) {
    PictureOptions options;
    options.background = background;
    return drawPicture(viewOfAll(block, width, height), block, width, height, options);
  });
}

void showObjectsPicture(const CWnd& dialog, int control, const OdDbObjectIdArray& ids) {
  std::vector<Opened<OdDbEntity>> opened;
  OdArray<const OdGiDrawable*> shown;
  OdGeExtents3d box;
  for (OdDbObjectId id : ids) {
    auto entity = open<OdDbEntity>(id);
    if (!entity) continue;
    entity->getGeomExtents(box);
    shown.append(entity.get());
    opened.push_back(std::move(entity));
  }
  if (!box.isValid()) return show(dialog, control, {});
  show(dialog, control, [&](int width, int height) {
    OdGsView view;
    view.setView(box.center(), {0, 0, 1}, 0, {}, 1);
    view.setSize(width, height);
    view.zoomExtents(box.minPoint, box.maxPoint);
    return drawPicture(view, shown, width, height, background);
  });
}
