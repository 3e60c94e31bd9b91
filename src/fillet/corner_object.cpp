#include "fillet/corner_object.h"

#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/ellipse.h"
#include "entities/line.h"
#include "entities/planar_polyline.h"
#include "entities/plane_image.h"
#include "entities/polyline_shape.h"
#include "entities/ray.h"
#include "entities/spline.h"
#include "entities/xline.h"
#include "fillet/polyline_end.h"
#include "geometry/arc3d.h"
#include "geometry/ellipse3d.h"
#include "geometry/tolerances.h"

namespace {

using Vertex = OdGiPolyline::Vertex;

OdGeCurve3dPtr withoutEnds(const OdGeCurve3d& curve) {
  if (const auto* line = dynamic_cast<const OdGeLinearEnt3d*>(&curve)) {
    return std::make_unique<OdGeLine3d>(line->pointOnLine(), line->direction());
  }
  if (curve.type() == OdGeType::circArc) {
    const auto& arc = static_cast<const OdGeCircArc3d&>(curve);
    return std::make_unique<OdGeCircArc3d>(arc.center(), arc.normal(), arc.refVec(), arc.radius(), 0, Oda2PI);
  }
  OdGeCurve3dPtr whole = curve.copy();
  if (curve.type() == OdGeType::ellipArc) static_cast<OdGeEllipArc3d&>(*whole).setAngles(0, Oda2PI);
  return whole;
}

// ---- Polylines that start at the corner ----

bool runsOutwards(const PathSegment& segment, const Corner::End& end) {
  return segment.derivativeAt(segment.nearest(end.at, {}, true, true), 1).dotProduct(end.outwards) > 0;
}

// The remaining part of a polyline, starting at the corner. A closed one is opened where it crosses the other object.
OdGiPolyline keptPart(OdGiPolyline shape, int segment, const Corner::End& end, const OdGePoint3d& crossing) {
  const PathSegment picked = segmentOf(shape, segment);
  const bool isBehind = runsOutwards(picked, end);
  if (shape.closed) {
    const double opening = segment + picked.nearest(crossing, {}, false, false);
    shape = pieceOf(shape, opening, opening + segmentCount(shape));
    segment = isBehind ? 0 : segmentCount(shape) - 1;
  }
  if (isBehind) {
    segment = segmentCount(shape) - 1 - segment;
    reverse(shape);
  }
  endAt(shape, segment, end.at);
  reverse(shape);
  return shape;
}

// Converts the shape to the coordinates of another, parallel plane.
void movePlane(OdGiPolyline& shape, const OdGiPolyline& target) {
  const OdGeMatrix3d toWorld = OdGeMatrix3d::planeToWorld(shape.normal);
  const double sense = shape.normal.dotProduct(target.normal) < 0 ? -1 : 1;
  for (Vertex& vertex : shape.vertices) {
    vertex.point = inPlane(target, toWorld * OdGePoint3d(vertex.point, shape.elevation));
    vertex.bulge *= sense;
  }
  shape.normal = target.normal;
  shape.elevation = target.elevation;
}

OdGePoint3d farEnd(const CornerLeg& leg, const Corner::End& end) {
  OdGePoint3d start, finish;
  leg.part->hasStartPoint(start);
  leg.part->hasEndPoint(finish);
  return leg.directionAt(end.at).dotProduct(end.outwards) > 0 ? finish : start;
}

// Appends the other object to the polyline.
bool mergeInto(const CornerObject& polyline, const Corner::End& own, const CornerObject& other, const Corner::End& its,
               double bulge, const OdGeVector3d& normal) {
  auto stored = open<OdDbCurve>(polyline.id, OdDb::kForWrite);
  auto* target = dynamic_cast<PlanarPolyline*>(stored.get());
  if (!target) return false;
  const std::optional<Corner> sharp = sharpCorner(polyline.leg, other.leg, normal);
  const OdGePoint3d crossing = sharp ? sharp->ends[0].at : own.at;
  OdGiPolyline shape = keptPart(target->shape(), polyline.segment, own, crossing), more;
  const bool isBehind = runsOutwards(segmentOf(target->shape(), polyline.segment), own);
  const double width = shape.vertices.front().startWidth;
  if (other.isPolyline()) {
    auto source = open<OdDbCurve>(other.id);
    more = keptPart(dynamic_cast<const PlanarPolyline&>(*source).shape(), other.segment, its, crossing);
    movePlane(more, shape);
  } else {
    more = shape;
    more.vertices = {{inPlane(shape, its.at), 0, width, width},
                     {inPlane(shape, farEnd(other.leg, its)), 0, width, width}};
  }
  reverse(shape);
  shape.vertices.back() = {shape.vertices.back().point, bulge * (normal.dotProduct(shape.normal) < 0 ? -1 : 1), width,
                           more.vertices.front().startWidth};
  appendShape(shape, more);
  if (isBehind) reverse(shape);
  if (target->setShape(shape) != eOk) return false;
  stored.close();
  auto absorbed = open<OdDbCurve>(other.id, OdDb::kForWrite);
  return absorbed && absorbed->erase() == eOk;
}

// ---- Single objects ----

bool endSpline(OdDbSpline& spline, const Corner::End& end) {
  if (spline.isClosed()) return true;
  double param = 0;
  OdGeVector3d along;
  OdGePoint3d at;
  OdDbCurveArray pieces;
  if (spline.getClosestPointTo(end.at, at) != eOk || spline.getParamAtPoint(at, param) != eOk) return false;
  if (spline.getFirstDeriv(param, along) != eOk) return false;
  // The spline ends at the corner already.
  if (spline.getSplitCurves(OdGeDoubleArray{param}, pieces) != eOk) return true;
  if (pieces.length() != 2) return pieces.length() == 1;
  const auto* kept = castTo<OdDbSpline>(pieces[along.dotProduct(end.outwards) > 0 ? 1 : 0].get());
  return kept && spline.setCurve(kept->curve()) == eOk;
}

// Whether the corner is at the far end of the part to keep, so that nothing of the arc remains.
bool endsWhereItStays(const OdGeCurve3d& arc, const OdGePoint3d& corner, bool keepsAfter) {
  OdGePoint3d kept;
  return (keepsAfter ? arc.hasEndPoint(kept) : arc.hasStartPoint(kept)) && isSamePlace(kept, corner);
}

bool endAtCorner(const CornerObject& object, const Corner::End& end) {
  auto curve = open<OdDbCurve>(object.id, OdDb::kForWrite);
  if (!curve) return false;
  const bool keepsAfter = object.leg.directionAt(end.at).dotProduct(end.outwards) > 0;
  if (auto* line = castTo<OdDbLine>(curve.get())) {
    if ((keepsAfter ? line->setStartPoint(end.at) : line->setEndPoint(end.at)) != eOk) return false;
    if (line->startPoint() == line->endPoint()) line->erase();  // nothing remains of the line
    return true;
  }
  if (auto* ray = castTo<OdDbRay>(curve.get())) {
    if (keepsAfter) return ray->setBasePoint(end.at) == eOk;
    auto line = std::make_unique<OdDbLine>(ray->basePoint(), end.at);
    line->setPropertiesFrom(ray);
    return ray->handOverTo(std::move(line)) == eObjectToBeDeleted;
  }
  if (auto* line = castTo<OdDbXline>(curve.get())) {
    auto ray = std::make_unique<OdDbRay>(end.at, end.outwards);
    ray->setPropertiesFrom(line);
    return line->handOverTo(std::move(ray)) == eObjectToBeDeleted;
  }
  if (auto* arc = castTo<OdDbArc>(curve.get())) {
    if (endsWhereItStays(*object.leg.part, end.at, keepsAfter)) return arc->erase() == eOk;
    const double angle = ecsAngle(end.at - arc->center(), arc->normal());
    return (keepsAfter ? arc->setStartAngle(angle) : arc->setEndAngle(angle)) == eOk;
  }
  if (auto* ellipse = castTo<OdDbEllipse>(curve.get()); ellipse && !ellipse->isClosed()) {
    if (endsWhereItStays(*object.leg.part, end.at, keepsAfter)) return ellipse->erase() == eOk;
    const double param = object.leg.carrier->closestParamTo(end.at);
    return (keepsAfter ? ellipse->setStartParam(param) : ellipse->setEndParam(param)) == eOk;
  }
  auto* spline = castTo<OdDbSpline>(curve.get());
  return !spline || endSpline(*spline, end);
}

}  // namespace

bool readCornerObject(const OdDbCurve& curve, const OdGePoint3d& pick, CornerObject& object) {
  object.id = curve.objectId();
  if (const auto* polyline = dynamic_cast<const PlanarPolyline*>(&curve)) {
    const OdGiPolyline shape = polyline->shape();
    double param = 0;
    if (!segmentCount(shape) || curve.getParamAtPoint(pick, param) != eOk) return false;
    object.segment = std::clamp(int(param + 1e-9), 0, segmentCount(shape) - 1);
    object.leg = legOf(shape, object.segment, pick);
    return true;
  }
  object.leg.part = curve.getGeCurve();
  if (!object.leg.part) return false;
  object.leg.carrier = withoutEnds(*object.leg.part);
  object.leg.pick = pick;
  return true;
}

bool joinAtCorner(const CornerObject& first, const CornerObject& second, const Corner& corner) {
  if (first.isPolyline()) {
    return mergeInto(first, corner.ends[0], second, corner.ends[1], corner.bulge, corner.normal);
  }
  if (second.isPolyline()) {
    return mergeInto(second, corner.ends[1], first, corner.ends[0], -corner.bulge, corner.normal);
  }
  return endAtCorner(first, corner.ends[0]) && endAtCorner(second, corner.ends[1]);
}

std::unique_ptr<OdDbCurve> cornerCurve(const Corner& corner) {
  const OdGePoint3d &from = corner.ends[0].at, &to = corner.ends[1].at;
  if (!corner.bulge) {
    auto line = std::make_unique<OdDbLine>(from, to);
    line->setNormal(corner.normal);
    return line;
  }
  return OdDbCurve::fromGeCurve(OdGeCircArc3d::fromBulge(from, to, corner.bulge, corner.normal), corner.normal);
}

// ---- One polyline ----

CornerLeg legOf(const OdGiPolyline& shape, int segment, const OdGePoint3d& pick) {
  CornerLeg leg;
  leg.part = segmentOf(shape, segment).curve();
  leg.carrier = withoutEnds(*leg.part);
  leg.pick = pick;
  return leg;
}

OdGePoint3d middleOf(const OdGiPolyline& shape, int segment) { return segmentOf(shape, segment).pointAt(0.5); }

Neighbours neighboursOf(const OdGiPolyline& shape, int first, int second) {
  const int low = std::min(first, second), high = std::max(first, second), count = segmentCount(shape);
  const int between = high - low - 1, around = count - high + low - 1;
  if (!between) return Neighbours::kAdjacent;
  if (shape.closed && !around) return Neighbours::kAdjacent;
  if (between == 1 || (shape.closed && around == 1)) return Neighbours::kOneBetween;
  return !shape.closed && !low && high == count - 1 ? Neighbours::kAroundOpening : Neighbours::kNone;
}

bool cutCorner(OdGiPolyline& shape, int first, int second, const Corner& corner, bool inOrder) {
  const int low = std::min(first, second), high = std::max(first, second);
  const Corner::End &lowEnd = corner.ends[first < second ? 0 : 1], &highEnd = corner.ends[first < second ? 1 : 0];
  const PathSegment lower = segmentOf(shape, low), higher = segmentOf(shape, high);
  const bool lowerRunsOn = runsOutwards(lower, lowEnd), higherRunsOn = runsOutwards(higher, highEnd);
  if (lowerRunsOn == higherRunsOn || (inOrder && higherRunsOn != (first < second))) return false;
  // At most one segment between them may be removed.
  const int between = high - low - 1, around = segmentCount(shape) - high + low - 1;
  if (higherRunsOn ? between > 1 : around > (shape.closed ? 1 : 0)) return false;
  const double bulge = corner.bulge * (first < second ? 1 : -1) * (corner.normal.dotProduct(shape.normal) < 0 ? -1 : 1);
  std::vector<Vertex>& vertices = shape.vertices;
  if (higherRunsOn) {  // lower segment, corner, higher segment
    const Vertex before = partOfSegment(shape, low, lower.start, lowEnd.at);
    const Vertex behind = partOfSegment(shape, high, highEnd.at, higher.end);
    std::vector<Vertex> between{before, behind};
    if (!corner.isSharp()) {
      between.insert(between.begin() + 1, {inPlane(shape, lowEnd.at), bulge, before.endWidth, behind.startWidth});
    }
    vertices.erase(vertices.begin() + low, vertices.begin() + high + 1);
    vertices.insert(vertices.begin() + low, between.begin(), between.end());
  } else {  // the corner is at the start and end of the polyline
    const Vertex behind = partOfSegment(shape, low, lowEnd.at, lower.end);
    const Vertex before = partOfSegment(shape, high, higher.start, highEnd.at);
    vertices.erase(vertices.begin() + high, vertices.end());
    vertices.push_back(before);
    if (!corner.isSharp()) {
      vertices.push_back({inPlane(shape, highEnd.at), -bulge, before.endWidth, behind.startWidth});
    }
    vertices.erase(vertices.begin(), vertices.begin() + low);
    vertices.front() = behind;
    shape.closed = true;
  }
  return true;
}
