#include "drag/corner_jig.h"

#include "editor/coordinates.h"

HostStatus CKvGetCornerJig::getCorner(const OdGePoint3d& firstCorner, const OdString& prompt) {
  firstCorner_ = corner_ = firstCorner;
  preview_ = std::make_unique<OdDbPolyline>(4);
  preview_->setNormal(ucsNormalVector());
  const OdGePoint3d start = kvdbUcs2Ecs(firstCorner, preview_->normal());
  for (int i = 0; i < 4; ++i) preview_->addVertexAt(i, start.convert2d());
  preview_->setElevation(start.z);
  preview_->setClosed(true);
  setKeywordList({});
  setDispPrompt(prompt);
  const int status = drag();
  preview_.reset();
  return status == kNormal ? RTNORM : status == kCancel ? RTCAN : RTERROR;
}

int CKvGetCornerJig::sampler() {
  OdGePoint3d point;
  const int status = acquirePoint(point);
  if (status == kNormal) corner_ = kvdbWcs2Ucs(point);
  return status;
}

bool CKvGetCornerJig::update() {
  const OdGePoint3d corners[] = {
      {corner_.x, firstCorner_.y, firstCorner_.z}, corner_, {firstCorner_.x, corner_.y, firstCorner_.z}};
  for (int i = 0; i < 3; ++i) {
    preview_->setPointAt(i + 1, kvdbUcs2Ecs(corners[i], preview_->normal()).convert2d());
  }
  return true;
}

HostStatus getCornerByJig(const OdGePoint3d& firstCorner, const OdString& prompt, OdGePoint3d& corner) {
  CKvGetCornerJig jig;
  const HostStatus status = jig.getCorner(firstCorner, prompt);
  if (status == RTNORM) corner = jig.cornerPoint();
  return status;
}
