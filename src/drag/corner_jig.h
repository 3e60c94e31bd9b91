// Prompt for the opposite corner of a rectangle aligned with the UCS axes, with a preview of the rectangle.
#pragma once
#include "drag/preview_entity.h"
#include "editor/jig.h"
#include "entities/mtext.h"
#include "entities/polyline.h"

class CKvGetCornerJig final : public KvEdJig {
 public:
  // Points are in UCS. Returns RTNORM, RTCAN or RTERROR. A given text is shown fitted into the rectangle.
  HostStatus getCorner(const OdGePoint3d& firstCorner, const OdString& prompt, OdDbMText* text = nullptr);
  const OdGePoint3d& cornerPoint() const { return corner_; }

 private:
  int sampler() override;
  bool update() override;
  OdDbEntity* entity() const override;

  std::unique_ptr<OdDbPolyline> preview_;
  OdDbMText* text_ = nullptr;
  mutable PakEntity withText_;
  OdGePoint3d firstCorner_, corner_;
};

// `corner` is changed only if the result is RTNORM.
HostStatus getCornerByJig(const OdGePoint3d& firstCorner, const OdString& prompt, OdGePoint3d& corner,
                          OdDbMText* text = nullptr);
