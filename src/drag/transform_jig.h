// Drags a set of objects relative to a base point:
//
//   PakEntity preview(selection);
//   xformJig jig;
//   jig.setDispPrompt(askSecondPoint);
//   if (jig.dragEntity(preview, base) == KvEdJig::kNormal) selection.transformBy(translation(jig.lastPoint() - base));
#pragma once
#include "drag/common_jig.h"
#include "geometry/matrix.h"

class PakEntity;

class xformJig : public AcEdJigEx {
 public:
  xformJig() = default;
  // `base` is in WCS. Returns a DragStatus.
  int dragEntity(PakEntity& entity, const OdGePoint3d& base);
  // Calling `drag` again, e.g. for another copy, continues from the preview's current position; after setFlag it is
  // shown there immediately.
  void setFlag() { forceNext_ = true; }

  const OdGePoint3d& basePoint() const { return basePoint_; }
  const OdGePoint3d& lastPoint() const { return lastPoint_; }  // WCS; last cursor position

 protected:
  explicit xformJig(double leastMove) : leastMove_(leastMove) {}
  int sampler() override;
  bool update() override;
  OdDbEntity* entity() const override;

 private:
  PakEntity* entity_ = nullptr;  // owned by the caller
  OdGePoint3d basePoint_, lastPoint_;
  OdGePoint3d comparedPoint_;  // last position that counted as a move
  OdGeVector3d wanted_, shown_;
  double leastMove_ = 1e-6;
  bool firstSample_ = true, forceNext_ = false;
};

// Used by MOVE; ignores moves too small to be visible.
class CKvMoveJig final : public xformJig {
 public:
  CKvMoveJig() : xformJig(1e-4) {}
};
