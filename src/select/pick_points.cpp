#include "select/pick_points.h"

#include "editor/picking.h"
#include "entities/entity.h"

OdArray<OdGePoint3d> getSelectionPickPoints(const SelectedObject& object) {
  if (object.by == SelectedBy::kPick) return {object.point};
  OdArray<OdGePoint3d> found, path = object.points;
  const bool isFence = object.by == SelectedBy::kFence;
  const bool isWindow = object.by == SelectedBy::kWindow || object.by == SelectedBy::kCrossing;
  if (!isFence && (!isWindow || path.length() != 4)) return found;
  if (isWindow) path.append(OdGePoint3d(path[0]));
  const auto entity = open<OdDbEntity>(object.id);
  for (int i = 0; entity && i + 1 < path.length(); ++i) addCrossings(*entity, path[i], path[i + 1], found);
  if (isFence && found.isEmpty()) found.append(object.point);  // the fence starts inside an area object
  return found;
}
