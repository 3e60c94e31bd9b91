#include "edit/marks_on_curve.h"

#include "annotation/annotative.h"
#include "annotation/leader.h"
#include "app/new_entity.h"
#include "blocks/block_reference.h"
#include "database/database.h"
#include "database/symbol_names.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/output.h"
#include "entities/ellipse.h"
#include "entities/plane_image.h"
#include "entities/point.h"
#include "entities/polyline.h"
#include "entities/polyline3d.h"
#include "entities/ray.h"
#include "entities/spline.h"
#include "entities/xline.h"
#include "prompts/prompts.h"

namespace {

// The plane that marks lie in. Freely formed curves have that of the drawing.
OdGeVector3d normalOfMarks(const OdDbCurve& curve) {
  if (castTo<OdDb3dPolyline>(&curve)) return ucsNormalVector();
  for (OdRxClass* type : {OdDbEllipse::desc(), OdDbPolyline::desc(), OdDbLeader::desc(), OdDbSpline::desc()}) {
    if (curve.isKindOf(type)) return OdGeVector3d::kZAxis;
  }
  return curve.normal();
}

// Along a spline each point is found from the one before: from the start it would take longer and longer.
OdGePoint3dArray placesOn(const OdDbCurve& curve, OdArray<double> distances) {
  OdGePoint3dArray places;
  const auto* spline = castTo<OdDbSpline>(&curve);
  const bool backwards = !distances.isEmpty() && distances.first() > distances.last();
  if (backwards) distances.reverse();
  double param = spline ? spline->curve().getInterval().lowerBound() : 0, way = 0;
  for (double distance : distances) {
    OdGePoint3d place;
    if (spline) {
      param = spline->curve().paramAtLength(param, distance - way);
      way = distance;
      places.append(spline->curve().evalPoint(param));
    } else if (curve.getPointAtDist(distance, place) == eOk) {
      places.append(place);
    }
  }
  if (backwards) places.reverse();
  return places;
}

}  // namespace

bool hasLength(OdDbObjectId id) {
  auto curve = open<OdDbCurve>(id);
  return curve && !castTo<OdDbXline>(curve.get()) && !castTo<OdDbRay>(curve.get());
}

HostStatus askBlock(const BlockQuestions& questions, OdDbObjectId& block, bool& aligned) {
  for (block = {}; !block;) {
    kvedInitGet(kNoEnter);
    OdString name;
    const HostStatus status = kvedGetString(true, questions.askName, name);
    if (status != RTNORM) return status;
    name.trim();
    if (!isValidSymbolName(name)) {
      printfTerminalLsp(questions.invalidName);
    } else if (block = curDatabase()->getBlockTable()->getAt(name); !block) {
      printfTerminalLsp(questions.unknownBlock, name);
    }
  }
  return getYesNoByString(questions.askAligned, true, aligned);
}

OdDbObjectIdArray markWithPoints(const OdDbCurve& curve, const OdArray<double>& distances) {
  const OdGeVector3d normal = normalOfMarks(curve);
  // The mark stands along the X axis of the UCS.
  const double rotation = normal == ucsNormalVector() ? OdaPI2 - ecsAngle(ucsXDir(), normal) : 0;
  OdDbObjectIdArray ids;
  for (const OdGePoint3d& place : placesOn(curve, distances)) {
    auto point = newEntity<OdDbPoint>(place);
    point->setNormal(normal);
    point->setEcsRotation(rotation < OdaPI2 ? rotation : 0);
    if (OdDbObjectId id = lmutads::postToDb(std::move(point))) ids.append(id);
  }
  return ids;
}

OdDbObjectIdArray markWithBlocks(const OdDbCurve& curve, const OdArray<double>& distances, OdDbObjectId block,
                                 bool aligned) {
  const OdGeVector3d normal = normalOfMarks(curve);
  const bool isTilted = !normal.isParallelTo(OdGeVector3d::kZAxis) || castTo<OdDb3dPolyline>(&curve);
  const auto scale = curDatabase()->cannoscale();
  OdDbObjectIdArray ids;
  for (const OdGePoint3d& place : placesOn(curve, distances)) {
    auto reference = newEntity<OdDbBlockReference>(place, block);
    reference->setNormal(normal);
    OdGeVector3d along = isTilted ? ucsXDir() : OdGeMatrix3d::planeToWorld(normal).column(0);
    if (aligned) curve.getFirstDeriv(place, along);
    reference->setRotation(ecsAngle(along, normal));
    if (auto* contexts = query<OdDbObjectContextInterface>(reference.get()); contexts && scale) {
      contexts->addContext(reference.get(), *scale);
    }
    if (OdDbObjectId id = lmutads::postToDb(std::move(reference))) ids.append(id);
  }
  return ids;
}
