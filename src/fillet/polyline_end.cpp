#include "fillet/polyline_end.h"

#include "entities/polyline_shape.h"
#include "geometry/arc3d.h"
#include "geometry/tolerances.h"

using Vertex = OdGiPolyline::Vertex;

OdGePoint2d inPlane(const OdGiPolyline& shape, const OdGePoint3d& point) {
  return (OdGeMatrix3d::worldToPlane(shape.normal) * point).convert2d();
}

// The bulge of the arc between two points on the segment's circle, in the direction of the segment.
static double bulgeBetween(const PathSegment& segment, const OdGePoint3d& from, const OdGePoint3d& to) {
  if (!segment.isArc()) return 0;
  const OdGeCircArc3d arc = segment.arc();
  double sweep = (from - arc.center()).angleTo(to - arc.center(), arc.normal());
  if (sweep > Oda2PI - 1e-9) sweep = 0;
  return std::copysign(std::tan(sweep / 4), segment.bulge);
}

OdGiPolyline::Vertex partOfSegment(const OdGiPolyline& shape, int index, const OdGePoint3d& from,
                                   const OdGePoint3d& to) {
  const PathSegment segment = segmentOf(shape, index);
  const Vertex& old = shape.vertices[size_t(index)];
  Vertex part{inPlane(shape, from), bulgeBetween(segment, from, to), old.startWidth, old.endWidth};
  const double length = segment.length();
  if (segment.isArc() || length < 1e-12) return part;
  const auto widthAt = [&](const OdGePoint3d& point) {
    const double distance =
        std::clamp((point - segment.start).dotProduct((segment.end - segment.start) / length), 0.0, length);
    return old.startWidth + (old.endWidth - old.startWidth) * distance / length;
  };
  part.startWidth = widthAt(from);
  part.endWidth = widthAt(to);
  return part;
}

void endAt(OdGiPolyline& shape, int segment, const OdGePoint3d& point) {
  const Vertex last = partOfSegment(shape, segment, segmentOf(shape, segment).start, point);
  shape.vertices.resize(size_t(segment) + 2);
  shape.vertices[size_t(segment)] = last;
  shape.vertices.back() = {inPlane(shape, point), 0, last.endWidth, last.endWidth};
}

void appendShape(OdGiPolyline& shape, const OdGiPolyline& more, bool withSegment) {
  auto& vertices = shape.vertices;
  if (!withSegment && isSamePlace(vertices.back().point, more.vertices.front().point)) vertices.pop_back();
  vertices.insert(vertices.end(), more.vertices.begin(), more.vertices.end());
}
