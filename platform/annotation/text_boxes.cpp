#include "annotation/text_boxes.h"

#include "annotation/dimension.h"
#include "annotation/feature_control_frame.h"
#include "annotation/multileader.h"
#include "blocks/attribute.h"
#include "entities/mtext.h"
#include "entities/solid.h"
#include "entities/text.h"
#include "geometry/linear2d.h"
#include "geometry/plane.h"

static OdGePoint3dArray frameOf(const OdDbFcf& tolerance) {
  const OdGeVector3d x = tolerance.direction(), z = tolerance.normal();
  const OdGeMatrix3d inWorld = OdGeMatrix3d::coordSystem(tolerance.location(), x, z.crossProduct(x), z);
  const auto upright = cloneOf(tolerance);
  OdGeExtents3d box;
  if (upright->transformBy(inWorld.inverse()) || upright->getGeomExtents(box) || !box.isValid()) return {};
  const OdGePoint3d &low = box.minPoint, &high = box.maxPoint;
  return {inWorld * low, inWorld * OdGePoint3d(high.x, low.y, low.z), inWorld * OdGePoint3d(high.x, high.y, low.z),
          inWorld * OdGePoint3d(low.x, high.y, low.z)};
}

OdGePoint3dArray cornersAroundText(const OdDbEntity& entity) {
  if (auto* attribute = castTo<OdDbAttribute>(&entity)) {
    if (const auto lines = attribute->getMTextAttribute()) return cornersAroundText(*lines);
  }
  OdGePoint3dArray corners;
  double height = 0;
  if (auto* text = castTo<OdDbText>(&entity)) {
    text->getBoundingPoints(corners);
    height = text->height();
  }
  if (auto* text = castTo<OdDbMText>(&entity)) {
    text->getBoundingPoints(corners);
    height = text->textHeight();
  }
  if (corners.isEmpty() || corners[0] == corners[1]) return {};  // empty text
  const OdGeVector3d x = (corners[1] - corners[0]).normal() * (height / 4);
  const OdGeVector3d y = (corners[0] - corners[2]).normal() * (height / 4);
  return {corners[2] - x - y, corners[3] + x - y, corners[1] + x + y, corners[0] - x + y};
}

static OdGePoint3dArray outlineOf(const OdDbEntity* entity) {
  if (auto* tolerance = castTo<OdDbFcf>(entity)) return frameOf(*tolerance);
  OdGePoint3dArray corners;
  if (entity->isKindOf(OdDbSolid::desc()) || entity->isKindOf(OdDbTrace::desc())) {
    for (int i : {0, 1, 3, 2}) {
      OdGePoint3d p;
      static_cast<const FilledQuad*>(entity)->getPointAt(i, p);
      if (corners.isEmpty() || !(p == corners.last())) corners.append(p);
    }
    return corners;
  }
  return cornersAroundText(*entity);
}

bool oddbCreateEdgesFromEntity(const OdDbEntity* entity, const OdGePlane& plane, bool,
                               std::vector<std::unique_ptr<OdGeCurve2d>>& edges) {
  edges.clear();
  if (!entity) return false;
  const OdGePoint3dArray corners = outlineOf(entity);
  for (size_t i = 0; i < corners.size(); ++i) {
    edges.push_back(
        std::make_unique<OdGeLineSeg2d>(plane.paramOf(corners[i]), plane.paramOf(corners[(i + 1) % corners.size()])));
  }
  return !edges.empty();
}

std::optional<OdGeMatrix3d> placeOfText(const OdDbEntity& entity) {
  const auto place = [](const OdGePoint3d& at, const OdGeVector3d& along, const OdGeVector3d& normal, double size) {
    const OdGeVector3d x = along.normal();
    return OdGeMatrix3d::coordSystem(at, x, normal.crossProduct(x), normal) * OdGeMatrix3d::scaling(size);
  };
  if (auto* text = castTo<OdDbText>(&entity)) {
    const OdGeVector3d along(std::cos(text->rotation()), std::sin(text->rotation()), 0);
    return place(text->position(), OdGeMatrix3d::planeToWorld(text->normal()) * along, text->normal(), text->height());
  }
  const auto* leader = castTo<OdDbMLeader>(&entity);
  if (const OdDbMText* text = leader ? &leader->text() : castTo<OdDbMText>(&entity))
    return place(text->location(), text->direction(), text->normal(), text->textHeight());
  if (auto* tolerance = castTo<OdDbFcf>(&entity))
    return place(tolerance->location(), tolerance->direction(), tolerance->normal(), tolerance->dimscale());
  if (auto* dimension = castTo<OdDbDimension>(&entity)) {
    const OdGeVector3d x = OdGeMatrix3d::planeToWorld(dimension->normal()).column(0);
    return place(dimension->textPosition(), x, dimension->normal(), dimension->dimscale());
  }
  return {};
}
