#include "drag/corner_jig.h"

#include "editor/coordinates.h"

HostStatus CKvGetCornerJig::getCorner(const OdGePoint3d& firstCorner, const OdString& prompt, OdDbMText* text) {
  firstCorner_ = corner_ = firstCorner;
  text_ = text;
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
  if (text_) {
    text_->setWidth(std::abs(corner_.x - firstCorner_.x));
    text_->setLocation(kvdbUcs2Wcs(
        OdGePoint3d(std::min(firstCorner_.x, corner_.x), std::max(firstCorner_.y, corner_.y), firstCorner_.z)));
  }
  return true;
}

OdDbEntity* CKvGetCornerJig::entity() const {
  if (!text_ || !preview_) return preview_.get();
  OdDbEntityArray both;
  both.append(cloneOf(*preview_));
  both.append(cloneOf(*text_));
  withText_.fillFromEntities(std::move(both));
  return &withText_;
}

HostStatus getCornerByJig(const OdGePoint3d& firstCorner, const OdString& prompt, OdGePoint3d& corner,
                          OdDbMText* text) {
  CKvGetCornerJig jig;
  const HostStatus status = jig.getCorner(firstCorner, prompt, text);
  if (status == RTNORM) corner = jig.cornerPoint();
  return status;
}
