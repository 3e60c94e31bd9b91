#include "editor/jig.h"

#include "core/units.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/drag.h"
#include "entities/entity.h"

template <class Acquire>
int KvEdJig::ask(Acquire acquire) {
  if (drag_) return acquire();
  return Drag(*this, acquire, false).run();
}

int KvEdJig::drag() {
  return Drag(
             *this, [this] { return sampler(); }, true)
      .run();
}

bool KvEdJig::isMouseMoved() const { return drag_ && drag_->isMouseMoved(); }

int KvEdJig::acquirePoint(OdGePoint3d& point, const OdGePoint3d* base) {
  return ask([&] {
    const Drag::Value value = drag_->acquire(Drag::Wanted::kPoint, base);
    if (value.status == kNormal) point = kvdbUcs2Wcs(value.point);
    return value.status;
  });
}
int KvEdJig::acquirePoint(OdGePoint3d& point) { return acquirePoint(point, nullptr); }
int KvEdJig::acquirePoint(OdGePoint3d& point, const OdGePoint3d& base) { return acquirePoint(point, &base); }

int KvEdJig::acquireDist(double& distance, const OdGePoint3d* base) {
  return ask([&] {
    const Drag::Value value = drag_->acquire(Drag::Wanted::kDistance, base);
    if (value.status == kNormal) distance = value.number;
    return value.status;
  });
}
int KvEdJig::acquireDist(double& distance) { return acquireDist(distance, nullptr); }
int KvEdJig::acquireDist(double& distance, const OdGePoint3d& base) { return acquireDist(distance, &base); }

double KvEdJig::pickedDistance(const OdGePoint3d& base, const OdGePoint3d& pick) const {
  return base.distanceTo(pick);
}

int KvEdJig::acquireDistEx(double& distance, const OdGePoint3d& base, OdGePoint3d& point, bool& picked) {
  return ask([&] {
    const Drag::Value value = drag_->acquire(Drag::Wanted::kDistance, &base);
    if (value.status != kNormal) return value.status;
    distance = value.number;
    picked = !value.typedNumber;
    if (picked) point = kvdbUcs2Wcs(value.point);
    return int(kNormal);
  });
}

// Typed angles are relative to ANGBASE already; picked ones are converted.
int KvEdJig::acquireAngle(double& angle, const OdGePoint3d* base) {
  return ask([&] {
    const Drag::Value value = drag_->acquire(Drag::Wanted::kAngle, base);
    if (value.status != kNormal) return value.status;
    const bool countsFromBase = value.typedNumber && !isBearing(value.text);
    angle = reduceAngle(countsFromBase ? value.number : angleFromBase(value.number));
    return int(kNormal);
  });
}
int KvEdJig::acquireAngle(double& angle) { return acquireAngle(angle, nullptr); }
int KvEdJig::acquireAngle(double& angle, const OdGePoint3d& base) { return acquireAngle(angle, &base); }
int KvEdJig::acquireAngleEx(double& angle, const OdGePoint3d& base) { return acquireAngle(angle, &base); }

int KvEdJig::acquireString(OdString& text) {
  if (!drag_) {
    text = session().typed;
    return kNormal;
  }
  const Drag::Value value = drag_->acquire(Drag::Wanted::kText, nullptr);
  if (value.status == kNormal) text = value.text;
  return value.status;
}

OdDbObjectId KvEdJig::append() {
  const OdDbEntity* shown = entity();
  return shown ? lmutads::postToDb(cloneOf(*shown)) : OdDbObjectId();
}
