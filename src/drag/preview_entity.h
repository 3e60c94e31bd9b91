// Represents a set of objects as a single entity in drag previews. Never added to a drawing.
#pragma once
#include "editor/dragged_set.h"
#include "entities/entity.h"

class SelectionSet;

class PakEntity : public OdDbEntity, public DraggedSet {
 public:
  PakEntity() = default;
  explicit PakEntity(const SelectionSet& selection) { fillFromSelection(selection); }
  explicit PakEntity(const OdDbObjectIdArray& ids) { fillFromIds(ids); }

  // Returns false if none of the objects can be displayed. The last selected one comes first.
  bool fillFromSelection(const SelectionSet& selection);
  bool fillFromIds(const OdDbObjectIdArray& ids);
  bool fillFromEntities(OdDbEntityArray entities);  // takes ownership of entities that aren't in a drawing
  void prepareDragClones();                         // recreates the copies and resets the transform
  void clear();

  const OdDbEntityArray& images() const;  // created and transformed lazily, since typed answers don't need them
  bool isEmpty() const { return sources_.isEmpty() && originals_.isEmpty(); }
  // An additional drawable, shown untransformed; owned by the caller.
  void setBeside(const OdGiDrawable* other) { beside_ = other; }
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;

 private:
  OdGeMatrix3d placed() const override { return accumulated_; }
  void drawAtOriginalPosition(OdGiWorldDraw* draw) const override;
  const OdGiDrawable* beside() const override { return beside_; }
  size_t count() const { return sources_.isEmpty() ? originals_.size() : sources_.size(); }
  const OdDbEntity* image(size_t i) const;

  // If an object can't be cloned for dragging, its image is null, and the object itself is drawn with the transform.
  OdDbObjectIdArray sources_;  // empty if created from entities that aren't in a drawing
  OdDbEntityArray originals_;
  mutable OdDbEntityArray images_;
  mutable std::vector<int> placings_;  // value of placing_ when each image was last updated
  int placing_ = 1;
  OdGeMatrix3d accumulated_;
  const OdGiDrawable* beside_ = nullptr;
  bool showsHidden_ = false;
};
