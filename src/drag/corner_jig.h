// The opposite corner of a rectangle along the axes of the UCS, with the rectangle shown meanwhile.
#pragma once
#include "drag/preview_entity.h"
#include "editor/jig.h"
#include "entities/mtext.h"
#include "entities/polyline.h"

class CKvGetCornerJig final : public KvEdJig {
 public:
  // Points are in the UCS. RTNORM, RTCAN or RTERROR. A text fits itself into the rectangle.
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

// The corner stays as it was unless the answer is RTNORM.
HostStatus getCornerByJig(const OdGePoint3d& firstCorner, const OdString& prompt, OdGePoint3d& corner,
                          OdDbMText* text = nullptr);
