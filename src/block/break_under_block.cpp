#include "block/break_under_block.h"

#include "app/object_lists.h"
#include "blocks/block_reference.h"
#include "boundary/boundary_objects.h"
#include "database/block_record.h"
#include "database/external_references.h"
#include "database/objects_of_class.h"
#include "database/unrecorded.h"
#include "draw/wipeout.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "entities/curve.h"
#include "geometry/plane.h"
#include "geometry/polygon.h"
#include "geometry/tolerances.h"
#include "images/block_mask.h"
#include "trim/cut.h"

static constexpr int chords = 50;  // for a full circle

static std::vector<BoundaryEntity> outlineOf(OdDbObjectId id) {
  const auto reference = open<OdDbBlockReference>(id);
  if (!reference) return {};
  const OdGeVector3d normal = reference->normal();
  auto loops = outlinesOf({id}, normal, reference->position().asVector().dotProduct(normal), true, false);
  std::erase_if(loops, [](const BoundaryEntity& loop) { return !loop.entity; });
  return loops;
}

static std::vector<OdGePoint3dArray> pointsOf(const std::vector<BoundaryEntity>& outline) {
  std::vector<OdGePoint3dArray> loops;
  for (const BoundaryEntity& loop : outline) addBoundaryPoints(*loop.entity, chords, loops.emplace_back());
  return loops;
}

// While this module is loaded, wipeouts below blocks are updated when the blocks change.
static class Connection final : KvApDocManagerReactor {
 public:
  Connection() {
    loopsAround = [](OdDbObjectId id) { return pointsOf(outlineOf(id)); };
    kvDocManagerPtr()->addReactor(this);
  }
  ~Connection() override {
    kvDocManagerPtr()->removeReactor(this);
    loopsAround = nullptr;
  }

 private:
  void documentCreated(KvApDocument* document) override {
    const Unrecorded unrecorded(document->database());
    for (OdDbObjectId id : objectsOfClass(*document->database(), CKvBlockBreakReactorData::desc()))
      if (const auto data = open<CKvBlockBreakReactorData>(id, OdDb::kForWrite); !isStoredElsewhere(*data))
        data->detachForeignWipeouts();
  }
} connection;

static OdDbObjectIdArray curvesNear(const OdDbBlockReference& reference) {
  OdGeExtents3d box;
  if (reference.getGeomExtents(box)) return {};
  SelectionSet crossed;
  static const OdResBufList curves{{-4, L"<OR"},      {0, L"LINE"},   {0, L"ARC"},     {0, L"SPLINE"},
                                   {0, L"*POLYLINE"}, {0, L"CIRCLE"}, {0, L"ELLIPSE"}, {-4, L"OR>"}};
  box.transformBy(kvedGetCurrentUCS().inverse());
  kvedSSGet(L"C", {box.minPoint, box.maxPoint}, crossed, curves);
  OdDbObjectIdArray ids = crossed.ids();
  // Excludes polygon meshes, for example.
  std::erase_if(ids, [](OdDbObjectId id) { return !id.objectClass()->isDerivedFrom(OdDbCurve::desc()); });
  return ids;
}

static bool isInside(const std::vector<OdGePoint3dArray>& loops, const OdGeMatrix3d& toPlane,
                     const OdGePoint3d& point) {
  const auto isIn = [&](OdGePoint3dArray loop) {
    for (OdGePoint3d& corner : loop) corner.transformBy(toPlane);
    return isInside(loop, (toPlane * point).convert2d());
  };
  return std::ranges::count_if(loops, isIn) % 2;
}

static OdGeDoubleArray sortedParams(const OdDbCurve& curve, const OdGePoint3dArray& points) {
  OdGeDoubleArray params;
  for (const OdGePoint3d& point : points) {
    OdGePoint3d on;
    double param;
    if (curve.getClosestPointTo(point, on) == eOk && curve.getParamAtPoint(on, param) == eOk) params.append(param);
  }
  std::ranges::sort(params);
  return params;
}

// Removes the parts of the curve within the outline. False if there are none.
static bool cutCurve(OdDbObjectId id, const std::vector<BoundaryEntity>& outline,
                     const std::vector<OdGePoint3dArray>& loops, const OdGePlane& plane) {
  TrimRecord record;
  record.objectId = id;
  {
    const auto curve = open<OdDbCurve>(id);
    OdGePoint3dArray points;
    for (const BoundaryEntity& loop : outline) {
      curve->intersectWith(loop.entity.get(), OdDb::kOnBothOperands, plane, points);
    }
    const OdGeDoubleArray crossings = sortedParams(*curve, points);
    if (crossings.isEmpty()) return false;
    double first = 0, last = 0;
    curve->getStartParam(first);
    curve->getEndParam(last);
    OdGeDoubleArray bounds{first}, within;
    bounds.append(crossings);
    bounds.append(last);
    const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(plane.normal());
    for (int i = 1; i < bounds.length(); ++i) {
      const double middle = (bounds[i - 1] + bounds[i]) / 2;
      OdGePoint3d point;
      const bool isPiece = bounds[i] - bounds[i - 1] > 1e-9 && curve->getPointAtParam(middle, point) == eOk;
      if (isPiece && isInside(loops, toPlane, point)) within.append(middle);
    }
    if (within.isEmpty() || !choosePieces(*curve, crossings, within, 1e-9, record)) return false;
  }
  applyTrim(record);
  return true;
}

// For symbols without a closed outline, such as an open contact: cuts out the part between the outermost points where
// the symbol's lines meet the curve.
static bool cutBetweenEnds(OdDbObjectId id, const OdDbEntityArray& symbol, const OdGePlane& plane) {
  TrimRecord record;
  record.objectId = id;
  {
    const auto curve = open<OdDbCurve>(id);
    if (curve->isClosed()) return false;  // ambiguous: either part might be meant
    OdGePoint3dArray points;
    for (const auto& part : symbol) {
      curve->intersectWith(part.get(), OdDb::kOnBothOperands, plane, points);
      const auto* line = castTo<OdDbCurve>(part.get());
      OdGePoint3d ends[2], on;
      if (!line || line->getStartPoint(ends[0]) || line->getEndPoint(ends[1])) continue;
      for (const OdGePoint3d& end : ends) {  // the line may overlap the curve
        if (curve->getClosestPointTo(end, on) == eOk && isSamePlace(on, end)) points.append(end);
      }
    }
    const OdGeDoubleArray met = sortedParams(*curve, points);
    if (met.isEmpty() || met.last() - met.first() < 1e-9) return false;
    const OdGeDoubleArray ends{met.first(), met.last()}, middle{(met.first() + met.last()) / 2};
    if (!choosePieces(*curve, ends, middle, 1e-9, record)) return false;
  }
  applyTrim(record);
  return true;
}

void breakBlockReference(OdDbObjectId id, BreakMode mode) {
  const std::vector<BoundaryEntity> outline = outlineOf(id);
  const std::vector<OdGePoint3dArray> loops = pointsOf(outline);
  if (loops.empty() && mode == BreakMode::kHide) return;
  if (mode == BreakMode::kHide) {
    OdDbObjectIdArray wipeouts;
    for (size_t i = 0; i < loops.size(); ++i) {
      if (const OdDbObjectId made = createWipeout(loops[i], outline[i].entity.get())) wipeouts.append(made);
    }
    kvedDrawOrderInherit(id, wipeouts, kBelowReference);
    attachBlockBreakData(id, wipeouts, true);
    return kvutPrintf(Text{0, L"\nMasks added behind the block: %d"}, wipeouts.length());
  }
  const auto reference = open<OdDbBlockReference>(id);
  const OdGePlane plane(reference->position(), reference->normal());
  OdDbEntityArray symbol;
  if (loops.empty()) reference->explode(symbol);
  int cut = 0;
  for (OdDbObjectId curve : curvesNear(*reference)) {
    const bool isEditable = !lmutads::isObjLocked(curve) && lmutads::isObjInCurrentSpace(curve) &&
                            (!lmutads::isRefEditting() || lmutads::isObjInWorkset(curve));
    if (!isEditable) continue;
    cut += loops.empty() ? cutBetweenEnds(curve, symbol, plane) : cutCurve(curve, outline, loops, plane);
  }
  kvutPrintf(Text{0, L"\nCurves cut: %d"}, cut);
}

void alignWithCurve(OdDbObjectId id) {
  const auto reference = open<OdDbBlockReference>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  const OdGeVector3d normal = reference->normal();
  for (OdDbObjectId curveId : curvesNear(*reference)) {
    const auto curve = open<OdDbCurve>(curveId);
    OdGePoint3d on;
    OdGeVector3d along;
    if (curve->getClosestPointTo(reference->position(), on) || !isSamePlace(on, reference->position())) continue;
    if (curve->getFirstDeriv(on, along)) continue;
    along = along - normal * along.dotProduct(normal);
    const double turn = normal.perpVector().angleTo(along, normal) - reference->rotation();
    reference->transformBy(OdGeMatrix3d::rotation(turn, normal, reference->position()));
    return;
  }
}
