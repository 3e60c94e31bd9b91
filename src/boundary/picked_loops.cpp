#include "boundary/picked_loops.h"

#include "annotation/hatch.h"
#include "app/object_lists.h"
#include "blocks/attribute.h"
#include "boundary/loop_geometry.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/current_space.h"
#include "editor/output.h"
#include "entities/mtext.h"
#include "entities/polyline.h"
#include "entities/polyline2d.h"
#include "geometry/arc2d.h"
#include "images/raster_image.h"
#include "images/underlay_reference.h"

CKvHatchLoopBuilder::CKvHatchLoopBuilder(bool simpleText)
    : CKvBoundLoopBuilder(simpleText, true), appendEntityFn(convertPolylineType) {
  setInterrupt(&patience_);
}
CKvHatchLoopBuilder::~CKvHatchLoopBuilder() { clear(); }

void CKvHatchLoopBuilder::clear() {
  reset();
  added_.clear();
  removed_.clear();
  mark_ = 0;
  for (const DrawnBoundary& drawn : drawn_) {
    if (!keepsDrawn_) eraseObjectIds({drawn.id});
  }
  drawn_.clear();
  clearSelectedObjects();
  for (const auto& loop : loops_) eraseObjectIds(loop->displayIds);
  loops_.clear();
  needsEvaluation_ = true;
  appendEntityFn = convertPolylineType;
  hatchFn = nullptr;
}

// ---- Steps ----

// Adds the boundaries of a step, or removes them.
void CKvHatchLoopBuilder::apply(const LoopRecord& record, bool present) {
  for (HatchLoopInfo* loop : record.loops) {
    for (OdDbObjectId id : loop->displayIds) {
      if (auto entity = open<OdDbEntity>(id, OdDb::kForWrite)) {
        entity->setVisibility(present ? OdDb::kVisible : OdDb::kInvisible);
      }
    }
    highlightObjectIds(loop->displayIds, present);
    loop->isShown = present;
  }
  for (OdDbObjectId id : record.selected) {
    if (present) {
      selected_.insert(id);
    } else {
      selected_.erase(id);
    }
  }
  highlightObjectIds(record.selected, present);
  for (DrawnBoundary* drawn : record.drawn) drawn->isActive = present;
}

bool CKvHatchLoopBuilder::addSelectedObjects(const OdDbObjectIdArray& ids) {
  LoopRecord record;
  std::set<OdDbObjectId> known = selected_;
  for (OdDbObjectId id : ids) {
    if (known.insert(id).second) record.selected.append(id);
  }
  if (record.selected.isEmpty()) return false;
  apply(record, true);
  added_.push_back(std::move(record));
  return true;
}

void CKvHatchLoopBuilder::addDrawnBoundaries(const OdDbObjectIdArray& ids, bool keepsEntities) {
  LoopRecord record;
  const OdDbObjectIdArray active = activeDrawnBoundaries();
  std::set<OdDbObjectId> known(active.begin(), active.end());
  for (OdDbObjectId id : ids) {
    if (!known.insert(id).second) continue;
    drawn_.push_back({id});
    record.drawn.push_back(&drawn_.back());
  }
  if (!record.drawn.empty()) added_.push_back(std::move(record));
  keepsDrawn_ = keepsEntities;
}

bool CKvHatchLoopBuilder::removeBoundaryObject(OdDbObjectId id) {
  LoopRecord record;
  const auto drawn = std::find_if(drawn_.begin(), drawn_.end(),
                                  [&](const DrawnBoundary& one) { return one.id == id && one.isActive; });
  if (selected_.count(id)) {
    record.selected = {id};
  } else if (drawn != drawn_.end()) {
    record.drawn = {&*drawn};
  } else if (HatchLoopInfo* loop = findShownLoopWithObject(id)) {
    record.loops = {loop};
  } else {
    return false;
  }
  apply(record, false);
  removed_.push_back(std::move(record));
  return true;
}

bool CKvHatchLoopBuilder::undoLastAdd() {
  if (undoableAddCount() <= 0) return false;
  apply(added_.back(), false);
  added_.pop_back();
  return true;
}
void CKvHatchLoopBuilder::undoAddsToMark() {
  while (undoLastAdd()) {
  }
}
bool CKvHatchLoopBuilder::undoLastRemove() {
  if (removed_.empty()) return false;
  apply(removed_.back(), true);
  removed_.pop_back();
  return true;
}
void CKvHatchLoopBuilder::undoAllRemoves() {
  while (undoLastRemove()) {
  }
}

// ---- Queries ----

int CKvHatchLoopBuilder::activeBoundaryCount() const {
  return int(std::count_if(loops_.begin(), loops_.end(), [](const auto& loop) { return loop->isShown; })) +
         activeDrawnBoundaries().length() + int(selected_.size());
}

bool CKvHatchLoopBuilder::boundariesChanged() const {
  for (size_t i = 0; i < added_.size(); ++i) {
    const bool wasThere = int(i) < mark_;
    for (const HatchLoopInfo* loop : added_[i].loops) {
      if (loop->isShown != wasThere) return true;
    }
  }
  return !selected_.empty() || !activeDrawnBoundaries().isEmpty();
}

OdDbObjectIdArray CKvHatchLoopBuilder::activeDrawnBoundaries() const {
  OdDbObjectIdArray ids;
  for (const DrawnBoundary& drawn : drawn_) {
    if (drawn.isActive) ids.append(drawn.id);
  }
  return ids;
}

void CKvHatchLoopBuilder::clearSelectedObjects() {
  highlightObjectIds({selected_.begin(), selected_.end()}, false);
  selected_.clear();
}

HatchLoopInfo* CKvHatchLoopBuilder::findShownLoopWithObject(OdDbObjectId id) const {
  for (const auto& loop : loops_) {
    if (loop->isShown && loop->displayIds.contains(id)) return loop.get();
  }
  return nullptr;
}

bool CKvHatchLoopBuilder::highlightBoundaryObject(OdDbObjectId id, bool on) {
  if (selected_.count(id) || activeDrawnBoundaries().contains(id)) {
    highlightObjectIds({id}, on);
    return true;
  }
  const HatchLoopInfo* loop = findShownLoopWithObject(id);
  if (loop) highlightObjectIds(loop->displayIds, on);
  return loop;
}

// ---- Outlines ----

OdDbObjectIdArray CKvHatchLoopBuilder::createLoopBoundaryEntities(const HatchLoopInfo& loop, const OdGeVector3d& normal,
                                                                  double elevation, bool asPolyline) {
  OdDbObjectIdArray ids;
  for (auto& curve : buildLoopPolylines(loop, normal, elevation, asPolyline)) {
    if (OdDbObjectId id = appendEntityFn(std::move(curve))) ids.append(id);
  }
  return ids;
}

// Stores a loop, with the objects that show it.
HatchLoopInfo* CKvHatchLoopBuilder::showLoop(std::unique_ptr<HatchLoopInfo> loop, const OdDbObjectIdArray& outline) {
  for (OdDbObjectId id : outline) {
    if (auto entity = open<OdDbEntity>(id, OdDb::kForWrite)) entity->setColorIndex(0);
  }
  loop->displayIds = outline;
  loops_.push_back(std::move(loop));
  return loops_.back().get();
}

// Converts a loop to the form in which a pick would find it.
static void asFound(HatchLoopInfo& loop) {
  OdGeHatchLoop edges;
  edges.edges = loopEdgeCurves(loop, OdGeVector3d::kZAxis);
  if (edges.edges.length() == 2 && edges.edges[0]->type() == OdGeType::circArc &&
      edges.edges[1]->type() == OdGeType::circArc) {
    const auto& half = static_cast<const OdGeCircArc2d&>(*edges.edges[0]);
    const auto& other = static_cast<const OdGeCircArc2d&>(*edges.edges[1]);
    if (half.center() == other.center()) {  // both halves of a circle
      OdGeCurve2dPtr circle = std::make_unique<OdGeCircArc2d>(half.center(), half.radius());
      edges.edges.clear();
      edges.edges.append(std::move(circle));
    }
  }
  edges.tags.resize(edges.edges.size());
  edges.putInOrder(1e-6);
  loop.curves = std::move(edges.edges);
  loop.vertices.clear();
  loop.bulges.clear();
  edgeTypesOfCurves(loop.curves, loop.edgeTypes);
  loop.loopType &= ~OdDbHatch::kPolyline;
}

void CKvHatchLoopBuilder::loadHatchLoops(const OdDbHatch& hatch, double elevation, OdDbObjectIdArray& outlines) {
  if (mark_ > 0 || !loops_.empty()) return;
  LoopRecord record;
  for (int i = 0; i < hatch.numLoops(); ++i) {
    auto loop = hatchLoopToInfo(hatch, i);
    if (loop->loopType & OdDbHatch::kDerived) asFound(*loop);
    const OdDbObjectIdArray outline = createLoopBoundaryEntities(*loop, hatch.normal(), elevation, false);
    outlines.append(outline);
    record.loops.push_back(showLoop(std::move(loop), outline));
  }
  added_.push_back(std::move(record));
  mark_ = int(added_.size());
}

// ---- Helper functions ----

OdDbObjectId convertPolylineType(std::unique_ptr<OdDbEntity> entity) {
  const OdDbObjectId id = lmutads::postToDb(std::move(entity));
  const bool light = shortVariable(L"PLINETYPE") > 0;
  if (id.objectClass() == OdDbPolyline::desc() && !light && convertTo2dPolyline(id)) {
    kvutPrintf(L"\n   --- convert Polyline To 2dPolyline Failed, create Ent as Polyline.");
  }
  if (id.objectClass() == OdDb2dPolyline::desc() && light && convertToLightweight(id)) {
    kvutPrintf(L"\n   --- convert 2dPolyline To Polyline Failed, create Ent as 2dPolyline.");
  }
  return id;
}

double getUcsPlaneElevation() {
  const OdGeVector3d origin = kvedGetCurrentUCS().origin().asVector();
  return realVariable(L"ELEVATION") + origin.dotProduct(ucsNormalVector());
}

DrawOrder drawOrderRelation(OdDbObjectId first, OdDbObjectId second) {
  OdDbObjectIdArray ids{first, second};
  lmutads::sortAarryByDrawOrder(ids);
  return ids.first() == first ? kBelowReference : kAboveReference;
}

static bool isPicture(OdDbObjectId id) {
  return id.objectClass()->isDerivedFrom(OdDbImage::desc()) ||
         id.objectClass()->isDerivedFrom(OdDbUnderlayReference::desc());
}

OdDbObjectIdArray outlinesOf(OdDbObjectIdArray boundary) {
  std::erase_if(boundary, isPicture);
  return boundary;
}

void putBesideBoundary(const OdDbObjectIdArray& hatches, OdDbObjectIdArray boundary, DrawOrder relation) {
  if (boundary.isEmpty()) return;
  lmutads::sortAarryByDrawOrder(boundary);
  if (relation != kBelowReference) return void(kvedDrawOrderInherit(boundary.last(), hatches, relation));
  const auto lowest = std::ranges::find_if_not(boundary, isPicture);
  // An image above the outline would hide the hatches.
  const auto hidden = std::find_if(lowest, boundary.end(), isPicture);
  if (lowest != boundary.end() && hidden == boundary.end())
    kvedDrawOrderInherit(*lowest, hatches, kBelowReference);
  else
    kvedDrawOrderInherit(*std::find_if(boundary.rbegin(), boundary.rend(), isPicture), hatches, kAboveReference);
}
