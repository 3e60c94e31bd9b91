#include "boundary/loop_nesting.h"

#include "annotation/hatch.h"
#include "boundary/loop_geometry.h"
#include "geometry/interrupt_poll.h"

namespace {

constexpr int placeBits = OdDbHatch::kExternal | OdDbHatch::kOutermost;

bool isWithin(const OdGeExtents3d& inner, const OdGeExtents3d& outer) {
  const double tolerance = OdGeContext::gTol.equalPoint();
  const OdGePoint3d &a = inner.minPoint, &b = inner.maxPoint, &c = outer.minPoint, &d = outer.maxPoint;
  return a.x >= c.x - tolerance && a.y >= c.y - tolerance && b.x <= d.x + tolerance && b.y <= d.y + tolerance;
}

}  // namespace

OdGeExtents2d boxAround(const OdGeExtents3d& box) {
  const OdGeVector2d around(OdGeContext::gTol.equalPoint(), OdGeContext::gTol.equalPoint());
  return {box.minPoint.convert2d() - around, box.maxPoint.convert2d() + around};
}

bool boxesOverlap(const OdGeExtents3d& a, const OdGeExtents3d& b) {
  const double tolerance = OdGeContext::gTol.equalPoint();
  return a.minPoint.x <= b.maxPoint.x + tolerance && b.minPoint.x <= a.maxPoint.x + tolerance &&
         a.minPoint.y <= b.maxPoint.y + tolerance && b.minPoint.y <= a.maxPoint.y + tolerance;
}

HatchLoopSorter::HatchLoopSorter(const OdGeVector3d& normal, Loops loops) : loops_(std::move(loops)) {
  for (const HatchLoopInfo* loop : loops_) shapes_.append(booleanLoopFromLoop(*loop, normal));
}

bool HatchLoopSorter::isText(int i) const { return loops_[i]->loopType & OdDbHatch::kTextbox; }
bool HatchLoopSorter::overlap(int i, int j) const { return boxesOverlap(shapes_[i].extents(), shapes_[j].extents()); }
// For a text it is sufficient that the boxes overlap. Boxes of adjacent loops may also overlap, so other loops are
// checked exactly.
bool HatchLoopSorter::isInside(int i, int outer) const {
  return overlap(i, outer) && (isText(i) || shapes_[outer].contains(shapes_[i]));
}

HatchLoopInfo* HatchLoopSorter::as(int type, int i) const {
  loops_[i]->loopType = (loops_[i]->loopType & ~placeBits) | type;
  return loops_[i];
}

bool HatchLoopSorter::sort(InterruptPoll* poll) {
  outer_.clear();
  islands_.clear();
  deeper_.clear();
  const bool sorted = OdGeBooleanHatch::sortLoops(shapes_, outer_, islands_, deeper_, poll);
  // A text that crosses the edge of a loop also counts as its island.
  std::vector<EdgeTree::Entry> outer;
  for (int i : outer_) outer.push_back({boxAround(shapes_[i].extents()), i});
  const EdgeTree outerBoxes(std::move(outer));
  for (int text : std::set<int>(outer_)) {
    if (!isText(text)) continue;
    if (poll) (*poll)();
    bool isHeld = false;
    outerBoxes.visit(boxAround(shapes_[text].extents()), [&](int i) {
      isHeld |= i != text && outer_.contains(i) && isWithin(shapes_[text].extents(), shapes_[i].extents());
    });
    if (isHeld) {
      outer_.erase(text);
      islands_.insert(text);
    }
  }
  groups_.assign(outer_.begin(), outer_.end());
  std::vector<EdgeTree::Entry> members;
  for (int i = 0; i < int(loops_.size()); ++i) {
    if (!outer_.count(i) || isText(i)) members.push_back({boxAround(shapes_[i].extents()), i});
  }
  members_ = EdgeTree(std::move(members));
  return sorted;
}

bool HatchLoopSorter::getGroup(int i, Loops& group) {
  if (i < 0 || i >= groupCount()) return false;
  const int outer = groups_[size_t(i)];
  if (isText(outer)) return false;
  group.push_back(as(OdDbHatch::kExternal, outer));
  std::set<int> near;
  members_.visit(boxAround(shapes_[outer].extents()), [&](int j) { near.insert(j); });
  for (int j : near) {
    if (islands_.count(j) && isInside(j, outer)) group.push_back(as(OdDbHatch::kOutermost, j));
  }
  for (int j : near) {
    if (deeper_.count(j) && isInside(j, outer)) group.push_back(as(OdDbHatch::kDefault, j));
  }
  for (int j : near) {
    if (!outer_.count(j) || !loops_[j]->isShown || !overlap(j, outer)) continue;
    group.push_back(as(OdDbHatch::kExternal, j));
    loops_[j]->isShown = false;  // so that no other group includes it
  }
  return true;
}

bool HatchLoopSorter::getAllLoops(Loops& loops) {
  if (std::all_of(outer_.begin(), outer_.end(), [&](int i) { return isText(i); })) return false;
  for (int i : outer_) loops.push_back(as(OdDbHatch::kExternal, i));
  for (int i : islands_) loops.push_back(as(OdDbHatch::kOutermost, i));
  for (int i : deeper_) loops.push_back(as(OdDbHatch::kDefault, i));
  return true;
}
