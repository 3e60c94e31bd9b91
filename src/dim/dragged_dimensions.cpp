#include "annotation/angular_dimension.h"
#include "annotation/linear_dimension.h"
#include "annotation/radial_dimension.h"
#include "app/module_part.h"
#include "dim/extension_origins.h"
#include "dim/new_dimension.h"
#include "editor/grips.h"
#include "editor/snap.h"
#include "geometry/tolerances.h"

namespace {

// The points of a dimension or leader after its grips were dragged to an object snap.
struct DraggedPoints {
  DimAssocPointRefs references;  // those that can be attached, or still are
  OdArray<int> left;             // those that were dragged off their objects
  bool areAttached = false;      // whether the dragged ones can be attached
};

bool isStillAttached(const OdDbOsnapPointRef* reference, const OdDbEntity& annotation, int index) {
  const auto point = associatedPoint(annotation, index);
  const auto other = index < 2 ? associatedPoint(annotation, 1 - index) : std::nullopt;
  const OdGePoint3d* from = other ? &*other : nullptr;
  OdDbOsnapPointRef::Place place;
  return reference && reference->find(*point, place, from, from) && isSamePlace(place.point, *point);
}

DraggedPoints draggedPoints(const OdDbEntity& annotation, const OsnapPointRef& snap) {
  DraggedPoints found;
  const auto* before = castTo<OdDbEntity>(objectBeforeCommand(annotation.objectId()));
  const auto association = open<OdDbDimAssoc>(kvdbGetDimAssocId(&annotation));
  const bool isRound = dynamic_cast<const RoundDimension*>(&annotation);
  for (int i = 0; i < 4; ++i) {
    const auto point = associatedPoint(annotation, i);
    if (!point) continue;
    const OdDbOsnapPointRef* reference = association ? association->pointRef(i) : nullptr;
    const bool isAttached = isStillAttached(reference, annotation, i);
    if (isAttached)
      found.references.append(recordOf(*reference, i, *point));
    else if (before && !isSamePlace(*point, *associatedPoint(*before, i)))
      found.left.append(i);
    // Radius and diameter are attached only by their centre.
    const bool isAtSnap = isSamePlace(*point, snap.place()) && (!isRound || (i == 1 && snap.snap == Snap::kCenter));
    if (isAtSnap) found.areAttached |= isAttached || recordPickedPointRef(found.references, i);
  }
  // An arc length is measured along a single arc, including its centre.
  const auto isOnSameArc = [&](const DimAssocPointRef& one) {
    return one.path.objectIds == found.references[0].path.objectIds;
  };
  if (castTo<OdDbArcDimension>(&annotation))
    found.areAttached &= found.references.length() == 3 && std::ranges::all_of(found.references, isOnSameArc);
  return found;
}

void attachToSnap(OdDbObjectId id, const OsnapPointRef& snap) {
  const auto annotation = open<OdDbEntity>(id, OdDb::kForWrite);
  DraggedPoints points = annotation ? draggedPoints(*annotation, snap) : DraggedPoints();
  if (!points.areAttached) return;
  if (auto* dimension = castTo<OdDbDimension>(annotation.get())) {
    if (dynamic_cast<const LinearDimension*>(dimension)) measureOneObject(points.references);
    if (!readDimAssocLfac(*dimension)) storeDimLfacOverride(*dimension, computeTransSpatialDimLfac(points.references));
  }
  for (int index : points.left) OdDbDimAssoc::detach(id, index);
  if (createDimAssociativity(id, points.references))
    open<OdDbDimAssoc>(kvdbGetDimAssocId(annotation.get()), OdDb::kForWrite)->followGeometry();
}

// Attaches the points of dimensions and leaders that are dragged to an object snap by their grips.
class DraggedDimensions final : public ModulePart {
 public:
  DraggedDimensions() {
    setGripsDragged([](const OdDbObjectIdArray& objects) {
      OsnapPointRef snap;
      if (!kvedOsnapPointRef(snap)) return;
      for (OdDbObjectId id : objects) attachToSnap(id, snap);
    });
  }
  ~DraggedDimensions() override { setGripsDragged(nullptr); }
};
REGISTER_PART(DraggedDimensions);

}  // namespace
