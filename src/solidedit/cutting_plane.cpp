#include "solidedit/cutting_plane.h"

#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/pick_object.h"
#include "editor/selection.h"
#include "entities/curve.h"
#include "geometry/tolerances.h"
#include "prompts/prompts.h"
#include "prompts/refusals.h"
#include "solids/region.h"

namespace {

enum PlaneOption { kObject = 1, kZAxis, kView, kXY, kYZ, kZX, kThreePoints };

HostStatus throughPoints(const CuttingPlaneTexts& texts, const OdGePoint3d& first, OdGePlane& plane) {
  OdGePoint3d second, third;
  const HostStatus status = askOtherPoint(first, texts.second, texts.sameAsFirst, second);
  if (status != RTNORM) return status;
  for (;;) {
    kvedInitGet(kNoEnter);
    if (const HostStatus status = askPoint(first, texts.third, third); status != RTNORM) return status;
    const OdGeVector3d normal = (second - first).normal().crossProduct(third - first);
    if (normal.length() > 1e-11) {
      plane.set(first, normal);
      return RTNORM;
    }
    kvedPrompt(texts.inLine);
  }
}

HostStatus upright(const CuttingPlaneTexts& texts, const OdGePoint3d& first, OdGePlane& plane) {
  for (OdGePoint3d second;;) {
    kvedInitGet(kNoEnter);
    if (const HostStatus status = askPoint(first, *texts.secondUpright, second); status != RTNORM) return status;
    const OdGeVector3d normal = (first - second).crossProduct(ucsNormalVector());
    if (normal.length() > 1e-6) {
      plane.set(first, normal);
      return RTNORM;
    }
    kvedPrompt(isSamePlace(second, first) ? texts.sameAsFirst : *texts.sameXY);
  }
}

HostStatus acrossAxis(const CuttingPlaneTexts& texts, OdGePlane& plane) {
  OdGePoint3d point, above;
  kvedInitGet(kNoEnter);
  if (const HostStatus status = askPoint(texts.onPlane, point); status != RTNORM) return status;
  const HostStatus status = askOtherPoint(point, texts.onAxis, texts.noAxis, above);
  if (status == RTNORM) plane.set(point, above - point);
  return status;
}

HostStatus ofCurve(const CuttingPlaneTexts& texts, OdGePlane& plane) {
  const auto hasPlane = [&](OdDbObjectId id) {
    if (!mayChange(id)) return false;
    const auto entity = open<OdDbEntity>(id);
    OdDb::Planarity planarity = OdDb::kNonPlanar;
    const bool canServe = castTo<OdDbCurve>(entity.get()) || castTo<OdDbRegion>(entity.get());
    if (canServe && entity->getPlane(plane, planarity) == eOk && planarity == OdDb::kPlanar) return true;
    kvutPrintf(texts.noPlane);
    return false;
  };
  OdDbObjectId id;
  return statusOf(pickObject({texts.curve, {}, {}, kNoEnter}, hasPlane, id));
}

}  // namespace

HostStatus askCuttingPlane(const CuttingPlaneTexts& texts, OdGePlane& plane) {
  OdGePoint3d point;
  kvedInitGet(0, texts.options);
  HostStatus status = askPoint(texts.plane, point);
  if (status == RTNORM) return texts.secondUpright ? upright(texts, point, plane) : throughPoints(texts, point, plane);
  const int option = status == RTNONE ? kThreePoints : status == RTKWORD ? chosenKeyword(texts.options) : 0;
  switch (option) {
    case kObject:
      return ofCurve(texts, plane);
    case kZAxis:
      return acrossAxis(texts, plane);
    case kThreePoints:
      kvedInitGet(kNoEnter);
      status = askPoint(texts.first, point);
      return status == RTNORM ? throughPoints(texts, point, plane) : status;
    case kView:
    case kXY:
    case kYZ:
    case kZX:
      break;
    default:
      return status;
  }
  kvedInitGet(0);
  status = askPoint(texts.through[option - kView], point);
  if (status == RTNONE) point = kvdbUcs2Wcs(OdGePoint3d::kOrigin);
  if (status != RTNORM && status != RTNONE) return status;
  plane.set(point, option == kView ? lmutads::getCurViewDirection()
                   : option == kXY ? ucsNormalVector()
                   : option == kYZ ? ucsXDir()
                                   : ucsYDir());
  return RTNORM;
}
