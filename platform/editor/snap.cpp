#include "editor/snap.h"

#include "editor/coordinates.h"
#include "editor/input.h"
#include "editor/object_snap.h"
#include "editor/session.h"
#include "entities/segmented_curve.h"
#include "geometry/plane.h"

bool kvedOsnapPointRef(OsnapPointRef& ref) {
  if (session().snap.snap == Snap::kNone) return false;
  ref = session().snap;
  return true;
}

HostStatus kvedOsnap(const OdGePoint3d& point, const OdString& modes, OdGePoint3d& snapped, OdDbObjectId picked) {
  OsnapPointRef found;
  const int wanted = snapModes(modes);
  if (wanted <= 0 || !snapNear(session(), kvdbUcs2Wcs(point), wanted, found, picked)) return RTERROR;
  snapped = kvdbWcs2Ucs(found.place());
  return RTNORM;
}

bool isDeferred(Deferred kind, Snap snap) {
  if (snap == Snap::kTangent) return kind != Deferred::kNone;
  return snap == Snap::kPerpendicular && (kind == Deferred::kPerpendicularOrTangent || kind == Deferred::kBoth);
}

std::unique_ptr<OdDbEntity> entityOf(const OsnapPointRef& snap) {
  auto curve = open<OdDbEntity>(snap.paths[0].last());
  auto copy = curve ? cloneOf(*curve) : nullptr;
  const bool nested = snap.paths[0].length() > 1;
  return copy && nested && copy->transformBy(snap.transforms[0]) != eOk ? nullptr : std::move(copy);
}

std::unique_ptr<OdDbEntity> sideAt(const OdDbEntity& entity, const OdGePoint3d& point) {
  const auto* chain = castTo<SegmentedCurve>(&entity);
  OdGePoint3d closest;
  double param;
  if (!chain || chain->getClosestPointTo(point, closest) != eOk || chain->getParamAtPoint(closest, param) != eOk)
    return nullptr;
  const int side = std::min(int(param) + 1, chain->segmentCount());
  return chain->subentPtr({chain->objectId(), OdDb::kEdgeSubentType, side});
}

static DeferredSnap deferredSnap(Deferred kind) {
  const OsnapPointRef& last = session().snap;
  DeferredSnap deferred;
  if (!isDeferred(kind, last.snap) || last.paths.isEmpty()) return deferred;
  deferred.snap = last.snap;
  deferred.id = last.paths[0][0];
  deferred.entity = entityOf(last);
  if (auto side = deferred.entity ? sideAt(*deferred.entity, last.point) : nullptr) deferred.entity = std::move(side);
  const auto* curve = last.isThroughViewport ? castTo<OdDbCurve>(deferred.entity.get()) : nullptr;
  std::unique_ptr<OdDbCurve> onSheet;
  if (curve && curve->getOrthoProjectedCurve(OdGePlane::kXYPlane, onSheet) == eOk) deferred.entity = std::move(onSheet);
  return deferred;
}

HostStatus kvedGetPointEx(Deferred kind, const OdGePoint3d* base, const OdString& prompt, OdGePoint3d& point,
                          DeferredSnap& snap) {
  kvedBeginOsnapEx(kind);
  const HostStatus status = kvedGetPoint(base, prompt, point);
  if (status == RTNORM) snap = kvedGetOsnapEx(point);
  kvedEndOsnapEx();
  return status;
}

void kvedBeginOsnapEx(Deferred kind) { session().deferred = kind; }
void kvedEndOsnapEx() { session().deferred = Deferred::kNone; }
DeferredSnap kvedGetOsnapEx(OdGePoint3d& point) {
  DeferredSnap snap = deferredSnap(session().deferred);
  if (snap.snap != Snap::kNone) point = kvdbWcs2Ucs(session().snap.place());
  return snap;
}
