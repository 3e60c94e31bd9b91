#include "hatch/association_recompute.h"

#include <set>

#include "annotation/hatch.h"
#include "blocks/block_reference.h"
#include "boundary/loop_finder.h"
#include "boundary/loop_geometry.h"
#include "boundary/loop_nesting.h"
#include "database/block_record.h"
#include "database/follow_up.h"
#include "entities/curve.h"
#include "geometry/curve3d.h"

namespace {

constexpr int mostObjects = 1000;  // beyond them a loop isn't searched for after every command

bool isCurve(OdDbObjectId id) { return id.objectClass() && id.objectClass()->isDerivedFrom(OdDbCurve::desc()); }
bool areCurves(const OdDbObjectIdArray& ids) { return std::all_of(ids.begin(), ids.end(), isCurve); }

int rankOf(const HatchLoopInfo& loop) {
  return loop.loopType & OdDbHatch::kExternal ? 0 : loop.loopType & OdDbHatch::kOutermost ? 1 : 2;
}

int countOfContents(OdDbObjectId id) {
  if (id.objectClass() != OdDbBlockReference::desc()) return 0;
  const auto reference = open<OdDbBlockReference>(id);
  const auto block = open<OdDbBlockTableRecord>(reference ? reference->blockTableRecord() : OdDbObjectId());
  int count = 0;
  if (block) {
    for ([[maybe_unused]] OdDbObjectId part : block->newIterator()) ++count;
  }
  return count;
}

bool isTooComplex(const OdDbObjectIdArray& ids) {
  int count = ids.length();
  for (OdDbObjectId id : ids) {
    if (count > mostObjects) break;
    count += countOfContents(id);
  }
  return count > mostObjects;
}

// Whichever way and in whichever order the curves run.
bool sameCurveSet(const HatchLoopInfo& a, const HatchLoopInfo& b) {
  if (a.curves.size() != b.curves.size()) return false;
  std::vector<const OdGeCurve2d*> left;
  for (const auto& curve : b.curves) left.push_back(curve.get());
  for (const auto& curve : a.curves) {
    const OdGeCurve2dPtr reversed = curve->copy();
    reversed->reverseParam();
    const auto match = std::find_if(left.begin(), left.end(), [&](const OdGeCurve2d* other) {
      return sameCurve(*curve, *other) || sameCurve(*reversed, *other);
    });
    if (match == left.end()) return false;
    left.erase(match);
  }
  return true;
}

std::optional<double> commonHeight(const OdGePoint3dArray& points, const OdGeVector3d& normal) {
  if (points.isEmpty()) return {};
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(normal);
  const double height = (toPlane * points.first()).z;
  const auto isLevel = [&](const OdGePoint3d& p) { return std::abs((toPlane * p).z - height) <= 1e-6; };
  if (!std::all_of(points.begin(), points.end(), isLevel)) return {};
  return height;
}

}  // namespace

bool HatchAssocRecompute::run() {
  if (externalLostErasedObject() || !loadLoops() || checkComplexity()) return false;
  for (OdDbObjectId changed : changed_) {
    if (!processChangedObject(changed)) return false;
  }
  const auto isUnchanged = [](const OldLoop& old) { return old.state == State::kUnchanged; };
  if (std::all_of(loops_.begin(), loops_.end(), isUnchanged)) return true;

  HatchLoopList rebuilt = rebuildDroppedObjects(), texts = findTextBoxLoops();
  std::vector<HatchLoopInfo*> found, result;
  for (const OldLoop& old : loops_) {
    if (old.state == State::kUnchanged) found.push_back(old.loop.get());
    if (old.state == State::kReplaced) found.push_back(old.replacement.get());
  }
  for (const auto& loop : rebuilt) found.push_back(loop.get());
  HatchLoopSorter sorter(hatch_.normal(), std::move(found));
  sorter.sort();
  if (!sorter.getAllLoops(result)) return false;  // nothing is left to fill
  placeTextBoxes(result, texts);

  removeAllHatchLoops(hatch_);
  for (const HatchLoopInfo* loop : result) appendLoopToHatch(*loop, hatch_);
  followHeight();
  return true;
}

// Loops are flat: that their boundaries went up or down shows only in these. The hatch goes as far as they did, for it
// needn't lie at their height.
void HatchAssocRecompute::followHeight() {
  const auto* oldHatch = castTo<OdDbHatch>(objectBeforeCommand(hatch_.objectId()));
  if (!oldHatch) oldHatch = &hatch_;
  OdDbObjectIdArray ids;
  hatch_.getAssocObjIds(ids);
  OdGePoint3dArray before, now;
  for (OdDbObjectId id : ids) {
    const auto curve = open<OdDbCurve>(id);
    if (!curve) continue;
    const auto* oldCurve = castTo<OdDbCurve>(objectBeforeCommand(id));
    if (const OdGeCurve3dPtr shape = curve->getGeCurve()) shape->addSpanningPoints(now);
    if (const OdGeCurve3dPtr shape = (oldCurve ? oldCurve : curve.get())->getGeCurve())
      shape->addSpanningPoints(before);
  }
  const auto from = commonHeight(before, oldHatch->normal()), to = commonHeight(now, hatch_.normal());
  if (from && to) hatch_.setElevation(oldHatch->elevation() + *to - *from);
}

bool HatchAssocRecompute::externalLostErasedObject() const {
  for (int i = 0; i < hatch_.numLoops(); ++i) {
    if (!(hatch_.loopTypeAt(i) & OdDbHatch::kExternal)) continue;
    OdDbObjectIdArray ids;
    hatch_.getAssocObjIdsAt(i, ids);
    for (OdDbObjectId id : ids) {
      if (id.isErased() && changed_.contains(id)) return true;
    }
  }
  return false;
}

bool HatchAssocRecompute::loadLoops() {
  for (int i = 0; i < hatch_.numLoops(); ++i) {
    loops_.emplace_back().loop = hatchLoopToInfo(hatch_, i);
    if (!loops_.back().loop) return false;
  }
  std::stable_sort(loops_.begin(), loops_.end(),
                   [](const OldLoop& a, const OldLoop& b) { return rankOf(*a.loop) < rankOf(*b.loop); });
  return true;
}

bool HatchAssocRecompute::checkComplexity() const {
  for (OdDbObjectId changed : changed_) {
    for (const OldLoop& old : loops_) {
      if (!old.loop->boundaryIds.contains(changed)) continue;
      OdDbObjectIdArray ids = old.loop->boundaryIds;
      std::erase_if(ids, [](OdDbObjectId id) { return id.isErased(); });
      if (isTooComplex(ids)) return true;
    }
  }
  return false;
}

// False: the hatch can't follow.
bool HatchAssocRecompute::processChangedObject(OdDbObjectId changed) {
  for (OldLoop& old : loops_) {
    if (old.state != State::kUnchanged) continue;
    HatchLoopInfo& loop = *old.loop;
    if (!loop.boundaryIds.contains(changed)) continue;
    OdDbObjectIdArray ids = loop.boundaryIds;
    if (areCurves(ids)) loop.loopType &= ~OdDbHatch::kTextbox;
    std::erase_if(ids, [](OdDbObjectId id) { return id.isErased(); });
    if (ids.isEmpty()) {
      old.state = State::kDropped;
      continue;
    }
    // Of coincident edges the first one counts: the oldest object's.
    std::sort(ids.begin(), ids.end(), [](OdDbObjectId a, OdDbObjectId b) { return a.handle() < b.handle(); });
    if (loop.loopType & OdDbHatch::kDerived) {
      if (!replaceDerived(old, ids)) return false;
    } else if (loop.loopType & OdDbHatch::kTextbox) {
      old.state = State::kDropped;
      for (OdDbObjectId id : ids) ++textBoxCounts_[id];
    } else if (!areCurves(ids)) {
      old.state = State::kDropped;
      for (OdDbObjectId id : ids) {
        if (!droppedObjects_.contains(id)) droppedObjects_.append(id);
      }
    } else if (!replaceSelected(old, ids)) {
      return false;
    }
  }
  return true;
}

void HatchAssocRecompute::take(CKvBoundLoopBuilder& builder, const OdDbObjectIdArray& ids, bool withFrame) const {
  builder.prepare(hatch_.normal());
  builder.addObjects(ids);
  if (withFrame) builder.addExtentsFrame();
  builder.evaluateHatch();
}

// A loop found around a point is looked for there again, then among the outlines of all, then among all loops.
bool HatchAssocRecompute::replaceDerived(OldLoop& old, const OdDbObjectIdArray& ids) {
  const bool isExternal = old.loop->loopType & OdDbHatch::kExternal;
  CKvBoundLoopBuilder builder(false, true), framed(false, true);
  take(builder, ids);
  foundDuplicate_ = false;
  for (int pass = 1; pass <= 3 && !old.replacement; ++pass) {
    HatchLoopList candidates;
    if (pass == 1) builder.getLoopsAtPoint(old.loop->seedPoint, candidates);
    if (pass == 2 && !isExternal) take(framed, ids, true), framed.getOuterLoops(candidates);
    if (pass == 3) builder.getLoops(candidates);
    if (candidates.empty()) continue;
    const Candidate chosen =
        isExternal ? selectForExternal(candidates, ids) : selectBySeed(candidates, *old.loop, pass == 2);
    if (chosen != candidates.end()) old.replacement = std::move(*chosen);
  }
  if (!old.replacement) {
    old.state = foundDuplicate_ ? State::kDuplicate : State::kDropped;
    return !isExternal || foundDuplicate_;
  }
  HatchLoopInfo& loop = *old.replacement;
  if (isExternal && hasIdOutside(*old.loop, loop.boundaryIds)) return false;
  old.state = State::kReplaced;
  loop.loopType |= OdDbHatch::kDerived;
  loop.seedPoint = old.loop->seedPoint;
  loop.boundaryIds = ids;
  return true;
}

// A loop made of selected curves is whatever loop they form now.
bool HatchAssocRecompute::replaceSelected(OldLoop& old, const OdDbObjectIdArray& ids) {
  CKvBoundLoopBuilder builder(false, false);
  take(builder, ids);
  HatchLoopList candidates;
  builder.getLoops(candidates);
  if (candidates.empty()) {
    old.state = State::kDropped;
    return true;
  }
  if (old.loop->loopType & OdDbHatch::kExternal && candidates.size() > 1 && !candidates[0]->isClosed) return false;
  old.replacement = std::move(candidates[0]);
  old.replacement->boundaryIds = ids;
  old.state = State::kReplaced;
  return true;
}

const HatchAssocRecompute::OldLoop* HatchAssocRecompute::replacedBySame(const HatchLoopInfo& candidate) const {
  for (const OldLoop& old : loops_) {
    if (old.replacement && sameCurveSet(candidate, *old.replacement)) return &old;
  }
  return nullptr;
}

HatchAssocRecompute::Candidate HatchAssocRecompute::selectForExternal(HatchLoopList& candidates,
                                                                      const OdDbObjectIdArray& ids) {
  for (Candidate c = candidates.begin(); c != candidates.end(); ++c) {
    const HatchLoopInfo& candidate = **c;
    const auto isOnLoop = [&](OdDbObjectId id) { return candidate.boundaryIds.contains(id); };
    if (!std::all_of(ids.begin(), ids.end(), isOnLoop)) continue;
    const OldLoop* taken = replacedBySame(candidate);
    if (!taken) return c;
    const HatchLoopInfo& other = *taken->replacement;
    foundDuplicate_ |= !hasIdOutside(candidate, other.boundaryIds) && !hasIdOutside(other, candidate.boundaryIds);
  }
  return candidates.end();
}

HatchAssocRecompute::Candidate HatchAssocRecompute::selectBySeed(HatchLoopList& candidates, const HatchLoopInfo& old,
                                                                 bool outermostOnly) {
  // One that replaced a loop just like the old one may do so twice.
  const auto twin = std::find_if(loops_.begin(), loops_.end(), [&](const OldLoop& other) {
    return other.loop.get() != &old && isSameHatchLoop(*other.loop, &old);
  });
  Candidate best = candidates.end();
  double nearest = std::numeric_limits<double>::max();
  for (Candidate c = candidates.begin(); c != candidates.end(); ++c) {
    if (outermostOnly && !((*c)->loopType & OdDbHatch::kOutermost)) continue;
    double distance = 0;
    booleanLoopFromLoop(**c, hatch_.normal()).pointLocation(old.seedPoint, distance);
    if (distance >= nearest) continue;
    if (const OldLoop* taken = replacedBySame(**c)) {
      foundDuplicate_ = true;
      if (twin == loops_.end() || taken != &*twin) continue;
    }
    best = c, nearest = distance;
  }
  return best;
}

HatchLoopList HatchAssocRecompute::rebuildDroppedObjects() const {
  HatchLoopList loops;
  if (droppedObjects_.isEmpty()) return loops;
  CKvBoundLoopBuilder builder(false, false);
  take(builder, droppedObjects_);
  builder.getLoops(loops);
  return loops;
}

HatchLoopList HatchAssocRecompute::findTextBoxLoops() const {
  HatchLoopList loops;
  OdDbObjectIdArray ids;
  for (const auto& [id, count] : textBoxCounts_) ids.append(id);
  if (ids.isEmpty()) return loops;
  CKvBoundLoopBuilder builder(false, false);
  take(builder, ids);
  builder.appendTextBoxLoops(loops);
  return loops;
}

// A text belongs to the first outer loop that it touches. One outside of all becomes an area of its own.
void HatchAssocRecompute::placeTextBoxes(std::vector<HatchLoopInfo*>& result, HatchLoopList& texts) {
  if (texts.empty()) return;
  OdArray<OdGeBooleanLoop> outer;
  for (const HatchLoopInfo* loop : result) {
    if (loop->loopType & OdDbHatch::kExternal) outer.append(booleanLoopFromLoop(*loop, hatch_.normal()));
  }
  std::map<OdDbObjectId, HatchLoopInfo*> outside;
  for (const auto& text : texts) {
    const OdDbObjectId id = text->boundaryIds.first();
    const OdGeBooleanLoop shape = booleanLoopFromLoop(*text, hatch_.normal());
    const auto around = std::find_if(outer.begin(), outer.end(), [&](const OdGeBooleanLoop& loop) {
      return boxesOverlap(loop.extents(), shape.extents());
    });
    if (around == outer.end()) {
      outside[id] = text.get();
      continue;
    }
    text->loopType |= OdDbHatch::kTextbox | (around->contains(shape) ? OdDbHatch::kOutermost : OdDbHatch::kExternal);
    result.push_back(text.get());
    --textBoxCounts_[id];
  }
  for (const auto& [id, text] : outside) {
    if (textBoxCounts_[id] <= 0) continue;
    text->loopType |= OdDbHatch::kExternal;
    result.push_back(text);
  }
}
