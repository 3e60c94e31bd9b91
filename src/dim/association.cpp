#include "dim/association.h"

#include "annotation/angular_dimension.h"
#include "annotation/dimension.h"
#include "annotation/linear_dimension.h"
#include "annotation/ordinate_dimension.h"
#include "annotation/radial_dimension.h"
#include "annotation/viewport_factor.h"
#include "app/registration.h"
#include "core/translation.h"
#include "core/variables.h"
#include "editor/current_space.h"
#include "editor/output.h"
#include "entities/ellipse.h"
#include "entities/viewport.h"

namespace {

using Ref = OdDbOsnapPointRef;

bool leavesSpace(const OdDbFullSubentPath& path) {
  const OdDbObjectIdArray& ids = path.objectIds;
  if (ids.isEmpty()) return false;
  return (ids.length() > 1 && open<OdDbViewport>(ids[0])) || !lmutads::isObjInCurrentSpace(ids[0]);
}

// The point that other programs expect in the file for each type of object snap.
OdGePoint3d storedPoint(const DimAssocPointRef& record) {
  constexpr double none = 2e50;
  auto object = open<OdDbEntity>(record.path.objectIds.last());
  if (!object) return record.point;
  if (const auto* ellipse = castTo<OdDbEllipse>(object.get())) {
    return {ellipse->startAngle(), ellipse->endAngle(), none};
  }
  const bool isEnd = record.osnapType == Ref::kEnd || record.osnapType == Ref::kStart;
  return {0, 0, isEnd ? none : 0};
}

// Negative if the dimension has no defining point there.
int indexOfPoint(const OdDbDimension& dimension, const OdGePoint3d& point) {
  if (const auto* ordinate = castTo<OdDbOrdinateDimension>(&dimension)) {
    return ordinate->definingPoint().isEqualTo(point);
  }
  const bool isRound = dynamic_cast<const RoundDimension*>(&dimension) || castTo<OdDbArcDimension>(&dimension);
  if (isRound) return 1;
  for (int i : {2, 0, 1, 3}) {
    const OdGePoint3d* own = dimension.associationPoint(i);
    if (own && own->isEqualTo(point)) return i;
  }
  return -1;
}

// The start point of a perpendicular snap is only known once the dimension exists.
bool isFootThere(const Ref& foot, const DimAssocPointRef& record, OdDbObjectId dimension) {
  const auto drawn = open<OdDbDimension>(dimension);
  const OdGePoint3d* from = drawn && record.index < 2 ? drawn->associationPoint(1 - record.index) : nullptr;
  return !from || reproducesPoint(foot, record, from);
}

}  // namespace

void warnIfNotAssociative(const DimAssocPointRefs& references) {
  if (references.isEmpty() && shortVariable(L"DIMASSOC") == 2)
    kvedPrompt(Text{22564, L"\nThe dimension will not be associative."});
}

bool createDimAssociativity(OdDbObjectId dimension, const DimAssocPointRefs& records, bool isTransSpatial) {
  if (shortVariable(L"DIMASSOC") != 2 || records.isEmpty() || !dimension.isResident()) return false;
  auto association = std::make_unique<OdDbDimAssoc>();
  int flags = 0;
  const Ref* last = nullptr;
  for (const DimAssocPointRef& record : records) {
    if (record.path.objectIds.isEmpty()) return false;
    Ref reference = pointRefOf(record);
    reference.setPoint(storedPoint(record));
    if (record.osnapType == Ref::kPerp || record.osnapType == Ref::kTan) {
      reference.setLastPointRef(last ? *last : Ref());
      if (!isFootThere(reference, record, dimension)) continue;
    }
    isTransSpatial = isTransSpatial || leavesSpace(record.path) || leavesSpace(record.otherPath);
    if (association->setPointRef(record.index, &reference)) return false;
    last = association->pointRef(record.index);
    flags |= 1 << record.index;
  }
  if (!flags) return false;
  association->setAssociativityFlag(flags);
  association->setTransSpatial(isTransSpatial);
  OdDbObjectId id;
  if (OdDbDimAssoc::post(std::move(association), dimension, id)) return false;
  if (auto opened = open<OdDbEntity>(dimension, OdDb::kForWrite, kOpenOnLockedLayer)) {
    opened->addPersistentReactor(id);
  }
  return true;
}

ViewportFactor computeTransSpatialDimLfac(const DimAssocPointRefs& records, OdDbObjectId* viewport) {
  OdDbObjectId common;
  for (const DimAssocPointRef& record : records) {
    const OdDbObjectIdArray& ids = record.path.objectIds;
    if (ids.length() < 2 || !open<OdDbViewport>(ids[0]) || lmutads::isObjInCurrentSpace(ids.last())) continue;
    if (common && common != ids[0]) return {};
    common = ids[0];
  }
  auto shown = open<OdDbViewport>(common);
  if (!shown) return {};
  if (viewport) *viewport = common;
  return -1 / shown->customScale();
}

bool findDimAssocPointRef(OdDbObjectId id, const OdGePoint3d& point, DimAssocPointRef& record) {
  auto dimension = open<OdDbDimension>(id);
  auto association = open<OdDbDimAssoc>(kvdbGetDimAssocId(dimension.get()));
  if (!association) return false;
  const int index = indexOfPoint(*dimension, point);
  const bool isCrossing = index < 0;  // for an angle between two lines: the vertex
  const Ref *reference = association->pointRef(std::max(index, 0)), *crossed = association->pointRef(2);
  if (!reference || (isCrossing && !crossed)) return false;
  record = recordOf(*reference, index, point);
  if (isCrossing) {
    record.osnapType = Ref::kApint;
    record.otherPath = crossed->getIdPath();
    record.otherXrefHandles = crossed->xrefHandles();
  }
  return true;
}

ViewportFactor computeDimLfacFromAssoc(OdDbObjectId dimension, const OdGePoint3d& point) {
  DimAssocPointRef record;
  return findDimAssocPointRef(dimension, point, record) ? computeTransSpatialDimLfac({record}) : ViewportFactor();
}

ViewportFactor readDimAssocLfac(const OdDbDimension& dimension) { return storedViewportFactor(dimension); }

// Services for other modules.
static bool recordPointRefOfModules(DimAssocPointRefs& records, int point, int, int) {
  return recordPickedPointRef(records, point);
}
static bool createAssociativityOfModules(OdDbObjectId dimension, const DimAssocPointRefs& records, bool transSpatial) {
  return createDimAssociativity(dimension, records, transSpatial);
}
static const Registration recorder("recordPickedPointRef", &recordPointRefOfModules);
static const Registration creator("createDimAssociativity", &createAssociativityOfModules);
