#include "select/pick_points.h"

#include "editor/coordinates.h"
#include "entities/line.h"
#include "geometry/plane.h"

OdArray<OdGePoint3d> getSelectionPickPoints(const SelectedObject& object) {
  if (object.by == SelectedBy::kPick) return {object.point};
  if (object.by == SelectedBy::kFence) return object.points;
  OdArray<OdGePoint3d> found;
  const bool isWindow = object.by == SelectedBy::kWindow || object.by == SelectedBy::kCrossing;
  if (!isWindow || object.points.length() != 4) return found;
  auto entity = open<OdDbEntity>(object.id);
  const OdGePlane screen(object.points[0], lmutads::getCurViewDirection());
  for (int i = 0; entity && i < 4; ++i) {
    const OdDbLine side(object.points[i], object.points[(i + 1) % 4]);
    entity->intersectWith(&side, OdDb::kOnBothOperands, screen, found);
  }
  return found;
}
