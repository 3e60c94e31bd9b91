#include "editor/picking.h"

#include "core/variables.h"
#include "database/block_record.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "entities/curve.h"

namespace {

OdGeExtents2d boxOnScreen(const OdGeExtents3d& box, const OdGeMatrix3d& toDisplay) {
  OdGeExtents3d turned = box;
  turned.transformBy(toDisplay);
  OdGeExtents2d flat;
  flat.addPoint(turned.minPoint.convert2d()), flat.addPoint(turned.maxPoint.convert2d());
  return flat;
}

bool isShown(OdDbObjectId id) {
  auto entity = open<OdDbEntity>(id);
  return entity && entity->visibility() == OdDb::kVisible && !lmutads::isObjFrozened(id) && !lmutads::isObjOffed(id);
}

// How far the cursor is from an object, on the screen.
double distanceTo(const OdDbEntity& entity, const OdGePoint3d& point, const OdGeMatrix3d& toDisplay) {
  const OdGePoint2d cursor = (toDisplay * point).convert2d();
  if (auto* curve = castTo<OdDbCurve>(&entity)) {
    OdGePoint3d closest;
    if (curve->getClosestPointTo(point, closest) == eOk) return (toDisplay * closest).convert2d().distanceTo(cursor);
  }
  OdGeExtents3d extents;
  if (entity.getGeomExtents(extents) != eOk) return 1e300;
  const OdGeExtents2d box = boxOnScreen(extents, toDisplay);
  const double x = std::max({box.minPoint.x - cursor.x, 0.0, cursor.x - box.maxPoint.x});
  const double y = std::max({box.minPoint.y - cursor.y, 0.0, cursor.y - box.maxPoint.y});
  return std::hypot(x, y);
}

OdDbObjectIdArray shownObjects() {
  OdDbObjectIdArray ids;
  auto space = open<OdDbBlockTableRecord>(lmutads::getCurrentSpaceId());
  if (!space) return ids;
  for (OdDbObjectId id : space->newIterator()) {
    if (isShown(id)) ids.append(id);
  }
  return ids;
}

}  // namespace

OdDbObjectIdArray objectsNear(const OdGePoint3d& wcs, double pixels) {
  const OdGeMatrix3d toDisplay = lmutads::getCurViewWcs2DcsMatrix();
  const double reach = pixels / pixelsPerUnit();
  std::vector<std::pair<double, OdDbObjectId>> found;
  for (OdDbObjectId id : shownObjects()) {
    auto entity = open<OdDbEntity>(id);
    const double distance = distanceTo(*entity, wcs, toDisplay);
    if (distance <= reach) found.emplace_back(distance, id);
  }
  std::reverse(found.begin(), found.end());  // the later drawn wins a tie
  std::stable_sort(found.begin(), found.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
  OdDbObjectIdArray ids;
  for (const auto& [distance, id] : found) ids.append(id);
  return ids;
}

OdArray<SelectedObject> objectsAt(const OdGePoint3d& point, int what) {
  OdArray<SelectedObject> objects;
  const OdGePoint3d wcs = kvdbUcs2Wcs(point);
  for (OdDbObjectId id : objectsNear(wcs, shortVariable(L"PICKBOX", 3))) {
    SelectedObject object;
    object.id = id, object.by = SelectedBy::kPick, object.point = wcs;
    object.direction = lmutads::getCurViewDirection();
    objects.append(object);
    if (!(what & kEverythingInBox)) break;
  }
  return objects;
}

SelectionSet objectsBy(SelectBy method, const OdArray<OdGePoint3d>& points) {
  SelectionSet set;
  const OdGeMatrix3d toDisplay = lmutads::getCurViewWcs2DcsMatrix() * kvedGetCurrentUCS();
  OdGeExtents2d window;
  for (const OdGePoint3d& point : points) window.addPoint((toDisplay * point).convert2d());
  const bool inside = method == SelectBy::kWindow || method == SelectBy::kWindowPolygon;
  for (OdDbObjectId id : shownObjects()) {
    auto entity = open<OdDbEntity>(id);
    OdGeExtents3d extents;
    if (entity->getGeomExtents(extents) != eOk) continue;
    const OdGeExtents2d box = boxOnScreen(extents, lmutads::getCurViewWcs2DcsMatrix());
    const bool within = box.minPoint.x >= window.minPoint.x && box.minPoint.y >= window.minPoint.y &&
                        box.maxPoint.x <= window.maxPoint.x && box.maxPoint.y <= window.maxPoint.y;
    const bool touches = box.minPoint.x <= window.maxPoint.x && box.minPoint.y <= window.maxPoint.y &&
                         box.maxPoint.x >= window.minPoint.x && box.maxPoint.y >= window.minPoint.y;
    if (!(inside ? within : touches)) continue;
    SelectedObject object;
    object.id = id, object.by = inside ? SelectedBy::kWindow : SelectedBy::kCrossing;
    set.add(object);
  }
  return set;
}

OdDbObjectId lastObject() {
  auto space = open<OdDbBlockTableRecord>(lmutads::getCurrentSpaceId());
  return space ? space->newIterator(false).objectId() : OdDbObjectId();
}

OdGePoint3d pointOn(OdDbObjectId id) {
  auto entity = open<OdDbEntity>(id);
  OdGePoint3dArray grips;
  if (entity) entity->getGripPoints(grips);
  return grips.isEmpty() ? OdGePoint3d() : kvdbWcs2Ucs(grips[0]);
}
