#include "select/pick_points.h"

#include "editor/picking.h"
#include "entities/entity.h"

OdArray<OdGePoint3d> getSelectionPickPoints(const SelectedObject& object) {
  if (object.by == SelectedBy::kPick) return {object.point};
  if (object.by == SelectedBy::kFence) return object.points;
  OdArray<OdGePoint3d> found;
  const bool isWindow = object.by == SelectedBy::kWindow || object.by == SelectedBy::kCrossing;
  if (!isWindow || object.points.length() != 4) return found;
  const auto entity = open<OdDbEntity>(object.id);
  for (int i = 0; entity && i < 4; ++i) addCrossings(*entity, object.points[i], object.points[(i + 1) % 4], found);
  return found;
}
