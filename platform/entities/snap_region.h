// Restricts object snaps to geometry under the cursor, for example to a single edge of a solid or a long polyline.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <span>

#include "entities/path_segment.h"
#include "graphics/view.h"

class OdGeCurve3d;

// RAII guard: during its lifetime curves and edges offer object snaps only if they touch the region and aren't hidden.
class SnapsOnlyIn {
 public:
  using IsHidden = std::function<bool(const OdGePoint3d&)>;
  explicit SnapsOnlyIn(const ViewPrism& region, IsHidden isHidden = {});
  explicit SnapsOnlyIn(const OdGeMatrix3d& toWorld);  // nested: the same region, for objects within a block reference
  ~SnapsOnlyIn();
  SnapsOnlyIn(const SnapsOnlyIn&) = delete;
  static const OdGeMatrix3d& toWorld() { return asked().toWorld; }  // from the coordinates of the current block
  // Counts processed objects. Returns false once there are too many to stay responsive; blocks then skip the rest.
  static bool goesOn(size_t more = 1) { return (looks += more) <= 10000 || !asked().region; }
  // The segments of a polyline in the region. Cached, because each snap mode asks for them.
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

// Distance from the centre of the region as seen in the view; nullopt if the curve offers no snaps. Without a region
// every curve offers them.
std::optional<double> distanceUnderCursor(std::span<const OdGePoint3d> line);
std::optional<double> distanceUnderCursor(const OdGeCurve3d& curve);
inline bool offersSnaps(std::span<const OdGePoint3d> line) { return distanceUnderCursor(line).has_value(); }
inline bool offersSnaps(const OdGeCurve3d& curve) { return distanceUnderCursor(curve).has_value(); }
bool mayOfferSnaps(const OdGeExtents3d& box);  // fast check of a bounding box for its contents
// Removes the curves that aren't under the cursor; if there are too many, keeps only the nearest ones.
void keepUnderCursor(std::span<OdArray<std::unique_ptr<OdGeCurve3d>>> curvesOfObjects);
// The same for curves that are only used for intersections: of splines keeps just the spans under the cursor.
void keepToCross(std::span<OdArray<std::unique_ptr<OdGeCurve3d>>> curvesOfObjects);
// Appends the corners of a closed outline whose edges are near the cursor, for images.
void offerCorners(std::span<const OdGePoint3d> closedOutline, OdGePoint3dArray& points);
