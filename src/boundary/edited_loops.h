// The loops of one hatch, taken out of it to be cut, removed or replaced, and written back at once.
#pragma once
#include "boundary/loop.h"
#include "geometry/hatch_loop.h"

class OdDbHatch;

struct HatchLoopEntry {
  std::unique_ptr<HatchLoopInfo> loop;
  bool isSplit = false;  // or made by a split
  bool isRemoved = false;

  bool isUsable() const;  // neither removed nor a text
  bool pointInLoop(OdGePoint2d point, double* distance = nullptr) const;
  // Puts the seed point of an outer loop back into it. The tags tell what each curve came from: one that came from
  // nothing else is preferred. False when it may stay.
  bool ensureSeedPoint(const OdArray<OdDbObjectId>& tags = {});
  void addBoundaryIds(const OdArray<OdDbObjectId>& tags);
};

// All points lie in the plane of the hatch, unless they are of the world.
class CKvHatchLoops {
 public:
  virtual ~CKvHatchLoops() = default;

  bool loadFromHatch(const OdDbHatch& hatch);
  bool applyToHatch(OdDbHatch& hatch) const;  // false, and nothing changed, without a usable loop
  int usableLoopCount() const;

  // At each point of the world the loop around it is cut along the objects, or loops around it are removed. The hatch
  // keeps at least one loop. False when nothing changed.
  bool recomputeLoopsAtPoints(const OdDbHatch& hatch, const OdGePoint3dArray& points, const OdDbObjectIdArray& cutters,
                              bool preferRemoval);
  bool removeLoopsAtPoint(OdGePoint2d point);
  bool splitLoopAtPoint(int index, OdGePoint2d point, const OdDbObjectIdArray& cutters);

  const std::vector<HatchLoopEntry>& entries() const { return entries_; }
  OdDbObjectId hatchId() const { return hatchId_; }

 private:
  bool splitLoopsAtPoint(OdGePoint2d point, const OdDbObjectIdArray& cutters);
  bool cutByOwnBoundary(OdGePoint2d point, OdDbObjectIdArray cutters);
  std::vector<int> withLoopsIn(int index) const;  // those that can still be cut
  bool cutWithContents(const std::vector<int>& members, OdGePoint2d point, const OdDbObjectIdArray& cutters);

  std::vector<HatchLoopEntry> entries_;
  OdGeVector3d normal_ = OdGeVector3d::kZAxis;
  OdDbObjectId hatchId_;
};
