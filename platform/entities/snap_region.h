// Object snaps of what is under the cursor: of a long polyline or a solid only the edge there.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <span>

#include "entities/path_segment.h"
#include "graphics/view.h"

class OdGeCurve3d;

// While it lives, curves and edges offer object snaps only where they touch a region of the world, and show there.
class SnapsOnlyIn {
 public:
  using IsHidden = std::function<bool(const OdGePoint3d&)>;
  explicit SnapsOnlyIn(const ViewPrism& region, IsHidden isHidden = {});
  explicit SnapsOnlyIn(const OdGeMatrix3d& toWorld);  // where they did before, in the space of a block
  ~SnapsOnlyIn();
  SnapsOnlyIn(const SnapsOnlyIn&) = delete;
  static const OdGeMatrix3d& toWorld() { return asked().toWorld; }  // from there
  // Counts what is looked at. False: it is more than anybody waits for, and blocks leave out the rest.
  static bool goesOn(size_t more = 1) { return (looks += more) <= 10000 || !asked().region; }
  // What a polyline has there: looked for among all its segments once, not for each kind of snap.
  static std::vector<PathSegment> segmentsOf(OdDbObjectId polyline,
                                             const std::function<std::vector<PathSegment>()>& look);

 private:
  using Found = std::map<OdDbObjectId, std::vector<PathSegment>>;
  struct Asked {
    const ViewPrism* region = nullptr;
    IsHidden isHidden;
    OdGeMatrix3d toWorld{};
    std::shared_ptr<Found> found = std::make_shared<Found>();
  };
  friend std::optional<double> distanceUnderCursor(std::span<const OdGePoint3d> line);
  friend std::optional<double> distanceUnderCursor(const OdGeCurve3d& curve);
  friend bool mayOfferSnaps(const OdGeExtents3d& box);
  friend void keepUnderCursor(std::span<OdArray<std::unique_ptr<OdGeCurve3d>>> curvesOfObjects);
  friend void keepToCross(std::span<OdArray<std::unique_ptr<OdGeCurve3d>>> curvesOfObjects);
  static Asked& asked();
  static size_t looks;
  Asked before_;
  ViewPrism inBlock_;
};

// How far from its middle, as it looks; nothing: they offer none. Without a region everything does.
std::optional<double> distanceUnderCursor(std::span<const OdGePoint3d> line);
std::optional<double> distanceUnderCursor(const OdGeCurve3d& curve);
inline bool offersSnaps(std::span<const OdGePoint3d> line) { return distanceUnderCursor(line).has_value(); }
inline bool offersSnaps(const OdGeCurve3d& curve) { return distanceUnderCursor(curve).has_value(); }
bool mayOfferSnaps(const OdGeExtents3d& box);  // what lies within it: told sooner
// Leaves the curves of some objects that do: in a thicket the nearest ones.
void keepUnderCursor(std::span<OdArray<std::unique_ptr<OdGeCurve3d>>> curvesOfObjects);
// The same of curves that are only to be crossed: of splines the spans there are enough.
void keepToCross(std::span<OdArray<std::unique_ptr<OdGeCurve3d>>> curvesOfObjects);
// Where the curves of two objects meet, or seem to as seen upright to a plane.
void addMeetings(const OdArray<std::unique_ptr<OdGeCurve3d>>& own, const OdArray<std::unique_ptr<OdGeCurve3d>>& others,
                 const OdGePlane* screen, OdGePoint3dArray& points);
// The corners of a picture's outline: those of its sides that are near the cursor. What is seen within them is traced.
void offerCorners(std::span<const OdGePoint3d> closedOutline, OdGePoint3dArray& points);
