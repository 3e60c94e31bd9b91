#include "array/classic_base_point.h"

#include "blocks/block_reference.h"
#include "editor/coordinates.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/mtext.h"
#include "entities/text.h"
#include "entities/xline.h"

static bool basePointInWorld(const OdDbEntity& entity, OdGePoint3d& point) {
  if (auto* arc = castTo<OdDbArc>(&entity)) {
    point = arc->center();
    return true;
  }
  if (auto* circle = castTo<OdDbCircle>(&entity)) {
    point = circle->center();
    return true;
  }
  if (auto* ellipse = castTo<OdDbEllipse>(&entity)) {
    point = ellipse->center();
    return true;
  }
  if (auto* xline = castTo<OdDbXline>(&entity)) {
    point = xline->basePoint();
    return true;
  }
  if (auto* reference = castTo<OdDbBlockReference>(&entity)) {
    point = reference->position();
    return true;
  }
  if (auto* text = castTo<OdDbText>(&entity)) {
    point = text->position();
    return true;
  }
  if (auto* mtext = castTo<OdDbMText>(&entity)) {
    point = mtext->location();
    return true;
  }
  if (auto* curve = castTo<OdDbCurve>(&entity); curve && curve->getStartPoint(point) == eOk) return true;
  OdGePoint3dArray grips;
  if (entity.getGripPoints(grips) != eOk || grips.isEmpty()) return false;
  point = grips.first();
  return true;
}

bool getBasePoint(const OdDbEntity& entity, OdGePoint3d& point) {
  OdGePoint3d world;
  if (!basePointInWorld(entity, world)) return false;
  point = kvdbWcs2Ucs(world);
  return true;
}
