// Stands for a whole set of objects while they are dragged. It is never added to a drawing.
#pragma once
#include "editor/dragged_set.h"
#include "entities/entity.h"

class SelectionSet;

class PakEntity : public OdDbEntity, public DraggedSet {
 public:
  PakEntity() = default;
  explicit PakEntity(const SelectionSet& selection) { fillFromSelection(selection); }
  explicit PakEntity(const OdDbObjectIdArray& ids) { fillFromIds(ids); }

  // False when none of them can be shown. The last selected comes first.
  bool fillFromSelection(const SelectionSet& selection);
  bool fillFromIds(const OdDbObjectIdArray& ids);
  bool fillFromEntities(OdDbEntityArray entities);  // takes free objects over
  void prepareDragClones();                         // fresh images, and no transform
  void clear();

  const OdDbEntityArray& images() const;  // made and moved when somebody looks: typed answers need none
  bool isEmpty() const { return sources_.isEmpty() && originals_.isEmpty(); }
  void setBeside(const OdGiDrawable* other) { beside_ = other; }  // shows as well, as it is; the caller's
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;

 private:
  OdGeMatrix3d placed() const override { return accumulated_; }
  void drawWhereTheyLay(OdGiWorldDraw* draw) const override;
  const OdGiDrawable* beside() const override { return beside_; }
  size_t count() const { return sources_.isEmpty() ? originals_.size() : sources_.size(); }
  const OdDbEntity* image(size_t i) const;

  // Where an object refuses to be cloned for dragging, its image is null and it is drawn itself under the transform.
  OdDbObjectIdArray sources_;  // empty when free objects were taken over
  OdDbEntityArray originals_;
  mutable OdDbEntityArray images_;
  mutable std::vector<int> placings_;  // as of which one each image is
  int placing_ = 1;
  OdGeMatrix3d accumulated_;
  const OdGiDrawable* beside_ = nullptr;
  bool showsHidden_ = false;
};
