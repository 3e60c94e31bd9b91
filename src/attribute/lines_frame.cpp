#include "attribute/lines_frame.h"

#include "core/variables.h"
#include "editor/coordinates.h"
#include "graphics/draw.h"

void CKvSubattdefCmdMtextFrameEntity::show(const OdDbMText& text, double rotation) {
  sample_ = text;
  const OdString shown = textVariable(L"MTJIGSTRING");
  sample_.setContents(shown);
  right_ = OdGeVector3d(std::cos(rotation), std::sin(rotation), 0);
  up_ = OdGeVector3d(-right_.y, right_.x, 0);
}

void CKvSubattdefCmdMtextFrameEntity::dragTo(const OdGePoint3d& corner) {
  const double x = (corner - first_).dotProduct(right_), y = (corner - first_).dotProduct(up_);
  topLeft_ = first_ + right_ * std::min(x, 0.0) + up_ * std::max(y, 0.0);
  width_ = std::abs(x);
  height_ = std::abs(y);
  sample_.setWidth(width_);
  sample_.setLocation(kvdbUcs2Wcs(anchor()));
}

OdGePoint3d CKvSubattdefCmdMtextFrameEntity::anchor() const {
  const int place = sample_.attachment() - 1;
  return topLeft_ + right_ * (width_ * (place % 3) / 2) - up_ * (height_ * (place / 3) / 2);
}

void CKvSubattdefCmdMtextFrameEntity::drawArrow(OdGiWorldDraw* draw, const OdGePoint3d& edge,
                                                const OdGeVector3d& inward, double size) const {
  // In quarters of `size`.
  constexpr OdGePoint2d outline[] = {{0, 2}, {2, 4}, {1, 4}, {1, 6}, {-1, 6}, {-1, 4}, {-2, 4}, {0, 2}};
  OdGePoint3dArray points;
  for (const OdGePoint2d& p : outline) {
    points.append(kvdbUcs2Wcs(edge + right_ * (p.x * size / 4) + inward * (p.y * size / 4)));
  }
  draw->geometry().polyline(points);
}

bool CKvSubattdefCmdMtextFrameEntity::subWorldDraw(OdGiWorldDraw* draw) const {
  const OdGeVector3d across = right_ * width_, down = -up_ * height_;
  OdGePoint3dArray frame{topLeft_, topLeft_ + across, topLeft_ + across + down, topLeft_ + down, topLeft_};
  for (OdGePoint3d& corner : frame) corner = kvdbUcs2Wcs(corner);
  draw->geometry().polyline(frame);
  draw->geometry().draw(&sample_);

  constexpr double arrowPixels = 20;
  const double size = arrowPixels / pixelsPerUnit();
  if (width_ <= size || height_ <= 2 * size) return true;
  const OdGePoint3d top = topLeft_ + across / 2;
  if (sample_.attachment() >= OdDbMText::kMiddleLeft) drawArrow(draw, top, -up_, size);
  if (sample_.attachment() <= OdDbMText::kMiddleRight) drawArrow(draw, top + down, up_, size);
  return true;
}
