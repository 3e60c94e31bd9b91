// Dimensions on a reference whose file was written anew: its objects are found by their places.
#include "annotation/dimension.h"
#include "annotation/dimension_association.h"
#include "annotation/leader.h"
#include "annotation/nested_entity.h"
#include "annotation/radial_dimension.h"
#include "blocks/block_contents.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "entities/segmented_curve.h"
#include "entities/vertex.h"
#include "entities/viewport.h"
#include "geometry/arc3d.h"
#include "geometry/composite3d.h"
#include "geometry/same_place.h"

namespace {

using Ref = OdDbOsnapPointRef;

bool isPlaced(const Ref& reference, const OdGePoint3d& point, const OdGePoint3d* other = nullptr) {
  Ref::Place place;
  const OdGeTol same(1e-6 * std::max(1.0, 1e-6 * point.distanceTo({})));
  return reference.find(point, place, other) && place.point.isEqualTo(point, same);
}

// Numbers of the segments that may have the point, counted from 1.
std::vector<int> segmentsAt(const OdDbCurve& polyline, Ref::OsnapType type, const OdGePoint3d& point) {
  std::vector<int> segments;
  if (type == Ref::kCen) {
    const auto shape = polyline.getGeCurve();
    const auto* chain = dynamic_cast<const OdGeCompositeCurve3d*>(shape.get());
    for (int i = 0; chain && i < chain->numPieces(); ++i) {
      const auto* arc = dynamic_cast<const OdGeCircArc3d*>(&chain->piece(i));
      if (arc && arc->center().isEqualTo(point, OdGeTol(1e-6))) segments.push_back(i + 1);
    }
    return segments;
  }
  OdGePoint3d closest;
  double param = 0, last = 0;
  if (polyline.getClosestPointTo(point, closest) || polyline.getParamAtPoint(closest, param)) return {};
  polyline.getEndParam(last);
  const int count = int(std::lround(last)), at = int(param + 1e-6);
  for (int segment : {at, at - 1, param < 1e-6 ? count - 1 : -1})  // a closed one ends where it begins
    if (segment >= 0 && segment < count) segments.push_back(segment + 1);
  return segments;
}

class Search {
 public:
  Search(const Ref& reference, const OdGePoint3d& point) : reference_(reference), point_(point) {}

  // The path leads to the container that shows this block.
  void lookInto(OdDbObjectId block, const OdGeMatrix3d& toWorld, const OdDbObjectIdArray& path) {
    constexpr int deepest = 50;
    if (!block || path.length() > deepest || std::abs(toWorld.det()) < 1e-12) return;
    const OdGePoint3d there = toWorld.inverse() * point_;
    const auto look = [&](const OdDbEntity& object) {
      OdDbObjectIdArray own = path;
      own.append(object.objectId());
      const auto* insert = castTo<OdDbBlockReference>(&object);
      if (insert) lookInto(insert->blockTableRecord(), toWorld * insert->blockTransform(), own);
      if (!insert || reference_.osnapType() == Ref::kIns) tryOn(object, there, own);
    };
    const size_t before = found.size();
    forEachInBlockAt(block, there, look);
    if (reference_.osnapType() != Ref::kCen || found.size() != before) return;
    forEachInBlock(block, [&](const OdDbEntity& object) {  // beside its arc
      OdGePoint3dArray centers;
      const bool isOther = !castTo<OdDbBlockReference>(&object) && !dynamic_cast<const SegmentedCurve*>(&object);
      if (isOther) object.getOsnapPoints(OdDb::kSnapCenter, 0, there, there, {}, centers);
      constexpr double near = 1e-3;  // only sorts out what can't be it
      const auto isHere = [&](const OdGePoint3d& center) {
        return (toWorld * center).convert2d().distanceTo(point_.convert2d()) < near;
      };
      if (!isOther || std::ranges::any_of(centers, isHere)) look(object);
    });
  }

  std::vector<Ref> found;

 private:
  void tryOn(const OdDbEntity& object, const OdGePoint3d& there, const OdDbObjectIdArray& path) {
    if (reference_.isCrossing()) return addCrossed(object, there, path);
    const auto* polyline = dynamic_cast<const SegmentedCurve*>(&object);
    const Ref::OsnapType type = reference_.osnapType();
    if (!polyline) return tryWith(path, 0, paramAt(object, there));
    const OdDbObjectIdArray vertices = vertexIdsOf(object);
    for (int segment : segmentsAt(*polyline, type, there)) {
      OdDbObjectIdArray own = path;
      if (size_t(segment) <= vertices.size()) own.append(vertices[size_t(segment - 1)]);
      tryWith(own, segment, reference_.nearPointParam());
    }
  }
  void addCrossed(const OdDbEntity& object, const OdGePoint3d& there, const OdDbObjectIdArray& path) {
    const auto* curve = castTo<OdDbCurve>(&object);
    OdGePoint3d closest;
    const double reach = slackAt(there);
    const bool isHere = curve && curve->getClosestPointTo(there, closest) == eOk && closest.distanceTo(there) <= reach;
    if (!isHere) return;
    found.push_back(named(path, 0));
  }
  double paramAt(const OdDbEntity& object, const OdGePoint3d& there) const {
    const auto* curve = castTo<OdDbCurve>(&object);
    const bool isTold = reference_.osnapType() == Ref::kNear || reference_.osnapType() == Ref::kQuad;
    double param = reference_.nearPointParam(), last = 0;
    OdGePoint3d closest;
    if (!curve || !isTold || curve->getClosestPointTo(there, closest) || curve->getParamAtPoint(closest, param))
      return param;
    const auto shape = curve->getGeCurve();
    const bool isLine = shape && shape->type() == OdGeType::lineSeg && !curve->getEndParam(last) && last != 0;
    return isLine ? param / last : param;
  }
  void tryWith(const OdDbObjectIdArray& path, int segment, double param) {
    Ref other = named(path, segment);
    other.setNearPointParam(param);
    const bool isEnd = reference_.osnapType() == Ref::kStart || reference_.osnapType() == Ref::kEnd;
    for (const Ref::OsnapType type : {reference_.osnapType(), isEnd ? Ref::kStart : Ref::kNone, Ref::kEnd}) {
      other.setOsnapType(type);
      if (type != Ref::kNone && isPlaced(other, point_)) return found.push_back(other);
      if (!isEnd) return;
    }
  }

  Ref named(const OdDbObjectIdArray& path, int segment) const {
    Ref other = reference_;
    OdDbFullSubentPath full{path, {OdDb::kEdgeSubentType, segment}};
    OdArray<OdDbHandle> handles;
    splitXrefIdPath(full.objectIds, handles);
    other.setIdPath(full), other.setXrefHandles(handles);
    return other;
  }

  const Ref& reference_;
  const OdGePoint3d point_;
};

}  // namespace

std::vector<OdDbOsnapPointRef> OdDbOsnapPointRef::allAt(const OdGePoint3d& point) const {
  if (path_.objectIds.isEmpty() || isFoot()) return {};
  OdGeMatrix3d toWorld;
  OdDbObjectIdArray containers;
  OdDbObjectId block;  // that the last of them shows
  for (OdDbObjectId id : path_.objectIds) {
    const auto viewport = open<OdDbViewport>(id);
    const auto insert = open<OdDbBlockReference>(id);
    if (!viewport && !insert) break;
    toWorld = toWorld * (viewport ? viewport->modelToPaper() : insert->blockTransform());
    block = viewport ? id.database()->getModelSpaceId() : insert->blockTableRecord();
    containers.append(id);
  }
  Search search(*this, point);
  search.lookInto(block, toWorld, containers);
  if (!isCrossing()) return std::move(search.found);
  const bool crossesItself = otherPath_.objectIds.isEmpty();
  if (!crossesItself && otherPath_.objectIds.first() != path_.objectIds.first()) return {};
  for (const OdDbOsnapPointRef& one : search.found) {
    for (const OdDbOsnapPointRef& other : search.found) {
      OdDbOsnapPointRef both = one;
      if (!crossesItself) both.setIntIdPath(other.getIdPath()), both.setXrefIntHandles(other.xrefHandles());
      if ((crossesItself || &one != &other) && isPlaced(both, point)) return {both};
    }
  }
  return {};
}

bool OdDbDimAssoc::findAgain(const std::function<bool(const OdDbOsnapPointRef&)>& isSought) {
  const auto annotation = open<OdDbEntity>(dimension_);
  const auto* dimension = castTo<OdDbDimension>(annotation.get());
  const auto* round = dynamic_cast<const RoundDimension*>(dimension);
  const auto* leader = castTo<OdDbLeader>(annotation.get());
  std::array<std::vector<OdDbOsnapPointRef>, 4> found;
  for (int i = 0; i < 4; ++i) {
    const OdDbOsnapPointRef* reference = pointRef(i);
    if (!reference || reference->getIdPath().objectIds.isEmpty() || !isSought(*reference)) continue;
    const OdGePoint3d* own = dimension ? dimension->associationPoint(i) : nullptr;
    const OdGePoint3d point = own ? *own : leader ? leader->vertexAt(0) : reference->point();
    if (!own && !leader) continue;
    found[size_t(i)] = reference->allAt(point);
    const OdGePoint3d* other = own && i < 2 ? dimension->associationPoint(1 - i) : nullptr;
    if (isPlaced(*reference, point, other)) found[size_t(i)].insert(found[size_t(i)].begin(), *reference);
    std::erase_if(found[size_t(i)], [&](const OdDbOsnapPointRef& one) {
      OdDbOsnapPointRef::Place place;
      if (!round || !one.find(point, place) || place.radius <= 0) return false;
      return std::abs(place.radius - round->chordPoint().distanceTo(*round->associationPoint(1))) > 1e-6;
    });
    if (found[size_t(i)].empty()) return false;
  }
  // Those that lay on one object still do, if there is such a one.
  const auto old = references_;
  const auto areOnOne = [](const OdDbOsnapPointRef& a, const OdDbOsnapPointRef& b) {
    return a.xrefHandles() == b.xrefHandles() && a.getIdPath().objectIds == b.getIdPath().objectIds;
  };
  for (size_t i = 0; i < 4; ++i) {
    if (found[i].empty()) continue;
    const auto together = [&](const OdDbOsnapPointRef& one) {
      int count = 0;
      for (size_t k = 0; k < 4; ++k)
        count += !found[k].empty() && areOnOne(*old[k], *old[i]) &&
                 std::ranges::any_of(found[k], [&](const auto& other) { return areOnOne(other, one); });
      return count;
    };
    const OdDbOsnapPointRef& best = *std::ranges::max_element(found[i], {}, together);
    const bool isSame = areOnOne(best, *old[i]) && best.osnapType() == old[i]->osnapType() &&
                        best.getIdPath().subentId.index == old[i]->getIdPath().subentId.index &&
                        best.xrefIntHandles() == old[i]->xrefIntHandles();
    if (!isSame) setPointRef(int(i), &best);
  }
  return true;
}
