// What lies at the loops of a hatch, down to the single objects within blocks and references, and the loops that these
// form.
#pragma once
#include <functional>

#include "annotation/nested_entity.h"
#include "boundary/loop.h"
#include "geometry/hatch_loop.h"

class OdDbHatch;

// Ids lead to it from the outermost insertion; below a reference its file tells it by handles.
struct BoundaryPart {
  OdDbObjectIdArray ids;
  OdArray<OdDbHandle> handles;
  int side = 0;  // the loop, counter-clockwise, runs along it forwards 1 or backwards -1; 0: it has no direction
};
struct NotedLoop {
  std::vector<BoundaryPart> parts;  // none: the loop isn't what they enclose
  int loose = 0;                    // places on the loop where there is nothing
  double gap = 0;                   // that was closed
};

// Of the drawing's own objects a command may have changed some.
enum class PartsAt { kNow, kBeforeCommand };
void visitPart(OdDbObjectId id, PartsAt when, const std::function<void(const OdDbEntity&)>& visit);

struct HatchCell {
  OdGeHatchLoop outline;
  std::vector<BoundaryPart> parts;  // one for each edge
  OdArray<OdGeHatchLoop> islands;   // directly in it
};

class HatchSurroundings {
 public:
  // Whether it is seen at the moment or not. The margin is a share of the size.
  explicit HatchSurroundings(const OdDbHatch& hatch, PartsAt when = PartsAt::kNow, double margin = 0);
  HatchSurroundings(const OdDbHatch& hatch, const OdGeBoundBlock2d& area);
  ~HatchSurroundings();

  NotedLoop along(const OdGeHatchLoop& loop) const;  // what it runs along, as few as will do
  // A large part of the loop has nothing near it, as other programs may have left it.
  bool haveLeft(const OdGeHatchLoop& loop) const;
  NotedLoop textWith(const HatchLoopInfo::Curves& box) const;  // that has this box
  HatchLoopList takeTexts();                                   // the boxes of all that are seen; once
  std::optional<HatchCell> around(OdGePoint2d point);          // as it would be picked now

 private:
  struct Found;
  std::unique_ptr<Found> found_;
};

struct ShownPart {
  const BoundaryPart* part;
  NestedObject at;
  PartsAt when;
  const OdGeMatrix3d& toWorld() const { return when == PartsAt::kNow ? at.toWorld : at.toWorldBefore; }
};

struct LaidLoop {
  std::unique_ptr<HatchLoopInfo> loop;  // null: there is none
  std::vector<int> sides;
};

// The loop that runs along all these parts now, on the sides that it did.
LaidLoop loopAlong(const std::vector<ShownPart>& parts, const HatchLoopInfo& old, double gap,
                   const OdGeVector3d& normal);
std::unique_ptr<HatchLoopInfo> replacingLoop(const HatchLoopInfo& old, HatchLoopInfo::Curves edges);
HatchLoopList textBoxesOf(const ShownPart& text, const OdGeVector3d& normal);
// 1 when the edge runs along it forwards, -1 backwards, 0 when it has no direction.
int sideOf(const OdDbEntity& entity, const OdGeMatrix3d& toWorld, const OdGeCurve2d& edge, const OdGeVector3d& normal);

OdGeHatchLoop inOrder(HatchLoopInfo::Curves curves);  // counter-clockwise
// Close to the edge, where islands are least likely.
std::optional<OdGePoint2d> pointWithin(const OdGeHatchLoop& loop);
// Whichever way each is cut into edges.
bool isSameOutline(const HatchLoopInfo& a, const HatchLoopInfo& b, const OdGeVector3d& normal);
bool shareEdges(const HatchLoopInfo& a, const HatchLoopInfo& b, const OdGeVector3d& normal);  // or parts of some
double overlapOf(const OdGeBoundBlock2d& a, const OdGeBoundBlock2d& b);  // the area that they share
bool reachesInto(const HatchLoopInfo& loop, const HatchLoopInfo& area, const OdGeVector3d& normal);
