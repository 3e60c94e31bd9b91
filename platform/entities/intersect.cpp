// Where entities meet: both come down to plain curves, which are crossed pair by pair.
#include <map>

#include "entities/curve_zeros.h"
#include "entities/entity.h"
#include "entities/snap_region.h"
#include "entities/straight.h"
#include "geometry/intersect3d.h"
#include "geometry/linear3d.h"
#include "geometry/same_place.h"

namespace {
using Curves = OdArray<std::unique_ptr<OdGeCurve3d>>;

struct Boxed {
  const OdGeCurve3d* curve;
  OdGeExtents3d box;  // everything, for an unbounded curve
};

std::vector<Boxed> boxed(const Curves& curves) {
  std::vector<Boxed> all;
  for (const auto& curve : curves) {
    OdGeExtents3d box = curve->extents();
    if (!box.isValid()) box = {{-1e300, -1e300, -1e300}, {1e300, 1e300, 1e300}};
    all.push_back({curve.get(), box});
  }
  return all;
}

bool mayMeet(const OdGeExtents3d& a, const OdGeExtents3d& b, double tol) {
  return a.minPoint.x <= b.maxPoint.x + tol && b.minPoint.x <= a.maxPoint.x + tol &&
         a.minPoint.y <= b.maxPoint.y + tol && b.minPoint.y <= a.maxPoint.y + tol &&
         a.minPoint.z <= b.maxPoint.z + tol && b.minPoint.z <= a.maxPoint.z + tol;
}

// Calls with each common point and the number of the first curve, in the order of the first curves. Sweeps across:
// only what overlaps in x is compared. With the normal of the plane that all lie in, if that is known.
void forEachCrossing(const Curves& first, const Curves& second, const OdGeVector3d& normal,
                     const std::function<void(size_t, const OdGePoint3d&)>& found) {
  const double tol = std::max(1e-9, OdGeContext::gTol.equalPoint());
  std::vector<Boxed> others = boxed(second);
  std::sort(others.begin(), others.end(),
            [](const Boxed& a, const Boxed& b) { return a.box.minPoint.x < b.box.minPoint.x; });
  double widest = 0;
  for (const Boxed& other : others) widest = std::max(widest, other.box.maxPoint.x - other.box.minPoint.x);
  const std::vector<Boxed> own = boxed(first);
  for (size_t i = 0; i < own.size(); ++i) {
    const OdGeExtents3d& box = own[i].box;
    std::vector<std::pair<double, OdGePoint3d>> along;
    auto other = std::lower_bound(others.begin(), others.end(), box.minPoint.x - widest - tol,
                                  [](const Boxed& b, double x) { return b.box.minPoint.x < x; });
    for (; other != others.end() && other->box.minPoint.x <= box.maxPoint.x + tol; ++other) {
      if (!mayMeet(box, other->box, tol)) continue;
      const OdGeCurveCurveInt3d crossings(*own[i].curve, *other->curve, normal);
      for (int k = 0; k < crossings.numIntPoints(); ++k) {
        double param, ignored;
        crossings.getIntParams(k, param, ignored);
        along.emplace_back(param, crossings.intPoint(k));
      }
    }
    std::sort(along.begin(), along.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [param, point] : along) found(i, point);
  }
}

// Appends points, each place once.
class Distinct {
 public:
  explicit Distinct(OdGePoint3dArray& points) : points_(points) {}
  void add(const OdGePoint3d& point) {
    const double place = orderOf(point), near = 1e-9 * (1 + std::abs(point.x) + std::abs(point.y) + std::abs(point.z));
    for (auto at = known_.lower_bound(place - near); at != known_.end() && at->first <= place + near; ++at) {
      if (points_[at->second].isEqualTo(point)) return;
    }
    known_.emplace(place, points_.size());
    points_.append(point);
  }
  OdResult result() const { return known_.empty() ? eNoIntersections : eOk; }

 private:
  OdGePoint3dArray& points_;
  std::multimap<double, size_t> known_;
};

struct Seen {
  const OdGeCurve3d& curve;
  OdGePlane plane{};
  bool isFlat = curve.isPlanar(plane);  // asked once: curves of many thousands of parts may meet as often
};

// A point of the picture of a curve, brought back onto the curve itself.
OdGePoint3d lifted(const Seen& seen, const OdGePoint3d& point, const OdGeVector3d& direction) {
  if (const auto* line = dynamic_cast<const OdGeLinearEnt3d*>(&seen.curve)) {
    const OdGePoint3d& base = line->pointOnLine();
    return base + line->direction() * lineParamNearestAlong(base, line->direction(), point, direction);
  }
  if (seen.isFlat && std::abs(seen.plane.normal().dotProduct(direction)) > 1e-9)
    return point.project(seen.plane, direction);
  return seen.curve.evalPoint(paramNearestAlong(seen.curve, seen.curve.getInterval(), point, direction));
}

std::pair<Curves, Curves> curvesOf(const OdDbEntity& one, const OdDbEntity& other, OdDb::Intersect type) {
  std::pair<Curves, Curves> curves;
  one.addBoundaries(curves.first, type == OdDb::kExtendThis || type == OdDb::kExtendBoth);
  other.addBoundaries(curves.second, type == OdDb::kExtendArg || type == OdDb::kExtendBoth);
  return curves;
}
}  // namespace

// What can be broken down is met where its parts are.
void OdDbEntity::addBoundaries(Curves& curves, bool) const {
  OdDbEntityArray pieces;
  if (explode(pieces)) return;
  for (const auto& piece : pieces) {
    if (piece->isA() != isA()) piece->addBoundaries(curves, false);  // else it comes out as it went in
  }
}

static OdResult meet(const Curves& own, const Curves& others, OdGePoint3dArray& points) {
  Distinct distinct(points);
  forEachCrossing(own, others, {}, [&](size_t, const OdGePoint3d& point) { distinct.add(point); });
  return distinct.result();
}

static OdResult seemToMeet(const Curves& own, const Curves& others, const OdGePlane& screen, OdGePoint3dArray& points) {
  const OdGeMatrix3d flatten = OdGeMatrix3d::projection(screen, screen.normal());
  std::vector<Seen> seen;  // not those that are lines seen end-on
  const auto pictures = [&](const Curves& curves) {
    Curves flat;
    for (const auto& curve : curves) {
      if (auto picture = curve->transformed(flatten)) flat.append(std::move(picture)), seen.push_back({*curve});
    }
    return flat;
  };
  const Curves flatOwn = pictures(own), flatOthers = pictures(others);
  Distinct distinct(points);
  forEachCrossing(flatOwn, flatOthers, screen.normal(),
                  [&](size_t i, const OdGePoint3d& point) { distinct.add(lifted(seen[i], point, screen.normal())); });
  return distinct.result();
}

void addMeetings(const Curves& own, const Curves& others, const OdGePlane* screen, OdGePoint3dArray& points) {
  screen ? seemToMeet(own, others, *screen, points) : meet(own, others, points);
}

OdResult OdDbEntity::intersectWith(const OdDbEntity* other, OdDb::Intersect type, OdGePoint3dArray& points) const {
  if (!other) return eInvalidInput;
  const auto [own, others] = curvesOf(*this, *other, type);
  return meet(own, others, points);
}

OdResult OdDbEntity::intersectWith(const OdDbEntity* other, OdDb::Intersect type, const OdGePlane& projection,
                                   OdGePoint3dArray& points) const {
  if (!other) return eInvalidInput;
  const auto [own, others] = curvesOf(*this, *other, type);
  return seemToMeet(own, others, projection, points);
}
