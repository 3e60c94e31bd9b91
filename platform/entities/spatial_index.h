// Spatial index of the entities in a block. It is built by the first query and updated automatically when the drawing
// changes. The cost of a query depends on the number of results, not on the size of the drawing.
#pragma once
#include <deque>
#include <functional>

#include "core/resumable_task.h"
#include "database/id.h"
#include "geometry/point.h"
#include "graphics/view.h"

class OdDbEntity;

// Calls `found` for entities whose bounding box touches the region, in no particular order, until it returns false. The
// entities themselves may be outside. Entities without a bounding box (rays, construction lines) are always included.
void visit(OdDbObjectId block, const ViewPrism& region, const std::function<bool(OdDbObjectId)>& found);
void visit(OdDbObjectId block, const OdGeExtents3d& region, const std::function<bool(OdDbObjectId)>& found);
// Points and lights are drawn as symbols of constant screen size: calls `found` for those whose symbol touches the
// region although their bounding box doesn't.
void visitSymbols(OdDbObjectId block, const OdGsView& view, const ViewPrism& region,
                  const std::function<bool(OdDbObjectId)>& found);
// The same entities, sorted from back to front.
OdDbObjectIdArray drawOrder(OdDbObjectId block, const ViewPrism& region);
struct InView {
  OdDbObjectId id;
  OdGeExtents3d box;  // invalid if unknown
};
// The same entities unsorted and without building a list, perhaps with duplicates. `seen` must not change the drawing;
// it returns false to stop.
void forEachInView(OdDbObjectId block, const ViewPrism& region, const std::function<bool(const InView&)>& seen);
class InViewOrder {  // A sorted list of entities, stored compactly because there may be a million.
 public:
  size_t size() const { return order_.size(); }
  InView operator[](size_t i) const { return {ids_[order_[i]], boxes_[order_[i]]}; }
  void bringForward(const std::function<bool(OdDbObjectId)>& isFirst);  // stable

  // For sorting in steps, like drawOrderWithBoxes() in the background.
  InViewOrder() = default;
  InViewOrder(OdDbObjectId block, const ViewPrism& region);  // unsorted
  ResumableTask sorting(OdDbObjectId block);
  void sort(OdDbObjectId block);

 private:
  std::vector<OdDbObjectId> ids_;
  std::deque<OdGeExtents3d> boxes_;  // a deque, because allocating one huge block is much slower than many small ones
  std::vector<uint32_t> order_;
};
InViewOrder drawOrderWithBoxes(OdDbObjectId block, const ViewPrism& region);
// A predicate for boxes that are entirely within a window selection in a parallel view. Null for other regions.
std::function<bool(const OdGeExtents3d&)> enclosing(const ViewPrism& region);
// Returns a function for the entities of a block: entities with greater values are drawn later.
std::function<uint64_t(OdDbObjectId)> drawingPlaces(OdDbObjectId block);
OdDbObjectIdArray inDrawOrder(OdDbObjectIdArray entities);  // all in the same block
// Bounding box of all entities that have one: in a block, or of some objects, optionally transformed.
OdGeExtents3d extentsOf(OdDbObjectId block);
OdGeExtents3d extentsOf(const OdDbObjectIdArray& ids, const OdGeMatrix3d& turn = {});
// Bounding boxes in view coordinates. They are tighter than a world bounding box transformed to the view, whose corners
// would be mostly empty. seenExtentsOf ignores layers that are frozen globally or in the viewport.
OdGeExtents3d seenExtents(const OdDbEntity& entity, const OdGeMatrix3d& toView);
OdGeExtents3d seenExtentsOf(OdDbObjectId block, OdDbObjectId viewport, const OdGeMatrix3d& toView);
// True for references to blocks that contain construction lines, at any depth.
bool showsBeyondBox(const OdDbEntity& entity);
bool areApart(const OdGeExtents3d& a, const OdGeExtents3d& b, double slack = 0);
// Ignores entities on layers that are frozen globally or in the viewport.
OdGeExtents3d thawedExtentsOf(OdDbObjectId block, OdDbObjectId viewport = {});

// Builds the index in the background, a few milliseconds per call. Returns false when done.
bool prepareIndex(OdDbObjectId block);

// Call if an entity looks different without having sent a notification.
void forgetBox(OdDbObjectId entity);
