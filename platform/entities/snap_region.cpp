#include "entities/snap_region.h"

#include "geometry/nurbs3d.h"
#include "graphics/view.h"

SnapsOnlyIn::Asked& SnapsOnlyIn::asked() {
  static Asked now;
  return now;
}
size_t SnapsOnlyIn::looks = 0;
SnapsOnlyIn::SnapsOnlyIn(const ViewPrism& region, IsHidden isHidden)
    : before_(std::exchange(asked(), Asked{&region, std::move(isHidden)})) {
  looks = 0;
}
SnapsOnlyIn::SnapsOnlyIn(const OdGeMatrix3d& toWorld) : before_(asked()) {
  asked().toWorld = before_.toWorld * toWorld;
  if (!before_.region) return;
  inBlock_ = before_.region->within(toWorld);
  asked().region = &inBlock_;
  if (toWorld != OdGeMatrix3d()) asked().found = std::make_shared<Found>();
  if (before_.isHidden)
    asked().isHidden = [&isHidden = before_.isHidden, toWorld](const OdGePoint3d& point) {
      return isHidden(toWorld * point);
    };
}
SnapsOnlyIn::~SnapsOnlyIn() { asked() = std::move(before_); }

std::vector<PathSegment> SnapsOnlyIn::segmentsOf(OdDbObjectId polyline,
                                                 const std::function<std::vector<PathSegment>()>& look) {
  if (!asked().region || !polyline) return look();
  const auto known = asked().found->find(polyline);
  if (known == asked().found->end()) return asked().found->emplace(polyline, look()).first->second;
  goesOn(size_t(std::ranges::count_if(known->second, [](const PathSegment& segment) { return !segment.isArc(); })));
  return known->second;
}

static OdGeExtents2d boxOf(const ViewPrism& region) {
  OdGeExtents2d box;
  for (const OdGePoint2d& corner : region.polygon) box.addPoint(corner);
  return box;
}

// Clips a line to the box. Returns the parameter (0 to 1) of the clipped part's midpoint, nullopt if the line is
// outside.
static std::optional<double> within(const OdGeExtents2d& box, const OdGePoint2d& a, const OdGePoint2d& b) {
  double from = 0, to = 1;
  const auto cut = [&](double start, double end, double low, double high) {
    const double extent = end - start;
    if (extent == 0) return low <= start && start <= high;
    const double first = (low - start) / extent, second = (high - start) / extent;
    from = std::max(from, std::min(first, second));
    to = std::min(to, std::max(first, second));
    return from <= to;
  };
  const bool isIn = cut(a.x, b.x, box.minPoint.x, box.maxPoint.x) && cut(a.y, b.y, box.minPoint.y, box.maxPoint.y);
  return isIn ? std::optional((from + to) / 2) : std::nullopt;
}

std::optional<double> distanceUnderCursor(std::span<const OdGePoint3d> line) {
  const auto& [region, isHidden, toWorld, found] = SnapsOnlyIn::asked();
  if (!region || line.empty()) return 0;
  const OdGeExtents2d box = boxOf(*region);
  const OdGePoint2d middle = lerp(box.minPoint, box.maxPoint, 0.5);
  std::optional<double> least;
  for (size_t i = 0; i < line.size(); ++i) {
    const OdGePoint3d &from = line[i ? i - 1 : 0], &to = line[i];
    const OdGePoint2d a = region->seen(from).convert2d(), b = region->seen(to).convert2d();
    const auto at = within(box, a, b);
    const double distance = at ? lerp(a, b, *at).distanceTo(middle) : 0;
    if (at && (!least || distance < *least) && (!isHidden || !isHidden(lerp(from, to, *at)))) least = distance;
  }
  if (least) SnapsOnlyIn::goesOn();
  return least;
}

std::optional<double> distanceUnderCursor(const OdGeCurve3d& curve) {
  const ViewPrism* region = SnapsOnlyIn::asked().region;
  const OdGeInterval range = curve.getInterval();
  if (!region || !range.isBounded()) return 0;
  OdGePoint3dArray points;
  const OdGeExtents2d box = boxOf(*region);
  const double fine = (box.maxPoint - box.minPoint).length() / 50;
  if (curve.isLinear()) {
    points = {curve.evalPoint(range.lowerBound()), curve.evalPoint(range.upperBound())};
  } else {
    curve.getSamplePoints(range.lowerBound(), range.upperBound(), fine, points);
  }
  return distanceUnderCursor(points);
}

bool mayOfferSnaps(const OdGeExtents3d& box) {
  const ViewPrism* region = SnapsOnlyIn::asked().region;
  if (!region || region->perspective.distance > 0) return true;
  const OdGeExtents2d under = boxOf(*region);
  OdGeExtents2d seen;
  for (int i = 0; i < 8; ++i) {
    const OdGePoint3d corner(i & 1 ? box.maxPoint.x : box.minPoint.x, i & 2 ? box.maxPoint.y : box.minPoint.y,
                             i & 4 ? box.maxPoint.z : box.minPoint.z);
    seen.addPoint(region->seen(corner).convert2d());
  }
  return seen.minPoint.x <= under.maxPoint.x && under.minPoint.x <= seen.maxPoint.x &&
         seen.minPoint.y <= under.maxPoint.y && under.minPoint.y <= seen.maxPoint.y;
}

void keepUnderCursor(std::span<OdArray<OdGeCurve3dPtr>> curvesOfObjects) {
  if (!SnapsOnlyIn::asked().region) return;
  constexpr size_t most = 100;
  std::vector<std::pair<double, OdGeCurve3dPtr*>> near;
  for (OdArray<OdGeCurve3dPtr>& curves : curvesOfObjects) {
    for (OdGeCurve3dPtr& curve : curves) {
      if (const auto distance = distanceUnderCursor(*curve))
        near.emplace_back(*distance, &curve);
      else
        curve.reset();
    }
  }
  if (near.size() > most) {
    std::ranges::nth_element(near, near.begin() + most, {}, [](const auto& one) { return one.first; });
    for (size_t i = most; i < near.size(); ++i) near[i].second->reset();
  }
  for (OdArray<OdGeCurve3dPtr>& curves : curvesOfObjects) std::erase(curves, nullptr);
}

static void addSpans(const OdGeNurbCurve3d& spline, const ViewPrism& region, OdArray<OdGeCurve3dPtr>& spans) {
  const OdGeNurbsData& data = spline.data();
  const OdGeExtents2d box = boxOf(region);
  for (int span = data.degree; span < data.points.length(); ++span) {
    OdGeExtents2d hull;
    for (int i = span - data.degree; i <= span; ++i) hull.addPoint(region.seen(data.points[i]).convert2d());
    if (hull.minPoint.x > box.maxPoint.x || hull.maxPoint.x < box.minPoint.x || hull.minPoint.y > box.maxPoint.y ||
        hull.maxPoint.y < box.minPoint.y)
      continue;
    if (auto part = spline.trimmed(data.knots[span], data.knots[span + 1])) spans.append(std::move(part));
  }
}

void keepToCross(std::span<OdArray<OdGeCurve3dPtr>> curvesOfObjects) {
  const ViewPrism* region = SnapsOnlyIn::asked().region;
  if (!region) return;
  for (OdArray<OdGeCurve3dPtr>& curves : curvesOfObjects) {
    for (OdGeCurve3dPtr& curve : std::exchange(curves, {})) {
      const auto* spline = dynamic_cast<const OdGeNurbCurve3d*>(curve.get());
      if (spline)
        addSpans(*spline, *region, curves);
      else
        curves.append(std::move(curve));
    }
  }
  keepUnderCursor(curvesOfObjects);
}

void offerCorners(std::span<const OdGePoint3d> outline, OdGePoint3dArray& points) {
  for (size_t i = 1; i < outline.size(); ++i) {
    if (offersSnaps(outline.subspan(i - 1, 2))) {
      points.append(outline[i - 1]);
      points.append(outline[i]);
    }
  }
}
