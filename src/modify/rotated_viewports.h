// A rectangular viewport of a sheet can't show a turned frame. While it is rotated, an outline through its corners
// clips it; a frame that ends up straight again becomes a plain rectangle.
#pragma once
#include <map>

#include "database/id.h"

class RxSelectSet;

// What viewports show turns with them, unless VPROTATEASSOC is off.
void twistViewports(const OdDbObjectIdArray& ids, double angle);

class RotatedViewports {
 public:
  // Gives the selected rectangular viewports their outlines, which join the selection.
  explicit RotatedViewports(RxSelectSet& selection);
  // After the selection itself was turned, or copies of it, in its order.
  void turned(const OdDbObjectIdArray& ids, double angle);
  // What the user's own viewports were before, unless they were turned themselves.
  ~RotatedViewports();

 private:
  OdDbObjectIdArray selected_;
  std::map<OdDbObjectId, OdDbObjectId> outlines_;  // of the viewports
  bool turned_ = false;
};
