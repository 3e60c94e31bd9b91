// Prompts for a point while an object follows the cursor; no subclass of KvEdJig is necessary.
//
//   FollowingDrag drag(ray, [&](const OdGePoint3d& through) { ray.setUnitDir(through - start); });
//   drag.setDispPrompt(askThrough);
//   while (drag.from(start) == KvEdJig::kNormal) append(drag.point());
//
// Drags with several stages or their own state derive from KvEdJig.
#pragma once
#include <functional>
#include <optional>

#include "editor/jig.h"

class FollowingDrag final : public KvEdJig {
 public:
  // `shown` is owned by the caller. `follow` adapts it to the cursor position (WCS).
  FollowingDrag(OdDbEntity& shown, std::function<void(const OdGePoint3d&)> follow)
      : shown_(shown), follow_(std::move(follow)) {}
  int from(const OdGePoint3d& base) {  // WCS; with a rubber band from the base
    base_ = base;
    return drag();
  }
  const OdGePoint3d& point() const { return point_; }  // WCS

 private:
  int sampler() override { return base_ ? acquirePoint(point_, *base_) : acquirePoint(point_); }
  bool update() override {
    follow_(point_);
    return true;
  }
  OdDbEntity* entity() const override { return &shown_; }

  OdDbEntity& shown_;
  std::function<void(const OdGePoint3d&)> follow_;
  std::optional<OdGePoint3d> base_;
  OdGePoint3d point_;
};
