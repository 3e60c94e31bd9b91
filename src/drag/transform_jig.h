// Drags a set of objects from a base point:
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
  // The base is in WCS. A DragStatus.
  int dragEntity(PakEntity& entity, const OdGePoint3d& base);
  // `drag` again, as for one more copy, goes on from where the preview is; setFlag shows it there at once.
  void setFlag() { forceNext_ = true; }

  const OdGePoint3d& basePoint() const { return basePoint_; }
  const OdGePoint3d& lastPoint() const { return lastPoint_; }  // WCS; where the cursor was last

 protected:
  explicit xformJig(double leastMove) : leastMove_(leastMove) {}
  int sampler() override;
  bool update() override;
  OdDbEntity* entity() const override;

 private:
  PakEntity* entity_ = nullptr;  // the caller's
  OdGePoint3d basePoint_, lastPoint_;
  OdGePoint3d comparedPoint_;  // the last one that counted as a move
  OdGeVector3d wanted_, shown_;
  double leastMove_ = 1e-6;
  bool firstSample_ = true, forceNext_ = false;
};

// The drag of MOVE: it passes over moves too small to be seen.
class CKvMoveJig final : public xformJig {
 public:
  CKvMoveJig() : xformJig(1e-4) {}
};
