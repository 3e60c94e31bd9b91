#include "blocks/exploded_contents.h"

#include "annotation/dimension_association.h"
#include "annotation/dimension_breaks.h"

// The path to the object loses the reference. False: it doesn't lead through it, or to something that has no copy.
static bool leadOut(OdDbFullSubentPath& path, OdDbObjectId reference, const ExplodedContents& copies) {
  OdDbObjectIdArray& ids = path.objectIds;
  const int at = ids.find(reference);
  if (at < 0 || at + 1 >= ids.length()) return false;
  const auto copy = copies.find(ids[size_t(at) + 1]);
  if (copy == copies.end()) return false;
  ids[size_t(at) + 1] = copy->second;
  ids.removeAt(size_t(at));
  return true;
}

static void attach(OdDbObjectId follower, const OdDbObjectIdArray& objects) {
  for (OdDbObjectId id : objects) {
    auto object = open<OdDbObject>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (object && !object->hasPersistentReactor(follower)) object->addPersistentReactor(follower);
  }
}

static void leadOut(OdDbDimAssoc& association, OdDbObjectId reference, const ExplodedContents& copies) {
  for (int i = 0; i < 4; ++i) {
    if (!association.pointRef(i)) continue;
    OdDbOsnapPointRef point = *association.pointRef(i);
    OdDbFullSubentPath path = point.getIdPath(), crossed = point.getIntIdPath();
    const bool isPathNew = leadOut(path, reference, copies), isCrossedNew = leadOut(crossed, reference, copies);
    if (!isPathNew && !isCrossedNew) continue;
    if (isPathNew) point.setIdPath(path), attach(association.objectId(), path.objectIds);
    if (isCrossedNew) point.setIntIdPath(crossed), attach(association.objectId(), crossed.objectIds);
    association.setPointRef(i, &point);
  }
}

static void leadOut(OdDbBreakData& breaks, OdDbObjectId reference, const ExplodedContents& copies) {
  for (size_t i = 0; i < breaks.getBreakPointRefs().size(); ++i) {
    OdDbBreakPointRef crossing = breaks.getBreakPointRefs()[i];
    OdDbFullSubentPath path = crossing.breakPointId();
    if (!leadOut(path, reference, copies)) continue;
    crossing.setBreakPointId(path), attach(breaks.objectId(), path.objectIds);
    breaks.setBreakPointRef(i, crossing);
  }
}

[[maybe_unused]] static const bool isInstalled = [] {
  leadToExplodedContents = [](OdDbObjectId reference, const ExplodedContents& copies) {
    const OdDbObjectIdArray followers = open<OdDbObject>(reference)->persistentReactors();
    for (OdDbObjectId id : followers) {
      if (auto association = open<OdDbDimAssoc>(id, OdDb::kForWrite)) leadOut(*association, reference, copies);
      if (auto breaks = open<OdDbBreakData>(id, OdDb::kForWrite)) leadOut(*breaks, reference, copies);
    }
  };
  return true;
}();
