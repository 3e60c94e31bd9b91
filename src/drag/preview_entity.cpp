#include "drag/preview_entity.h"

#include "editor/selection_set.h"
#include "graphics/draw.h"

PakEntity::PakEntity(const SelectionSet& selection, bool resetFromSource) : resetFromSource_(resetFromSource) {
  fillFromSelection(selection);
}

bool PakEntity::fillFromSelection(const SelectionSet& selection) {
  if (!fillFromIds(selection.ids())) return false;
  for (auto& image : images_) {
    if (image && image->visibility() == OdDb::kInvisible) image->setVisibility(OdDb::kVisible);
  }
  return true;
}

bool PakEntity::fillFromIds(const OdDbObjectIdArray& ids) {
  clear();
  for (auto id = ids.rbegin(); id != ids.rend(); ++id) take(*id);
  return !sources_.isEmpty();
}

bool PakEntity::fillFromEntities(OdDbEntityArray entities) {
  clear();
  for (auto& entity : entities) {
    if (entity) images_.append(cloneOf(*entity)), originals_.append(std::move(entity));
  }
  return !images_.isEmpty();
}

void PakEntity::take(OdDbObjectId id) {
  auto source = open<OdDbEntity>(id);
  if (!source) return;
  std::unique_ptr<OdDbEntity> image;
  if (source->cloneMeForDragging()) {
    image = cloneOf(*source);
    if (!image) return;
  }
  sources_.append(id);
  images_.append(std::move(image));
}

bool PakEntity::prepareDragClones() {
  accumulated_ = {};
  for (size_t i = 0; i < originals_.size(); ++i) images_[i] = cloneOf(*originals_[i]);
  if (!originals_.isEmpty()) return true;
  OdDbObjectIdArray ids;
  ids.swap(sources_);
  images_.clear();
  for (OdDbObjectId id : ids) take(id);
  return !sources_.isEmpty();
}

void PakEntity::clear() {
  sources_.clear(), originals_.clear(), images_.clear();
  accumulated_ = {};
}

OdResult PakEntity::getGeomExtents(OdGeExtents3d& extents) const {
  OdGeExtents3d box;
  for (size_t i = 0; i < images_.size(); ++i) {
    OdGeExtents3d one;
    if (images_[i]) {
      images_[i]->getGeomExtents(one);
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
  for (size_t i = 0; i < images_.size() && !draw->regenAbort(); ++i) {
    if (images_[i]) {
      draw->geometry().draw(images_[i].get());
    } else if (auto source = open<OdDbEntity>(sources_[i])) {
      draw->geometry().pushModelTransform(accumulated_);
      draw->geometry().draw(source.get());
      draw->geometry().popModelTransform();
    }
  }
  return true;
}

// A circle that is stretched becomes an ellipse.
static void transform(std::unique_ptr<OdDbEntity>& image, const OdGeMatrix3d& matrix) {
  if (image->transformBy(matrix) == eOk) return;
  std::unique_ptr<OdDbEntity> other;
  if (image->getTransformedCopy(matrix, other) == eOk && other) image = std::move(other);
}

OdResult PakEntity::subTransformBy(const OdGeMatrix3d& matrix) {
  if (matrix == OdGeMatrix3d::kIdentity) return eOk;
  accumulated_ = matrix * accumulated_;
  for (size_t i = 0; i < images_.size(); ++i) {
    if (!images_[i]) continue;
    auto source = resetFromSource_ && i < sources_.size() ? open<OdDbEntity>(sources_[i]) : Opened<OdDbEntity>();
    if (source) images_[i] = cloneOf(*source);
    transform(images_[i], source ? accumulated_ : matrix);
  }
  return eOk;
}
