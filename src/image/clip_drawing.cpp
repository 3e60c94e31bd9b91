#include "image/clip_drawing.h"

#include "drag/following_drag.h"
#include "editor/new_entity.h"
#include "editor/views.h"
#include "entities/polyline.h"
#include "prompts/prompts.h"

static constexpr Keywords undoOption{L"Undo"};
static constexpr Keywords closeOptions{L"Close Undo"};

OdGePoint2d ClipDrawing::onPicture(const OdGePoint3d& world) const {
  const OdGeVector3d along = toWorld_.inverse() * directionToViewer(world);
  OdGePoint3d point = toWorld_.inverse() * world;
  if (std::abs(along.z) > 1e-10) point -= along * (point.z / along.z);
  return {std::clamp(point.x, least_.x, most_.x), std::clamp(point.y, least_.y, most_.y)};
}

bool ClipDrawing::hasArea(const OdGePoint2d& first, const OdGePoint2d& opposite) {
  return std::abs(first.x - opposite.x) > 1e-8 && std::abs(first.y - opposite.y) > 1e-8;
}

int ClipDrawing::ask(const OdGePoint2dArray& before, bool isRectangle, const OdString& prompt, const OdString& keywords,
                     OdGePoint2d& corner) const {
  auto outline = newEntity<OdDbPolyline>();
  // Same layer and colour as the frame.
  if (const auto picture = open<OdDbEntity>(picture_)) outline->setPropertiesFrom(picture.get());
  outline->setNormal((toWorld_ * OdGeVector3d(1, 0, 0)).crossProduct(toWorld_ * OdGeVector3d(0, 1, 0)).normal());
  const auto show = [&](const OdGePoint3d& cursor) {
    corner = onPicture(cursor);
    OdGePoint2dArray points = before;
    if (isRectangle) points.append({corner.x, before[0].y});
    points.append(corner);
    if (isRectangle) points.append({before[0].x, corner.y});
    for (int i = 0; i < points.length(); ++i) {
      const OdGePoint3d place = kvdbWcs2Ecs(toWorld_ * OdGePoint3d(points[i]), outline->normal());
      outline->setElevation(place.z);
      if (outline->setPointAt(i, {place.x, place.y})) outline->addVertexAt(i, {place.x, place.y});
    }
    outline->setClosed(points.length() > 2);
  };
  FollowingDrag drag(*outline, show);
  drag.setDispPrompt(prompt);
  drag.setKeywordList(keywords);
  drag.setSpecialCursorType(KvEdJig::kNoBaseCursor);  // no rubber band is needed, as the outline shows the next segment
  drag.setUserInputControls(KvEdJig::kAcceptEnter | KvEdJig::kAccept3dPoints |
                            (isRectangle || before.isEmpty() ? 0 : KvEdJig::kFollowOrtho));
  const int status = before.isEmpty() ? drag.drag() : drag.from(toWorld_ * OdGePoint3d(before.last()));
  if (status == KvEdJig::kNormal) corner = onPicture(drag.point());
  return status;
}

int ClipDrawing::askFirst(const OdString& prompt, OdGePoint2d& corner) const {
  return ask({}, false, prompt, {}, corner);
}
int ClipDrawing::askOpposite(const OdGePoint2d& first, const OdString& prompt, OdGePoint2d& corner) const {
  return ask({first}, true, prompt, {}, corner);
}

bool ClipDrawing::askPolygon(const PolygonTexts& texts, OdGePoint2dArray& corners) const {
  for (;;) {
    const bool isFirst = corners.isEmpty(), canClose = corners.length() > 2;
    OdGePoint2d corner;
    const int status = isFirst ? askFirst(texts.first, corner)
                               : ask(corners, false, canClose ? texts.nextOrClose : texts.next,
                                     canClose ? closeOptions : undoOption, corner);
    if (status == KvEdJig::kCancel) return false;
    if (status == KvEdJig::kNormal) {
      if (isFirst || !corner.isEqualTo(corners.last())) corners.append(corner);
    } else if (canClose && (status == KvEdJig::kNull || status == 1)) {
      return true;
    } else if (status == KvEdJig::kNull) {
      refuseAnswer(texts.incomplete);
    } else if (!isFirst && status > 0) {
      corners.pop_back();
    }
  }
}
