#include "dim/qdim_points.h"

#include "annotation/linear_dimension.h"
#include "annotation/ordinate_dimension.h"
#include "editor/coordinates.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/curve_geometry.h"
#include "entities/line.h"
#include "entities/point.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "geometry/tolerances.h"

using Ref = OdDbOsnapPointRef;

static bool isAt(const QDimPoint& point, OdGePoint2d flat) {
  return point.flat.distanceTo(flat) <= pointToleranceAt(point.point);
}

QDimPoint* QDimPoints::nearest(OdGePoint2d flat) {
  const auto at = std::ranges::min_element(points, {}, [&](const QDimPoint& p) { return p.flat.distanceTo(flat); });
  return at == points.end() ? nullptr : &*at;
}

QDimPoint& QDimPoints::offer(const OdGePoint3d& point) {
  const OdGePoint2d flat = kvdbWcs2Ucs(point).convert2d();
  // Search backwards, as it is usually the last point that was added.
  const auto at = std::find_if(points.rbegin(), points.rend(), [&](const QDimPoint& p) { return isAt(p, flat); });
  if (at != points.rend()) return *at;
  points.push_back({point, flat, {}});
  return points.back();
}

void QDimPoints::offer(const OdGePoint3d& point, const lmutads::PickedGeometry& object, Ref::OsnapType type) {
  QDimPoint& offered = offer(point);
  if (makeEntityPointRefs(offered.references, object, point, type, 0)) offered.point = point;
}

void QDimPoints::add(const OdGePoint3d& point) {
  const OdGePoint2d flat = kvdbWcs2Ucs(point).convert2d();
  const auto at = std::ranges::find_if(removed_, [&](const QDimPoint& p) { return isAt(p, flat); });
  if (at == removed_.end()) return void(offer(point));
  points.push_back(std::move(*at));  // restores it with its references
  removed_.erase(at);
}

bool QDimPoints::remove(const OdGePoint3d& point) {
  const OdGePoint2d flat = kvdbWcs2Ucs(point).convert2d();
  return std::erase_if(points, [&](const QDimPoint& p) {
           const bool isMeant = isAt(p, flat);
           if (isMeant) removed_.push_back(p);
           return isMeant;
         }) > 0;
}

void QDimPoints::offerArc(const OdDbEntity& entity, const lmutads::PickedGeometry& object) {
  QDimArc found;
  if (const auto* circle = castTo<OdDbCircle>(&entity)) {
    found.center = circle->center();
    found.radius = circle->radius();
    found.isCircle = true;
    found.end = Oda2PI;
  } else if (const auto* arc = castTo<OdDbArc>(&entity)) {
    arc->getPointAtDist(lengthOf(*arc) / 2, found.middle);
    found.center = arc->center();
    found.radius = arc->radius();
    found.start = arc->startAngle();
    found.end = arc->endAngle();
  } else {
    return;
  }
  found.normal = entity.normal();
  DimAssocPointRefs references;
  if (makeEntityPointRefs(references, object, found.center, Ref::kCen, 1)) found.reference = references[0];
  arcs.push_back(std::move(found));
}

// Whether both arcs form a complete circle drawn as a polyline.
static bool isOtherHalf(const OdDbEntity& first, const OdDbEntity& second) {
  const auto *one = castTo<OdDbArc>(&first), *other = castTo<OdDbArc>(&second);
  OdGePoint3d start, end;
  return one && other && !one->getStartPoint(start) && !other->getEndPoint(end) && isSamePlace(start, end) &&
         !one->getEndPoint(end) && !other->getStartPoint(start) && isSamePlace(start, end) &&
         isSamePlace(one->center(), other->center());
}

// Adds the vertices of the polyline and each of its arcs.
bool QDimPoints::offerPolyline(const OdDbEntity& polyline, lmutads::PickedGeometry& object, LongWork& work) {
  OdDbEntityArray segments;
  if (polyline.explode(segments)) return true;
  for (size_t i = 0; i < segments.size(); ++i) {
    if (work.isCancelled()) return false;
    const auto* curve = castTo<OdDbCurve>(segments[i].get());
    OdGePoint3d start, end;
    if (!curve || curve->getStartPoint(start) || curve->getEndPoint(end) || isSamePlace(start, end)) continue;
    object.marker = int64_t(i) + 1;
    offer(start, object, Ref::kEnd);
    offer(end, object, Ref::kEnd);
    if (i == 0 || !isOtherHalf(*segments[0], *segments[i])) offerArc(*segments[i], object);
  }
  return true;
}

bool QDimPoints::collect(const SelectionSet& selection) {
  LongWork work;
  for (OdDbObjectId id : selection.ids()) {
    if (work.isCancelled()) return false;
    auto entity = open<OdDbEntity>(id);
    lmutads::PickedGeometry object;
    object.id = id;
    object.path = {id};
    object.marker = 0;
    if (const auto* line = castTo<OdDbLine>(entity.get())) {
      offer(line->startPoint(), object, Ref::kEnd);
      offer(line->endPoint(), object, Ref::kEnd);
    } else if (castTo<OdDbArc>(entity.get()) || castTo<OdDbCircle>(entity.get())) {
      offerArc(*entity, object);
      offer(arcs.back().center, object, Ref::kCen);
    } else if (castTo<OdDbPolyline>(entity.get()) || castTo<OdDb2dPolyline>(entity.get()) ||
               castTo<OdDb3dPolyline>(entity.get())) {
      if (!offerPolyline(*entity, object, work)) return false;
    } else if (const auto* point = castTo<OdDbPoint>(entity.get())) {
      offer(point->position(), object, Ref::kNode);
    } else if (const auto* linear = dynamic_cast<const LinearDimension*>(entity.get())) {
      if (!castTo<OdDbRotatedDimension>(linear)) continue;
      offer(linear->xLine1Point());
      offer(linear->xLine2Point());
      replaced.append(id);
    } else if (const auto* ordinate = castTo<OdDbOrdinateDimension>(entity.get())) {
      if (selection.length() == 1) continue;  // a single ordinate has nothing to be measured against
      offer(ordinate->definingPoint());
      replaced.append(id);
      hasOrdinates = true;
    }
  }
  return true;
}
