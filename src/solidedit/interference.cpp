#include "solidedit/interference.h"

#include <set>

#include "blocks/block_contents.h"
#include "blocks/block_reference.h"
#include "database/database.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/output.h"
#include "entities/spatial_index.h"
#include "solidedit/operands.h"
#include "solids/solid3d.h"
#include "viewport/view_fitting.h"

namespace {

using Visit = std::function<bool(const BodyEntity&, const OdGeMatrix3d&)>;

bool isBody(const OdDbEntity* entity) { return castTo<OdDb3dSolid>(entity) || castTo<OdDbBody>(entity); }

// Stops and returns false if the visitor returns false or a block can't be read.
bool visitBodies(const OdDbBlockReference& reference, const OdGeMatrix3d& outer, const Visit& visit) {
  const NestedWalk walk;
  const OdGeMatrix3d toWorld = outer * reference.blockTransform();
  bool goesOn = true;
  lmutads::travelBlockTableRecord(reference.blockTableRecord(), [&](OdDbEntity* part) {
    if (!goesOn || !(goesOn = walk.goesOn())) return;
    if (isBody(part)) goesOn = visit(dynamic_cast<BodyEntity&>(*part), toWorld);
    if (const auto* nested = castTo<OdDbBlockReference>(part)) goesOn = visitBodies(*nested, toWorld, visit);
  });
  return goesOn;
}

}  // namespace

OdDbObjectId TemporaryCopies::add(const OdDbEntity& part, const OdGeMatrix3d& toWorld, bool isVisible) {
  std::unique_ptr<OdDbEntity> copy;
  if (part.getTransformedCopy(toWorld, copy) != eOk) return {};
  copy->setVisibility(isVisible ? OdDb::kVisible : OdDb::kInvisible);
  const OdDbObjectId id = lmutads::postToDb(std::move(copy));
  if (id) ids_.append(id);
  return id;
}

void TemporaryCopies::erase() {
  for (OdDbObjectId id : ids_)
    if (auto copy = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer)) copy->erase();
  ids_.clear();
}

bool holdsBody(OdDbObjectId id) {
  const auto entity = open<OdDbEntity>(id);
  if (isBody(entity.get())) return true;
  const auto* reference = castTo<OdDbBlockReference>(entity.get());
  return reference &&
         !visitBodies(*reference, {}, [](const BodyEntity& body, const auto&) { return !castTo<OdDb3dSolid>(&body); });
}

bool InterferenceSet::expand(const OdDbObjectIdArray& ids, OdDbObjectIdArray& solids) {
  for (OdDbObjectId id : ids) {
    const auto entity = open<OdDbEntity>(id);
    if (isBody(entity.get())) solids.append(id);
    const auto* reference = castTo<OdDbBlockReference>(entity.get());
    if (!reference) continue;
    const bool isCopied = visitBodies(*reference, {}, [&](const BodyEntity& part, const OdGeMatrix3d& toWorld) {
      const OdDbObjectId copy = copies_.add(part, toWorld, false);
      if (copy) solids.append(copy);
      return bool(copy);
    });
    if (!isCopied) return false;
  }
  return true;
}

InterferenceSet::Result InterferenceSet::check(const OdDbObjectIdArray& first, const OdDbObjectIdArray& second) {
  OdDbObjectIdArray ones, others;
  if (!expand(first, ones) || !expand(second, others)) return kFailed;
  firstCount_ = ones.length();
  secondCount_ = others.length();
  const bool isOneSet = others.isEmpty();
  if (isOneSet && ones.length() < 2) return kOnlyOne;

  const OdDbObjectIdArray& partners = isOneSet ? ones : others;
  const auto boxesOf = [](const OdDbObjectIdArray& ids) {
    std::vector<OdGeExtents3d> boxes(ids.size());
    for (size_t i = 0; i < ids.size(); ++i) {
      if (open<OdDbEntity>(ids[i])->getGeomExtents(boxes[i]) == eOk) continue;
      boxes[i] = {{-1e300, -1e300, -1e300}, {1e300, 1e300, 1e300}};  // bodies that can't be read may be anywhere
    }
    return boxes;
  };
  const auto boxes = boxesOf(ones), partnerBoxes = isOneSet ? boxes : boxesOf(others);
  std::vector<std::pair<OdDbObjectId, OdDbObjectId>> near;
  std::vector<Modeller::BodyPair> shapes;
  for (size_t i = 0; i < ones.size(); ++i) {
    for (size_t j = isOneSet ? i + 1 : 0; j < partners.size(); ++j) {
      if (areApart(boxes[i], partnerBoxes[j])) continue;
      const auto one = open<OdDbEntity>(ones[i]), other = open<OdDbEntity>(partners[j]);
      const auto &body = dynamic_cast<const BodyEntity&>(*one), &partner = dynamic_cast<const BodyEntity&>(*other);
      if (areApart(body, partner)) continue;
      near.push_back({ones[i], partners[j]});
      shapes.push_back({body.shape(), partner.shape()});
    }
  }
  const std::vector<BodyShape> shared = modeller().commonOfEach(shapes);
  for (size_t i = 0; i < near.size(); ++i) {
    const auto one = open<OdDbEntity>(near[i].first), other = open<OdDbEntity>(near[i].second);
    OdArray<std::unique_ptr<OdDbEntity>> common;
    failed_ += takeCommon(dynamic_cast<const BodyEntity&>(*one), dynamic_cast<const BodyEntity&>(*other), shared[i],
                          common) != eOk;
    if (!common.isEmpty()) pairs_.push_back({near[i].first, near[i].second, {}, std::move(common)});
  }
  return kChecked;
}

std::pair<int, int> InterferenceSet::involvedCounts() const {
  std::set<OdDbObjectId> first, second;
  for (const Pair& pair : pairs_) {
    first.insert(pair.first);
    (secondCount_ ? second : first).insert(pair.second);
  }
  return {int(first.size()), int(second.size())};
}

bool InterferenceSet::addToDrawing() {
  OdDbDatabase& drawing = *curDatabase();
  isInDrawing_ = true;
  for (Pair& pair : pairs_) {
    for (auto& piece : pair.common) {
      piece->setDatabaseDefaults();
      piece->setColor(drawing.interfereColor());
      const OdDbObjectId object = lmutads::postToDb(std::move(piece));
      if (!object) {
        deleteObjects();
        return false;
      }
      pair.objects.append(object);
    }
  }
  return true;
}

void InterferenceSet::deleteObjects() {
  if (!isInDrawing_) return;
  clearHighlight();
  for (const Pair& pair : pairs_)
    for (OdDbObjectId id : pair.objects)
      if (auto object = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer)) object->erase();
  pairs_.clear();
  copies_.erase();
  isInDrawing_ = false;
}

void InterferenceSet::step(bool forward, bool zooms) {
  if (pairs_.empty() || !isInDrawing_) return;
  const int last = pairCount() - 1;
  const bool isRound = current_ == (forward ? last : 0);
  if (zooms && isRound) {
    clearHighlight();
    current_ = -1;
  } else {
    current_ = isRound || current_ < 0 ? (forward ? 0 : last) : current_ + (forward ? 1 : -1);
    highlight(pairs_[size_t(current_)]);
  }
  if (!zooms) return;
  OdDbObjectIdArray seen;
  for (int i = 0; i <= last; ++i)
    if (current_ < 0 || i == current_) {
      seen.append(pairs_[size_t(i)].first);
      seen.append(pairs_[size_t(i)].second);
    }
  zoomToObjects(seen);
}

void InterferenceSet::highlight(const Pair& pair) {
  clearHighlight();
  highlighted_ = highlightsPairs ? OdDbObjectIdArray{pair.first, pair.second} : pair.objects;
  for (OdDbObjectId id : highlighted_) {
    if (copies_.ids().contains(id))
      open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer)->setVisibility(OdDb::kVisible);
    kvedRedraw(id, 3);
  }
}

void InterferenceSet::clearHighlight() {
  for (OdDbObjectId id : highlighted_) {
    if (id.isErased()) continue;
    kvedRedraw(id, 4);
    if (copies_.ids().contains(id))
      open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer)->setVisibility(OdDb::kInvisible);
  }
  highlighted_.clear();
}

void zoomToObjects(const OdDbObjectIdArray& ids) {
  const OdGeExtents3d all = extentsOf(ids);
  if (all.isValid()) zoomToBox(all);
}
