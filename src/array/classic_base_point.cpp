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
  if (auto* arc = castTo<OdDbArc>(&entity)) return point = arc->center(), true;
  if (auto* circle = castTo<OdDbCircle>(&entity)) return point = circle->center(), true;
  if (auto* ellipse = castTo<OdDbEllipse>(&entity)) return point = ellipse->center(), true;
  if (auto* xline = castTo<OdDbXline>(&entity)) return point = xline->basePoint(), true;
  if (auto* reference = castTo<OdDbBlockReference>(&entity)) return point = reference->position(), true;
  if (auto* text = castTo<OdDbText>(&entity)) return point = text->position(), true;
  if (auto* mtext = castTo<OdDbMText>(&entity)) return point = mtext->location(), true;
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
