#include "drag/preview_entity.h"

#include "editor/selection.h"
#include "editor/selection_set.h"
#include "entities/resumable_loop.h"
#include "graphics/draw.h"

// For selected faces and edges, only these are shown.
bool PakEntity::fillFromSelection(const SelectionSet& selection) {
  const auto hasParts = [](const SelectedObject& object) { return !object.parts.isEmpty(); };
  if (std::ranges::any_of(selection, hasParts)) {
    OdDbEntityArray all;
    for (const SelectedObject& object : selection) {
      for (auto& part : copiesOfParts(object)) all.append(std::move(part));
      const auto whole = hasParts(object) ? Opened<OdDbEntity>() : open<OdDbEntity>(object.id);
      if (whole) all.append(cloneOf(*whole));
    }
    return fillFromEntities(std::move(all));
  }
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
  for (auto& entity : entities)
    if (entity) originals_.append(std::move(entity));
  return !isEmpty();
}

void PakEntity::prepareDragClones() {
  accumulated_ = {};
  ++placing_;
}

void PakEntity::clear() {
  sources_.clear();
  originals_.clear();
  images_.clear();
  placings_.clear();
  accumulated_ = {};
  showsHidden_ = false;
  contentChanges();
}

// Nonuniform scaling replaces a circle by an ellipse.
static void transform(std::unique_ptr<OdDbEntity>& image, const OdGeMatrix3d& matrix) {
  if (matrix == OdGeMatrix3d::kIdentity || image->transformBy(matrix) == eOk) return;
  std::unique_ptr<OdDbEntity> other;
  if (image->getTransformedCopy(matrix, other) == eOk && other) image = std::move(other);
}

// Always starts from the original object, so that rounding errors don't accumulate.
const OdDbEntity* PakEntity::image(size_t i) const {
  images_.resize(count());
  placings_.resize(count());
  std::unique_ptr<OdDbEntity>& image = images_[i];
  if (std::exchange(placings_[i], placing_) == placing_) return image.get();
  const auto source = sources_.isEmpty() ? Opened<OdDbEntity>() : open<OdDbEntity>(sources_[i]);
  if (source ? source->cloneMeForDragging() : !originals_.isEmpty()) {
    image = cloneOf(source ? *source : *originals_[i]);
    if (showsHidden_ && image->visibility() == OdDb::kInvisible) image->setVisibility(OdDb::kVisible);
    transform(image, accumulated_);
  } else {
    image = nullptr;
  }
  return image.get();
}

const OdDbEntityArray& PakEntity::images() const {
  for (size_t i = 0; i < count(); ++i) image(i);
  return images_;
}

OdResult PakEntity::getGeomExtents(OdGeExtents3d& extents) const {
  OdGeExtents3d box;
  for (size_t i = 0; i < count(); ++i) {
    OdGeExtents3d one;
    if (const OdDbEntity* shown = image(i)) {
      shown->getGeomExtents(one);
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
  ResumableLoop parts(draw);
  for (size_t i = parts.first(); i < count() && parts.continuesAt(i); ++i) {
    if (const OdDbEntity* shown = image(i)) {
      draw->geometry().draw(shown);
    } else if (auto source = open<OdDbEntity>(sources_[i])) {
      draw->geometry().pushModelTransform(accumulated_);
      draw->geometry().draw(source.get());
      draw->geometry().popModelTransform();
    }
  }
  if (beside_) draw->geometry().draw(beside_);
  return true;
}

void PakEntity::drawAtOriginalPosition(OdGiWorldDraw* draw) const {
  ResumableLoop parts(draw);
  for (size_t i = parts.first(); i < count() && parts.continuesAt(i); ++i) {
    const auto source = sources_.isEmpty() ? Opened<OdDbEntity>() : open<OdDbEntity>(sources_[i]);
    const OdDbEntity* const entity = source ? source.get() : sources_.isEmpty() ? originals_[i].get() : nullptr;
    std::unique_ptr<OdDbEntity> seen;
    if (showsHidden_ && entity && entity->visibility() == OdDb::kInvisible) {
      seen = cloneOf(*entity);
      seen->setVisibility(OdDb::kVisible);
    }
    if (entity) draw->geometry().draw(seen ? seen.get() : entity);
  }
}

OdResult PakEntity::subTransformBy(const OdGeMatrix3d& matrix) {
  if (matrix == OdGeMatrix3d::kIdentity) return eOk;
  accumulated_ = matrix * accumulated_;
  ++placing_;
  return eOk;
}
