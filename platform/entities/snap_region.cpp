#include "entities/snap_region.h"

#include "geometry/curve3d.h"
#include "graphics/view.h"

SnapsOnlyIn::Asked& SnapsOnlyIn::asked() {
  static Asked now;
  return now;
}
SnapsOnlyIn::SnapsOnlyIn(const ViewPrism& region, IsHidden isHidden)
    : before_(std::exchange(asked(), Asked{&region, std::move(isHidden)})) {}
SnapsOnlyIn::SnapsOnlyIn(const OdGeMatrix3d& toWorld) : before_(asked()) {
  if (!before_.region) return;
  inBlock_ = before_.region->within(toWorld);
  asked().region = &inBlock_;
  if (before_.isHidden)
    asked().isHidden = [&isHidden = before_.isHidden, toWorld](const OdGePoint3d& point) {
      return isHidden(toWorld * point);
    };
}
SnapsOnlyIn::~SnapsOnlyIn() { asked() = std::move(before_); }

static OdGeExtents2d boxOf(const ViewPrism& region) {
  OdGeExtents2d box;
  for (const OdGePoint2d& corner : region.polygon) box.addPoint(corner);
  return box;
}

// The middle of the part of a line that lies within, from 0 to 1 on its way; else nothing.
static std::optional<double> within(const OdGeExtents2d& box, const OdGePoint2d& a, const OdGePoint2d& b) {
  double from = 0, to = 1;
  const auto cut = [&](double start, double end, double low, double high) {
    const double way = end - start;
    if (way == 0) return low <= start && start <= high;
    const double first = (low - start) / way, second = (high - start) / way;
    from = std::max(from, std::min(first, second)), to = std::min(to, std::max(first, second));
    return from <= to;
  };
  const bool isIn = cut(a.x, b.x, box.minPoint.x, box.maxPoint.x) && cut(a.y, b.y, box.minPoint.y, box.maxPoint.y);
  return isIn ? std::optional((from + to) / 2) : std::nullopt;
}

bool offersSnaps(std::span<const OdGePoint3d> line) {
  const auto& [region, isHidden] = SnapsOnlyIn::asked();
  if (!region || line.empty()) return true;
  const OdGeExtents2d box = boxOf(*region);
  for (size_t i = 0; i < line.size(); ++i) {
    const OdGePoint3d &from = line[i ? i - 1 : 0], &to = line[i];
    const auto at = within(box, region->seen(from).convert2d(), region->seen(to).convert2d());
    if (at && (!isHidden || !isHidden(lerp(from, to, *at)))) return true;
  }
  return false;
}

bool offersSnaps(const OdGeCurve3d& curve) {
  const ViewPrism* region = SnapsOnlyIn::asked().region;
  const OdGeInterval range = curve.getInterval();
  if (!region || !range.isBounded()) return true;
  OdGePoint3dArray points;
  const OdGeExtents2d box = boxOf(*region);
  const double fine = (box.maxPoint - box.minPoint).length() / 50;
  if (curve.isLinear()) {
    points = {curve.evalPoint(range.lowerBound()), curve.evalPoint(range.upperBound())};
  } else {
    curve.getSamplePoints(range.lowerBound(), range.upperBound(), fine, points);
  }
  return offersSnaps(points);
}

void offerCorners(std::span<const OdGePoint3d> outline, OdGePoint3dArray& points) {
  for (size_t i = 1; i < outline.size(); ++i) {
    if (offersSnaps(outline.subspan(i - 1, 2))) points.append(outline[i - 1]), points.append(outline[i]);
  }
}
