/*
 * Evaluates, measures, cuts and explodes curves that are chains of lines and arcs. Derived classes
 * supply the chain through segments(), firstPoint() and part(), and the methods here either pick
 * the segment that contains a parameter or go through all of them. Segment i covers the parameters
 * from i to i + 1. PlacesOnPolyline copies the segments when it is constructed and finds them by a
 * tree of their boxes, so it doesn't notice later changes of the polyline.
 */
#include "entities/segmented_curve.h"

#include "core/user_break.h"
#include "entities/snap_region.h"
#include "geometry/arc3d.h"
#include "geometry/composite3d.h"
#include "geometry/tolerances.h"

// A polyline with a vertex but no segment has the range 0 to 0; one without vertices gets the
// default range.
OdDbCurve::Range SegmentedCurve::range() const {
  OdGePoint3d first;
  if (!firstPoint(first)) return {};
  return {0, double(segmentCount())};
}

std::unique_ptr<OdGeCurve3d> SegmentedCurve::getGeCurve() const {
  OdArray<OdGeCurve3dPtr> curves;
  for (const PathSegment& segment : segments()) curves.append(segment.curve());
  return curves.isEmpty() ? nullptr : std::make_unique<OdGeCompositeCurve3d>(std::move(curves));
}

std::unique_ptr<OdGeCurve3d> SegmentedCurve::segmentCurve(int index) const { return segment(index).curve(); }

OdGePoint3dArray SegmentedCurve::middlesOfSegments() const {
  OdGePoint3dArray middles;
  for (const PathSegment& segment : segments()) middles.append(segment.pointAt(0.5));
  return middles;
}

// Area and centroid: sums up a triangle fan from the first vertex, plus the segment between each arc and its chord.
OdResult SegmentedCurve::measure(Area& area) const {
  OdGePlane plane;
  OdDb::Planarity planarity;
  if (OdResult result = getPlane(plane, planarity)) return result;
  if (planarity == OdDb::kNonPlanar) return eNotPlanar;
  const std::vector<PathSegment> all = segments();
  double sum = 0;
  OdGeVector3d moment;
  // Measuring from the first vertex keeps the numbers small if the polyline is far from the world
  // origin. It also closes an open chain by a straight line, as the triangle over that line would
  // have no area.
  const OdGePoint3d origin = all.empty() ? OdGePoint3d() : all.front().start;
  const auto add = [&](const OdGeVector3d& size, const OdGeVector3d& center) {
    const double part = size.dotProduct(plane.normal());
    sum += part;
    moment += center * part;
  };
  for (const PathSegment& segment : all) {
    const OdGeVector3d from = segment.start - origin, to = segment.end - origin;
    // Triangles have signed areas, so those outside the outline cancel out. A square with side 2
    // gives 0 + 2 + 2 + 0 = 4, and its moments 2 * (4/3, 2/3) + 2 * (2/3, 4/3) = (4, 4) lead to
    // the centroid (1, 1).
    add(from.crossProduct(to) / 2, (from + to) / 3);
    if (!segment.isArc()) continue;
    const OdGeCircArc3d arc = segment.arc();
    // The bulge is the tangent of a quarter of the arc's angle. Bulge 1 gives a sweep of pi, a
    // half circle: `between` is pi, the area radius² * pi / 2, and the centroid lies 4 * radius /
    // (3 * pi) from the arc's centre. A negative bulge makes `between` negative, which reverses
    // the sign of the area.
    const double sweep = 4 * std::atan(segment.bulge), radius = arc.radius(), between = sweep - std::sin(sweep);
    // An arc this flat adds nothing, and the formula below would divide by zero.
    if (between == 0) continue;
    const OdGeVector3d outwards = (segment.pointAt(0.5) - arc.center()).normal();
    add(segment.normal * (radius * radius / 2 * between),
        arc.center() - origin +
            outwards * (4 * radius * std::pow(std::sin(std::abs(sweep) / 2), 3) / 3 / std::abs(between)));
  }
  area.size = std::abs(sum);
  // The sign of `sum` shows the direction of the outline, and dividing the signed moment by it
  // cancels that sign. With a sum of 0 the centre keeps its default, so callers must check the
  // size before they use it.
  if (sum != 0) area.center = origin + moment / sum;
  return eOk;
}

OdResult SegmentedCurve::getArea(double& area) const {
  Area measured;
  const OdResult result = measure(measured);
  if (result == eOk) area = measured.size;
  return result;
}

OdResult SegmentedCurve::getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint,
                                        const OdGePoint3d& lastPoint, const OdGeMatrix3d& worldToEye,
                                        OdGePoint3dArray& points) const {
  if (mode != OdDb::kSnapGeometricCenter) {
    return OdDbCurve::getOsnapPoints(mode, marker, pickPoint, lastPoint, worldToEye, points);
  }
  Area area;
  if (isClosed() && measure(area) == eOk && area.size > 0) points.append(area.center);
  return eOk;
}

std::unique_ptr<OdDbCurve> SegmentedCurve::segmentEntity(const PathSegment& segment) const {
  std::unique_ptr<OdDbCurve> piece = fromGeCurve(*segment.curve(), normal());
  piece->setPropertiesFrom(this);
  if (thickness()) piece->setThickness(thickness());
  return piece;
}

OdResult SegmentedCurve::subExplode(OdDbEntityArray& pieces) const {
  // The caller's array may already contain entities, so success is judged by its growth.
  const size_t before = pieces.size();
  for (const PathSegment& segment : segments()) {
    if (!segment.isCoincident()) pieces.append(segmentEntity(segment));
  }
  return pieces.size() > before ? eOk : eInvalidInput;
}

OdResult SegmentedCurve::getSubentPathsAtGsMarker(OdDb::SubentType type, int marker, const OdGePoint3d&,
                                                  const OdGeMatrix3d&, OdArray<OdDbFullSubentPath>& paths) const {
  // Markers count segments from 1, while segment() counts from 0; subentPtr() converts them back.
  if (type != OdDb::kEdgeSubentType || marker < 1 || marker > segmentCount()) return eInvalidInput;
  paths.append(OdDbFullSubentPath(objectId(), type, marker));
  return eOk;
}

std::unique_ptr<OdDbEntity> SegmentedCurve::subentPtr(const OdDbFullSubentPath& path) const {
  const int index = path.subentId.index;
  if (path.subentId.type != OdDb::kEdgeSubentType || index < 1 || index > segmentCount()) return nullptr;
  return segmentEntity(segment(index - 1));
}

OdGePoint3d SegmentedCurve::pointAt(double param) const {
  OdGePoint3d only;
  const int count = segmentCount();
  if (!count) {
    firstPoint(only);
    return only;
  }
  // Clamping only the index lets the outer segments continue beyond the ends. With 3 segments, 3
  // is fraction 1 of segment 2, 3.5 is its fraction 1.5, and -0.5 is fraction -0.5 of segment 0.
  const int index = std::clamp(int(std::floor(param)), 0, count - 1);
  return segment(index).pointAt(param - index);
}

OdGeVector3d SegmentedCurve::derivativeAt(double param, int order) const {
  const int count = segmentCount();
  if (!count) return {};
  // At an inner vertex this selects the segment that starts there, so at a corner the derivative
  // is that of the outgoing side.
  const int index = std::clamp(int(std::floor(param)), 0, count - 1);
  return segment(index).derivativeAt(param - index, order);
}

double SegmentedCurve::distanceAt(double param) const {
  const std::vector<PathSegment> all = segments();
  double sum = 0;
  for (int i = 0; i < int(all.size()); ++i) {
    const bool last = i + 1 == int(all.size());
    // Length grows evenly with the parameter within a line or arc. With lengths 3 and 4, parameter
    // 1.5 is at 3 + 0.5 * 4 = 5, and 2.5, beyond the end, is at 3 + 1.5 * 4 = 9.
    if (param <= i + 1 || last) return sum + (param - i) * all[i].length();
    sum += all[i].length();
  }
  return 0;
}

double SegmentedCurve::paramAtDistance(double dist) const {
  const std::vector<PathSegment> all = segments();
  double rest = dist, total = 0;
  for (const PathSegment& segment : all) total += segment.length();
  // Lets a distance that rounding has moved slightly past the start or end of a closed polyline
  // still count as on it.
  const double slack = 1e-9 * std::max(1.0, total);
  if (all.empty() || (isClosed() && (dist < -slack || dist > total + slack))) return NAN;
  for (int i = 0; i < int(all.size()); ++i) {
    const double length = all[i].length();
    const bool last = i + 1 == int(all.size());
    // Segments of zero length are passed over, since they can't be divided by. With lengths 3 and
    // 4, distance 5 leaves 2 for the second segment and gives 1 + 2 / 4 = 1.5. An open polyline
    // continues beyond its ends, whereas on a closed one the fraction is clamped to absorb the
    // slack.
    if (length > 0 && (rest <= length || last))
      return i + (isClosed() ? std::clamp(rest / length, 0.0, 1.0) : rest / length);
    rest -= length;
  }
  return double(all.size());
}

// Snaps parameters next to a vertex to that vertex, to avoid a duplicate vertex.
std::unique_ptr<OdDbCurve> SegmentedCurve::piece(double from, double to) const {
  // Parameters above the segment count are taken as a second round. With 4 segments, 5.0000001 is
  // evaluated at 1.0000001, compared with vertex 1, and becomes 5 if both are the same place.
  const auto onVertex = [&, count = segmentCount()](double param) {
    const double vertex = std::round(param), turn = param > count ? count : 0;
    return isSamePlace(pointAt(param - turn), pointAt(vertex - turn)) ? vertex : param;
  };
  const double first = onVertex(from), last = onVertex(to);
  // If both ends snap to the same vertex, nothing would be left of the piece, so the original
  // parameters are used.
  return first < last ? part(first, last) : part(from, to);
}

double SegmentedCurve::nearestParam(const OdGePoint3d& point, bool extend) const {
  return nearestParam(point, OdGeVector3d::kIdentity, extend);
}

namespace {
// Keeps the nearest of the offered points; the first one wins a tie.
struct Nearest {
  double param = 0, distance = INFINITY;
  void offer(double offered, double away) {
    // The margin makes a vertex belong to the segment offered first, even if rounding puts the
    // next one slightly nearer. Infinity needs its own test: subtracting the infinite margin from
    // it gives NaN, and no comparison with that is true.
    if (away < distance - 1e-12 * (1 + distance) || distance == INFINITY) {
      param = offered;
      distance = away;
    }
  }
};
}  // namespace

double SegmentedCurve::nearestParam(const OdGePoint3d& point, const OdGeVector3d& direction, bool extend) const {
  const std::vector<PathSegment> all = segments();
  const OdGeVector3d sight = direction.normal();
  const bool open = extend && !isClosed();
  Nearest best;
  for (size_t i = 0; i < all.size(); ++i) {
    // Only the free end of the first and of the last segment may be extended; inner segments end
    // at their vertices.
    const double fraction = all[i].nearest(point, direction, open && i == 0, open && i + 1 == all.size());
    // Only the part of the gap across the line of sight counts. Seen along Z, a gap of (3, 4, 10)
    // has length 5.
    const OdGeVector3d gap = all[i].pointAt(fraction) - point;
    best.offer(double(i) + fraction, (gap - sight * gap.dotProduct(sight)).length());
  }
  return best.param;
}

PlacesOnPolyline::PlacesOnPolyline(const SegmentedCurve& polyline)
    : segments_(polyline.segments()), isClosed_(polyline.isClosed()) {
  std::vector<EdgeTree::Entry> boxes;
  boxes.reserve(segments_.size());
  for (const PathSegment& segment : segments_) {
    OdGeExtents3d box;
    box.addPoint(segment.start);
    box.addPoint(segment.end);
    // An arc can reach outside the box of its end points.
    if (segment.isArc()) box.addExt(segment.arc().extents());
    // Each entry carries its segment's index. The boxes are flat, so segments at other heights are
    // found too and callers have to compare the points in space.
    boxes.push_back({{box.minPoint.convert2d(), box.maxPoint.convert2d()}, int(boxes.size())});
  }
  tree_ = EdgeTree(std::move(boxes));
}

std::vector<int> PlacesOnPolyline::segmentsNear(const OdGePoint3d& point, const OdGeTol& tol) const {
  const OdGeVector2d margin(2 * tol.equalPoint(), 2 * tol.equalPoint());
  std::vector<int> near;
  tree_.visit({point.convert2d() - margin, point.convert2d() + margin}, [&](int i) { near.push_back(i); });
  // Restores the order along the polyline, on which the tie rule of Nearest depends: the lowest
  // parameter has to be offered first.
  std::ranges::sort(near);
  return near;
}

OdGeDoubleArray PlacesOnPolyline::passesAt(const OdGePoint3d& point) const {
  OdGeDoubleArray params;
  const OdGeTol close = toleranceAt(point);
  for (int i : segmentsNear(point, close)) {
    const double fraction = segments_[size_t(i)].nearest(point, {}, false, false);
    if (!segments_[size_t(i)].pointAt(fraction).isEqualTo(point, close)) continue;
    // The end of a closed polyline is its start: with 4 segments, parameter 4 becomes 0.
    const double param = isClosed_ && i + fraction > double(segments_.size()) - 1e-9 ? 0 : i + fraction;
    // A vertex is found on both adjoining segments, as fraction 1 of one and fraction 0 of the
    // next, but must be listed once.
    if (std::ranges::none_of(params, [&](double known) { return std::abs(known - param) < 1e-9; }))
      params.append(param);
  }
  return params;
}

OdGeDoubleArray PlacesOnPolyline::paramsAt(const OdGePoint3dArray& points, const OdGeTol& tol) const {
  const auto pointAt = [&](double param) {
    const size_t i = std::min(size_t(param), segments_.size() - 1);
    return segments_[i].pointAt(param - double(i));
  };
  const auto nearest = [&](const OdGePoint3d& point) {
    Nearest best;
    for (int i : segmentsNear(point, tol)) {
      const double fraction = segments_[size_t(i)].nearest(point, {}, false, false);
      best.offer(i + fraction, segments_[size_t(i)].pointAt(fraction).distanceTo(point));
    }
    return best;
  };
  OdGeDoubleArray params;
  for (const OdGePoint3d& point : points) {
    if (isEscTyped()) break;
    const Nearest found = nearest(point);
    // Points off the polyline are left out, so the result can be shorter than `points`. The test
    // for infinity has to come first, because pointAt() can't be used without segments.
    if (found.distance == INFINITY || !pointAt(found.param).isEqualTo(point, tol)) continue;
    // The lowest parameter if the polyline passes the point more than once.
    params.append(nearest(pointAt(found.param)).param);
  }
  return params;
}

void SegmentedCurve::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool extended) const {
  const auto underCursor = [this] {  // there may be very many segments
    std::vector<PathSegment> found = segments();
    std::erase_if(found, [](const PathSegment& segment) {
      const OdGePoint3d chord[] = {segment.start, segment.end};
      if (!segment.isArc()) return !offersSnaps(chord);
      const OdGePoint3d middle = lerp(segment.start, segment.end, 0.5);
      // Radius of a sphere around the middle of the chord that contains the arc, found without
      // computing the arc. An arc of bulge 2 over a chord of length 2 rises 1 * 2 = 2 above it; up
      // to bulge 1, half the chord is enough.
      const double radius = middle.distanceTo(segment.start) * std::max(1.0, std::abs(segment.bulge)) * (1 + 1e-6);
      const OdGeVector3d around(radius, radius, radius);
      return !mayOfferSnaps({middle - around, middle + around});
    });
    return found;
  };
  // Extension needs the true first and last segments. In a filtered list, an inner segment could
  // take their place and be extended.
  const std::vector<PathSegment> all = extended ? segments() : SnapsOnlyIn::segmentsOf(objectId(), underCursor);
  const bool open = extended && !isClosed();
  for (size_t i = 0; i < all.size(); ++i) {
    if (!all[i].isCoincident()) curves.append(all[i].extendedCurve(open && i == 0, open && i + 1 == all.size()));
  }
}
