// Rotates viewports of a sheet. Viewports have no rotation, so during rotation a rectangular one is clipped by an
// outline through its corners. If the result is axis-parallel again, it becomes a plain rectangle.
#pragma once
#include <map>

#include "database/id.h"

class RxSelectSet;

// Rotates the content of viewports, unless VPROTATEASSOC is off.
void twistViewports(const OdDbObjectIdArray& ids, double angle);

class RotatedViewports {
 public:
  // Creates outlines for the selected rectangular viewports and adds them to the selection.
  explicit RotatedViewports(RxSelectSet& selection);
  // Call after rotating the selection or copies of it; `ids` must be in the same order.
  void turned(const OdDbObjectIdArray& ids, double angle);
  // Restores the original viewports, unless they were rotated themselves.
  ~RotatedViewports();

 private:
  OdDbObjectIdArray selected_;
  std::map<OdDbObjectId, OdDbObjectId> outlines_;  // by viewport
  bool turned_ = false;
};
