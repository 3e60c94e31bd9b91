// Intersection of entities: both are converted to plain curves, which are intersected in pairs.
#include <map>

#include "entities/curve_zeros.h"
#include "entities/intersect.h"
#include "entities/segmented_curve.h"
#include "entities/snap_region.h"
#include "entities/straight.h"
#include "geometry/edge_tree.h"
#include "geometry/intersect3d.h"
#include "geometry/linear3d.h"
#include "geometry/tolerances.h"

namespace {
using Curves = OdArray<std::unique_ptr<OdGeCurve3d>>;

// A curve to intersect: in space, or its projection along the normal of a plane.
struct Shown {
  // Not owned. It points into the Curves passed to shownIn(), which must outlive this, and stays
  // the unprojected original so that meet() can map points back onto it.
  const OdGeCurve3d* curve;
  // Null without a plane; shape() then falls back to the original curve.
  OdGeCurve3dPtr picture;
  OdGeExtents3d box;  // everything if the curve is unbounded
  const OdGeCurve3d& shape() const { return picture ? *picture : *curve; }
};
using AllShown = std::vector<const Shown*>;

std::vector<Shown> shownIn(const Curves& curves, const OdGePlane* screen) {
  const OdGeMatrix3d flatten = screen ? OdGeMatrix3d::projection(*screen, screen->normal()) : OdGeMatrix3d();
  std::vector<Shown> all;
  all.reserve(curves.size());
  for (const auto& curve : curves) {
    OdGeCurve3dPtr picture = screen ? curve->transformed(flatten) : nullptr;
    if (screen && !picture) continue;  // a line that is seen end-on
    OdGeExtents3d box = (picture ? *picture : *curve).extents();
    // Such a box passes every overlap test. Its limits are finite so that the widths and
    // differences in forEachCrossing() stay ordinary numbers; with infinities, subtracting them
    // could give NaN.
    if (!box.isValid()) box = {{-1e300, -1e300, -1e300}, {1e300, 1e300, 1e300}};
    all.push_back({curve.get(), std::move(picture), box});
  }
  return all;
}

AllShown allOf(const std::vector<Shown>& shown) {
  AllShown all;
  for (const Shown& one : shown) all.push_back(&one);
  return all;
}

bool mayMeet(const OdGeExtents3d& a, const OdGeExtents3d& b, double tol) {
  return a.minPoint.x <= b.maxPoint.x + tol && b.minPoint.x <= a.maxPoint.x + tol &&
         a.minPoint.y <= b.maxPoint.y + tol && b.minPoint.y <= a.maxPoint.y + tol &&
         a.minPoint.z <= b.maxPoint.z + tol && b.minPoint.z <= a.maxPoint.z + tol;
}

// Calls `found` with each common point and the curve from `first` that it belongs to, in the order of `first`. A sweep
// along x skips pairs whose boxes don't overlap. `normal` is that of the common plane, or zero if there is none.
void forEachCrossing(const AllShown& first, AllShown others, const OdGeVector3d& normal,
                     const std::function<void(const Shown&, const OdGePoint3d&)>& found) {
  // Ordering by left edge allows the binary search below. `others` is a copy, so the caller's
  // order is untouched.
  std::sort(others.begin(), others.end(),
            [](const Shown* a, const Shown* b) { return a->box.minPoint.x < b->box.minPoint.x; });
  // No box reaches farther right than its left edge plus `widest`, which bounds how far back the
  // search must start. With widest 10 and an own box from 50 to 60, it starts at 40: a box that
  // begins at 39 ends by 49. One unbounded curve makes it start at the first box.
  double widest = 0;
  for (const Shown* other : others) widest = std::max(widest, other->box.maxPoint.x - other->box.minPoint.x);
  for (const Shown* own : first) {
    const OdGeExtents3d& box = own->box;
    const double tol = pointToleranceAt(box.maxPoint);
    // Gathered over all partners of one curve before reporting, because the partners come in order
    // of their boxes and not in order along the curve.
    std::vector<std::pair<double, OdGePoint3d>> along;
    auto other = std::lower_bound(others.begin(), others.end(), box.minPoint.x - widest - tol,
                                  [](const Shown* b, double x) { return b->box.minPoint.x < x; });
    for (; other != others.end() && (*other)->box.minPoint.x <= box.maxPoint.x + tol; ++other) {
      if (!mayMeet(box, (*other)->box, tol)) continue;
      const OdGeCurveCurveInt3d crossings(own->shape(), (*other)->shape(), normal);
      for (int k = 0; k < crossings.numIntPoints(); ++k) {
        double param, ignored;
        crossings.getIntParams(k, param, ignored);
        along.emplace_back(param, crossings.intPoint(k));
      }
    }
    std::sort(along.begin(), along.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [param, point] : along) found(*own, point);
  }
}

// Appends points without duplicates.
class Distinct {
 public:
  // Points already in the array aren't compared with new ones and don't count in result(), since
  // known_ starts empty.
  explicit Distinct(OdGePoint3dArray& points) : points_(points) {}
  void add(const OdGePoint3d& point) {
    // Only points whose order value lies within `near` are compared in full, which avoids checking
    // every earlier point. The window grows with the coordinates: at (100, 200, 0) it is 1e-9 *
    // 301, about 3e-7.
    const double place = orderOf(point), near = 1e-9 * (1 + std::abs(point.x) + std::abs(point.y) + std::abs(point.z));
    for (auto at = known_.lower_bound(place - near); at != known_.end() && at->first <= place + near; ++at) {
      if (points_[at->second].isEqualTo(point)) return;
    }
    // Stores the index the point is about to get, so this must come before the append. An index
    // stays valid when the array reallocates.
    known_.emplace(place, points_.size());
    points_.append(point);
  }
  OdResult result() const { return known_.empty() ? eNoIntersections : eOk; }

 private:
  OdGePoint3dArray& points_;
  std::multimap<double, size_t> known_;
};

struct Seen {
  explicit Seen(const OdGeCurve3d& curve) : curve(curve) {}
  const OdGeCurve3d& curve;
  // Must be declared before isFlat: members are initialized in this order, and isPlanar() writes
  // its result here.
  OdGePlane plane{};
  bool isFlat = curve.isPlanar(plane);  // cached: curves with many thousands of segments may have as many intersections
};

// Maps a point of the projected curve back onto the original curve.
OdGePoint3d lifted(const Seen& seen, const OdGePoint3d& point, const OdGeVector3d& direction) {
  // Only a base point and a direction are used for straight curves, so the ends of a segment play
  // no part.
  if (const auto* line = dynamic_cast<const OdGeLinearEnt3d*>(&seen.curve)) {
    const OdGePoint3d& base = line->pointOnLine();
    return base + line->direction() * lineParamNearestAlong(base, line->direction(), point, direction);
  }
  // Sliding the point onto the curve's plane is exact and cheap, but impossible if the plane is
  // seen edge-on. Its normal is then perpendicular to the direction, the product is near 0, and
  // the search along the curve below takes over.
  if (seen.isFlat && std::abs(seen.plane.normal().dotProduct(direction)) > 1e-9)
    return point.project(seen.plane, direction);
  return seen.curve.evalPoint(paramNearestAlong(seen.curve, seen.curve.getInterval(), point, direction));
}

// Extension is decided per operand: kExtendThis affects only the first list, kExtendArg only the
// second, kExtendBoth both.
std::pair<Curves, Curves> curvesOf(const OdDbEntity& one, const OdDbEntity& other, OdDb::Intersect type) {
  std::pair<Curves, Curves> curves;
  one.addBoundaries(curves.first, type == OdDb::kExtendThis || type == OdDb::kExtendBoth);
  other.addBoundaries(curves.second, type == OdDb::kExtendArg || type == OdDb::kExtendBoth);
  return curves;
}
}  // namespace

// By default an entity that can be exploded is intersected through its pieces.
void OdDbEntity::addBoundaries(Curves& curves, bool) const {
  // A failed explode() leaves the list as it is, so such an entity simply has no intersections.
  // The request to extend is ignored here, as pieces are always added unextended.
  OdDbEntityArray pieces;
  if (explode(pieces)) return;
  for (const auto& piece : pieces) {
    if (piece->isA() != isA()) piece->addBoundaries(curves, false);  // otherwise the recursion would never end
  }
}

static OdResult meet(const AllShown& own, const AllShown& others, const OdGePlane* screen, OdGePoint3dArray& points) {
  Distinct distinct(points);
  // One cached curve is enough because forEachCrossing() reports all points of a curve in
  // succession.
  std::optional<Seen> seen;
  forEachCrossing(own, others, screen ? screen->normal() : OdGeVector3d(),
                  [&](const Shown& one, const OdGePoint3d& point) {
                    if (screen && (!seen || &seen->curve != one.curve)) seen.emplace(*one.curve);
                    // Duplicates are judged after lifting. Two curves that cross at one place on
                    // the screen but at different depths therefore give two points.
                    distinct.add(screen ? lifted(*seen, point, screen->normal()) : point);
                  });
  return distinct.result();
}

static OdResult meet(const Curves& own, const Curves& others, const OdGePlane* screen, OdGePoint3dArray& points) {
  // The lists from allOf() point into the temporary vectors from shownIn(), which live until the
  // end of this statement. Splitting it up requires named vectors.
  return meet(allOf(shownIn(own, screen)), allOf(shownIn(others, screen)), screen, points);
}

void addMeetings(const Curves& own, const Curves& others, const OdGePlane* screen, OdGePoint3dArray& points) {
  // Finding nothing isn't an error here, so the result is dropped; callers look at `points`.
  meet(own, others, screen, points);
}

OdResult OdDbEntity::intersectWith(const OdDbEntity* other, OdDb::Intersect type, OdGePoint3dArray& points) const {
  if (!other) return eInvalidInput;
  const auto [own, others] = curvesOf(*this, *other, type);
  return meet(own, others, nullptr, points);
}

// Points found lie on this entity, not on `other`. If this is a line at z = 0 that passes below
// one at z = 5, projecting along z gives a point with z = 0, and swapping the two gives z = 5.
OdResult OdDbEntity::intersectWith(const OdDbEntity* other, OdDb::Intersect type, const OdGePlane& projection,
                                   OdGePoint3dArray& points) const {
  if (!other) return eInvalidInput;
  const auto [own, others] = curvesOf(*this, *other, type);
  return meet(own, others, &projection, points);
}

// `shown` refers to the curves in `curves`, and paramsWhere() to elements of `shown`, so neither
// may change after construction.
struct CrossedCurve::Parts {
  const OdDbCurve& curve;
  std::optional<OdGePlane> screen;
  Curves curves{};
  std::vector<Shown> shown{};
  EdgeTree tree{};
  // Built by the first query that needs it, although paramsWhere() is const. Threads that share
  // one object must take turns.
  std::optional<PlacesOnPolyline> places{};

  const OdGePlane* plane() const { return screen ? &*screen : nullptr; }
};

CrossedCurve::CrossedCurve(const OdDbCurve& curve, const OdGePlane* projection)
    : parts_(new Parts{curve, projection ? std::optional(*projection) : std::nullopt}) {
  static_cast<const OdDbEntity&>(curve).addBoundaries(parts_->curves, false);
  parts_->shown = shownIn(parts_->curves, projection);
  std::vector<EdgeTree::Entry> boxes;
  boxes.reserve(parts_->shown.size());
  // Each entry carries the index of its piece in `shown`. The tree knows only x and y; differences
  // in z are left to mayMeet().
  for (const Shown& one : parts_->shown)
    boxes.push_back({{one.box.minPoint.convert2d(), one.box.maxPoint.convert2d()}, int(boxes.size())});
  parts_->tree = EdgeTree(std::move(boxes));
}

// Defined here because unique_ptr needs the complete type Parts to delete it, and the header only
// declares it.
CrossedCurve::~CrossedCurve() = default;

OdGeDoubleArray CrossedCurve::paramsWhere(const OdDbEntity& edge, bool isEdgeExtended) const {
  Curves curves;
  edge.addBoundaries(curves, isEdgeExtended);
  const std::vector<Shown> others = shownIn(curves, parts_->plane());
  std::vector<int> near;
  for (const Shown& other : others) {
    const OdGeExtents3d& box = other.box;
    // The tolerance comes from the other entity's box, while forEachCrossing() takes it from this
    // curve's. Doubling leaves room for the difference, so that the tree doesn't drop pairs that
    // would pass there.
    const OdGeVector2d margin(2 * pointToleranceAt(box.maxPoint), 2 * pointToleranceAt(box.maxPoint));
    parts_->tree.visit({box.minPoint.convert2d() - margin, box.maxPoint.convert2d() + margin},
                       [&](int i) { near.push_back(i); });
  }
  // A piece near several curves of `edge` is found repeatedly and would be intersected again each
  // time: 4, 2, 4 becomes 2, 4. Ascending order also keeps the pieces in the order of
  // addBoundaries().
  std::ranges::sort(near);
  near.erase(std::unique(near.begin(), near.end()), near.end());
  AllShown own;
  for (int i : near) own.push_back(&parts_->shown[size_t(i)]);

  OdGePoint3dArray points;
  OdGeDoubleArray params;
  // A nonzero result means no intersections. The test also guards points.first() below.
  if (meet(own, allOf(others), parts_->plane(), points) || points.isEmpty()) return params;
  // Intersection points may be slightly off the exact curve.
  const OdGeTol close = toleranceAt(points.first());
  if (const auto* polyline = dynamic_cast<const SegmentedCurve*>(&parts_->curve)) {
    // Kept for later queries, so that the polyline is prepared once and not searched anew for each
    // point.
    if (!parts_->places) parts_->places.emplace(*polyline);
    return parts_->places->paramsAt(points, close);
  }
  for (const OdGePoint3d& point : points) {
    OdGePoint3d onCurve;
    double param;
    // Skips points where the search fails or whose nearest place on the curve is beyond the
    // tolerance.
    if (parts_->curve.getClosestPointTo(point, onCurve) || !onCurve.isEqualTo(point, close)) continue;
    if (!parts_->curve.getParamAtPoint(onCurve, param)) params.append(param);
  }
  return params;
}
