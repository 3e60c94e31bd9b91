#include "drag/preview_entity.h"

#include "editor/selection_set.h"
#include "graphics/draw.h"

PakEntity::PakEntity(const SelectionSet& selection, bool resetFromSource) : resetFromSource_(resetFromSource) {
  fillFromSelection(selection);
}

bool PakEntity::fillFromSelection(const SelectionSet& selection) {
  const bool any = fillFromIds(selection.ids());
  showsHidden_ = true;
  return any;
}

bool PakEntity::fillFromIds(const OdDbObjectIdArray& ids) {
  clear();
  for (auto id = ids.rbegin(); id != ids.rend(); ++id) {
    if (open<OdDbEntity>(*id)) sources_.append(*id);
  }
  return !isEmpty();
}

bool PakEntity::fillFromEntities(OdDbEntityArray entities) {
  clear();
  for (auto& entity : entities) {
    if (entity) images_.append(cloneOf(*entity)), originals_.append(std::move(entity));
  }
  return !isEmpty();
}

void PakEntity::prepareDragClones() {
  accumulated_ = {};
  waiting_.clear(), images_.clear();
  for (const auto& original : originals_) images_.append(cloneOf(*original));
}

void PakEntity::clear() {
  sources_.clear(), originals_.clear(), images_.clear(), waiting_.clear();
  accumulated_ = {};
  showsHidden_ = false;
  contentChanges();
}

void PakEntity::makeImages() const {
  images_.reserve(sources_.size());
  for (OdDbObjectId id : sources_) {
    auto source = open<OdDbEntity>(id);
    images_.append(source && source->cloneMeForDragging() ? cloneOf(*source) : nullptr);
    OdDbEntity* image = images_.last().get();
    if (showsHidden_ && image && image->visibility() == OdDb::kInvisible) image->setVisibility(OdDb::kVisible);
  }
}

// A circle that is stretched becomes an ellipse.
static void transform(std::unique_ptr<OdDbEntity>& image, const OdGeMatrix3d& matrix) {
  if (image->transformBy(matrix) == eOk) return;
  std::unique_ptr<OdDbEntity> other;
  if (image->getTransformedCopy(matrix, other) == eOk && other) image = std::move(other);
}

const OdDbEntityArray& PakEntity::images() const {
  if (images_.isEmpty()) makeImages();
  const std::vector<OdGeMatrix3d> waiting = std::exchange(waiting_, {});
  for (size_t i = 0; i < images_.size() && !waiting.empty(); ++i) {
    if (!images_[i]) continue;
    auto source = resetFromSource_ && i < sources_.size() ? open<OdDbEntity>(sources_[i]) : Opened<OdDbEntity>();
    if (source) {
      images_[i] = cloneOf(*source);
      transform(images_[i], accumulated_);
    } else {
      for (const OdGeMatrix3d& matrix : waiting) transform(images_[i], matrix);
    }
  }
  return images_;
}

OdResult PakEntity::getGeomExtents(OdGeExtents3d& extents) const {
  OdGeExtents3d box;
  const OdDbEntityArray& shown = images();
  for (size_t i = 0; i < shown.size(); ++i) {
    OdGeExtents3d one;
    if (shown[i]) {
      shown[i]->getGeomExtents(one);
    } else if (auto source = open<OdDbEntity>(sources_[i])) {
      if (source->getGeomExtents(one) == eOk) one.transformBy(accumulated_);
    }
    box.addExt(one);
  }
  if (!box.isValid()) return eInvalidInput;
  extents.addExt(box);
  return eOk;
}

bool PakEntity::subWorldDraw(OdGiWorldDraw* draw) const {
  const OdDbEntityArray& shown = images();
  for (size_t i = 0; i < shown.size() && !draw->regenAbort(); ++i) {
    if (shown[i]) {
      draw->geometry().draw(shown[i].get());
    } else if (auto source = open<OdDbEntity>(sources_[i])) {
      draw->geometry().pushModelTransform(accumulated_);
      draw->geometry().draw(source.get());
      draw->geometry().popModelTransform();
    }
  }
  return true;
}

static bool onlyMoves(const OdGeMatrix3d& matrix) { return matrix == OdGeMatrix3d::translation(matrix.translation()); }

std::optional<OdGeVector3d> PakEntity::way() const {
  return onlyMoves(accumulated_) ? std::optional(accumulated_.translation()) : std::nullopt;
}

OdResult PakEntity::subTransformBy(const OdGeMatrix3d& matrix) {
  if (matrix == OdGeMatrix3d::kIdentity) return eOk;
  accumulated_ = matrix * accumulated_;
  if (!waiting_.empty() && onlyMoves(waiting_.back()) && onlyMoves(matrix)) {
    waiting_.back() = matrix * waiting_.back();
  } else {
    waiting_.push_back(matrix);
  }
  return eOk;
}
