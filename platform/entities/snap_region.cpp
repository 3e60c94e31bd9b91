#include "entities/snap_region.h"

#include "geometry/curve3d.h"
#include "graphics/view.h"

static const ViewPrism* asked = nullptr;

SnapsOnlyIn::SnapsOnlyIn(const ViewPrism& region) : before_(std::exchange(asked, &region)) {}
SnapsOnlyIn::~SnapsOnlyIn() { asked = before_; }

static OdGeExtents2d askedBox() {
  OdGeExtents2d box;
  for (const OdGePoint2d& corner : asked->polygon) box.addPoint(corner);
  return box;
}

static bool meets(const OdGeExtents2d& box, const OdGePoint2d& a, const OdGePoint2d& b) {
  double from = 0, to = 1;  // the part of the way that lies within
  const auto cut = [&](double start, double end, double low, double high) {
    const double way = end - start;
    if (way == 0) return low <= start && start <= high;
    const double first = (low - start) / way, second = (high - start) / way;
    from = std::max(from, std::min(first, second)), to = std::min(to, std::max(first, second));
    return from <= to;
  };
  return cut(a.x, b.x, box.minPoint.x, box.maxPoint.x) && cut(a.y, b.y, box.minPoint.y, box.maxPoint.y);
}

bool offersSnaps(std::span<const OdGePoint3d> line) {
  if (!asked || line.empty()) return true;
  const OdGeExtents2d box = askedBox();
  OdGePoint2d last = asked->seen(line[0]).convert2d();
  for (const OdGePoint3d& point : line) {
    const OdGePoint2d next = asked->seen(point).convert2d();
    if (meets(box, last, next)) return true;
    last = next;
  }
  return false;
}

bool offersSnaps(const OdGeCurve3d& curve) {
  const OdGeInterval range = curve.getInterval();
  if (!asked || !range.isBounded()) return true;
  OdGePoint3dArray points;
  const OdGeExtents2d box = askedBox();
  const double fine = (box.maxPoint - box.minPoint).length() / 50;
  if (curve.isLinear()) {
    points = {curve.evalPoint(range.lowerBound()), curve.evalPoint(range.upperBound())};
  } else {
    curve.getSamplePoints(range.lowerBound(), range.upperBound(), fine, points);
  }
  return offersSnaps(points);
}
