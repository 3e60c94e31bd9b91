#include "boundary/edited_loops.h"

#include "annotation/hatch.h"
#include "boundary/loop_geometry.h"

bool HatchLoopEntry::isUsable() const { return !isRemoved && !(loop->loopType & OdDbHatch::kTextbox); }

bool HatchLoopEntry::pointInLoop(OdGePoint2d point, double* distance) const {
  double nearest = 0;
  const OdGeBooleanLoop shape = booleanLoopFromLoop(*loop, OdGeVector3d::kZAxis);
  const OdGeLocation location = shape.pointLocation(point, distance ? *distance : nearest);
  return location == OdGeLocation::inside || location == OdGeLocation::onEdge;
}

bool HatchLoopEntry::ensureSeedPoint(const OdArray<OdDbObjectId>& tags) {
  constexpr int both = OdDbHatch::kExternal | OdDbHatch::kDerived;
  if (isRemoved || (loop->loopType & both) != both || pointInLoop(loop->seedPoint)) return false;
  const HatchLoopInfo::Curves curves = loopEdgeCurves(*loop, OdGeVector3d::kZAxis);
  const OdGeBoundBlock2d box = curvesBoundBlock(curves);
  const OdGePoint2d center = lerp(box.minPoint, box.maxPoint, 0.5);
  if (pointInLoop(center)) {
    loop->seedPoint = center;
  } else {
    const int own = tags.size() == curves.size() ? tags.find({}) : 0;
    if (own >= 0) loop->seedPoint = curves[own]->closestPointTo(center);
  }
  return true;
}

void HatchLoopEntry::addBoundaryIds(const OdArray<OdDbObjectId>& tags) {
  for (OdDbObjectId id : tags) {
    if (id && !loop->boundaryIds.contains(id)) loop->boundaryIds.append(id);
  }
}

bool CKvHatchLoops::loadFromHatch(const OdDbHatch& hatch) {
  entries_.clear();
  normal_ = hatch.normal();
  hatchId_ = hatch.objectId();
  for (int i = 0; i < hatch.numLoops(); ++i) {
    entries_.emplace_back().loop = hatchLoopToInfo(hatch, i);
    if (!hatch.associative()) entries_.back().loop->boundaryIds.clear();
  }
  return true;
}

int CKvHatchLoops::usableLoopCount() const {
  return int(std::count_if(entries_.begin(), entries_.end(), [](const auto& entry) { return entry.isUsable(); }));
}

bool CKvHatchLoops::applyToHatch(OdDbHatch& hatch) const {
  if (!usableLoopCount()) return false;
  hatch.setNormal(normal_);
  removeAllHatchLoops(hatch);
  for (const HatchLoopEntry& entry : entries_) {
    if (entry.isRemoved) continue;
    const HatchLoopInfo& loop = *entry.loop;
    OdGePoint2dArray vertices = loop.vertices;
    OdGeDoubleArray bulges = loop.bulges;
    const bool isPolyline = loop.curves.isEmpty() ||
                            (loop.loopType & OdDbHatch::kPolyline && curvesToPolyline(loop.curves, vertices, bulges));
    const bool isWritten = isPolyline ? appendPolylineLoop(loop.loopType, vertices, bulges, loop.boundaryIds, hatch)
                                      : appendEdgeLoop(loop.loopType, loop.curves, loop.boundaryIds, hatch);
    if (isWritten && loop.loopType & OdDbHatch::kDerived) hatch.appendSeedPoint(loop.seedPoint);
  }
  return true;
}
