// Edits the loops of an existing hatch: loads them, splits, removes or replaces them, and writes them back.
#pragma once
#include "boundary/loop.h"
#include "geometry/hatch_loop.h"

class OdDbHatch;

struct HatchLoopEntry {
  std::unique_ptr<HatchLoopInfo> loop;
  bool isSplit = false;  // was split, or created by a split
  bool isRemoved = false;

  bool isUsable() const;  // neither removed nor a text
  bool pointInLoop(OdGePoint2d point, double* distance = nullptr) const;
  // Moves the seed point of an outer loop back inside if it is outside. `tags` are the sources of the curves: one
  // without a source is preferred for the new point. False if the point can stay.
  bool ensureSeedPoint(const OdArray<OdDbObjectId>& tags = {});
  void addBoundaryIds(const OdArray<OdDbObjectId>& tags);
};

// Points are in the plane of the hatch, except where world coordinates are mentioned.
class CKvHatchLoops {
 public:
  virtual ~CKvHatchLoops() = default;

  bool loadFromHatch(const OdDbHatch& hatch);
  bool applyToHatch(OdDbHatch& hatch) const;  // false, and no change, if there is no usable loop
  int usableLoopCount() const;

  // For each point (in world coordinates), splits the loop around it along the cutters, or removes the loops around it.
  // The hatch keeps at least one loop. False if nothing changed.
  bool recomputeLoopsAtPoints(const OdDbHatch& hatch, const OdGePoint3dArray& points, const OdDbObjectIdArray& cutters,
                              bool preferRemoval);
  bool removeLoopsAtPoint(OdGePoint2d point);
  bool splitLoopAtPoint(int index, OdGePoint2d point, const OdDbObjectIdArray& cutters);

  const std::vector<HatchLoopEntry>& entries() const { return entries_; }
  OdDbObjectId hatchId() const { return hatchId_; }

 private:
  bool splitLoopsAtPoint(OdGePoint2d point, const OdDbObjectIdArray& cutters);
  bool cutByOwnBoundary(OdGePoint2d point, OdDbObjectIdArray cutters);
  std::vector<int> withLoopsIn(int index) const;  // indices of the loop and of those inside it that can still be split
  bool cutWithContents(const std::vector<int>& members, OdGePoint2d point, const OdDbObjectIdArray& cutters);

  std::vector<HatchLoopEntry> entries_;
  OdGeVector3d normal_ = OdGeVector3d::kZAxis;
  OdDbObjectId hatchId_;
};
