// Stands for a whole set of objects while they are dragged. It is never added to a drawing.
#pragma once
#include "editor/dragged_set.h"
#include "entities/entity.h"

class SelectionSet;

class PakEntity : public OdDbEntity, public DraggedSet {
 public:
  PakEntity() = default;
  // resetFromSource: each transform starts from the objects themselves, so that many small ones don't add up errors.
  explicit PakEntity(const SelectionSet& selection, bool resetFromSource = false);
  explicit PakEntity(const OdDbObjectIdArray& ids) { fillFromIds(ids); }

  // False when none of them can be shown. The last selected comes first.
  bool fillFromSelection(const SelectionSet& selection);
  bool fillFromIds(const OdDbObjectIdArray& ids);
  bool fillFromEntities(OdDbEntityArray entities);  // takes free objects over
  void prepareDragClones();                         // fresh images, and no transform
  void clear();

  const OdDbEntityArray& images() const;  // made and moved when somebody looks: typed answers need none
  bool isEmpty() const { return sources_.isEmpty() && originals_.isEmpty(); }
  std::optional<OdGeVector3d> way() const override;
  OdResult getGeomExtents(OdGeExtents3d& extents) const override;

 protected:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  OdResult subTransformBy(const OdGeMatrix3d& matrix) override;

 private:
  void makeImages() const;

  // Where an object refuses to be cloned for dragging, its image is null and it is drawn itself under the transform.
  OdDbObjectIdArray sources_;  // empty when free objects were taken over
  OdDbEntityArray originals_;
  mutable OdDbEntityArray images_;
  mutable std::vector<OdGeMatrix3d> waiting_;  // transforms that the images lack
  OdGeMatrix3d accumulated_;
  bool resetFromSource_ = false, showsHidden_ = false;
};
