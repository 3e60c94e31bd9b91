#include "drag/transform_jig.h"

#include "drag/preview_entity.h"

int xformJig::dragEntity(PakEntity& entity, const OdGePoint3d& base) {
  entity_ = &entity;
  basePoint_ = lastPoint_ = comparedPoint_ = base;
  wanted_ = shown_ = {};
  firstSample_ = true;
  return drag();
}

OdDbEntity* xformJig::entity() const { return entity_; }

int xformJig::sampler() {
  OdGePoint3d point;
  if (int status = acquirePoint(point, basePoint_)) return status;
  lastPoint_ = point;
  // The objects don't jump to the cursor: they start moving with its first movement.
  const bool first = std::exchange(firstSample_, false);
  const bool still = !first && point.distanceTo(comparedPoint_) < leastMove_;
  if (still && !std::exchange(forceNext_, false)) return kNoChange;
  comparedPoint_ = point;
  if (!first) wanted_ = point - basePoint_;
  return kNormal;
}

bool xformJig::update() {
  entity_->transformBy(OdGeMatrix3d::translation(wanted_ - shown_));
  shown_ = wanted_;
  return true;
}
