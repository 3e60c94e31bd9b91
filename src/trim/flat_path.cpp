#include "trim/flat_path.h"

#include "entities/arc.h"
#include "entities/line.h"
#include "entities/polyline2d.h"
#include "geometry/tolerances.h"

namespace {

double reducedSweep(const OdDbArc& arc) {
  const double sweep = reduceAngle(arc.endAngle() - arc.startAngle());
  return sweep ? sweep : Oda2PI;
}

OdGiPolyline shapeOf(const PlanarPolyline& polyline) {
  const auto* fitted = castTo<OdDb2dPolyline>(&polyline);
  if (!fitted || fitted->polyType() == OdDb::k2dSimplePoly) return polyline.shape();
  const auto simple = cloneOf(*fitted);
  simple->convertToPolyType(OdDb::k2dSimplePoly);
  return simple->shape();
}

}  // namespace

std::optional<FlatPath> FlatPath::of(const OdDbEntity& entity, const OdGeVector3d& normal) {
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(normal);
  const auto flat = [&](const OdGePoint3d& point) { return (toPlane * point).convert2d(); };
  const double sense = entity.normal().dotProduct(normal) < 0 ? -1 : 1;
  OdGiPolyline shape;
  shape.normal = normal;
  if (const auto* polyline = dynamic_cast<const PlanarPolyline*>(&entity)) {
    shape = shapeOf(*polyline);
    const OdGeMatrix3d toWorld = OdGeMatrix3d::planeToWorld(shape.normal);
    for (auto& vertex : shape.vertices) {
      vertex.point = flat(toWorld * OdGePoint3d(vertex.point.x, vertex.point.y, shape.elevation));
      vertex.bulge *= sense;
    }
    shape.normal = normal;
    if (shape.vertices.size() < 2) return {};
    return FlatPath(std::move(shape));
  }
  const auto* curve = castTo<OdDbCurve>(&entity);
  const auto* arc = castTo<OdDbArc>(curve);
  OdGePoint3d start, end;
  if ((!arc && !castTo<OdDbLine>(curve)) || curve->getStartPoint(start) || curve->getEndPoint(end)) return {};
  const double bulge = arc ? sense * std::tan(reducedSweep(*arc) / 4) : 0;
  shape.vertices = {{flat(start), bulge, 0, 0}, {flat(end), 0, 0, 0}};
  FlatPath path(std::move(shape));
  path.hasWidths_ = false;
  return path;
}

void FlatPath::reverse() {
  std::vector<OdGiPolyline::Vertex> turned;
  for (size_t i = shape_.vertices.size(); i-- > 0;) {
    const auto& before = shape_.vertices[i ? i - 1 : 0];
    turned.push_back({shape_.vertices[i].point, i ? -before.bulge : 0, before.endWidth, before.startWidth});
  }
  shape_.vertices = std::move(turned);
}

void FlatPath::setWidths(double start, double end) {
  for (auto& vertex : shape_.vertices) {
    vertex.startWidth = start;
    vertex.endWidth = end;
  }
  hasWidths_ = true;
}

bool FlatPath::join(FlatPath piece) {
  const bool atEnd = isSamePlace(last(), piece.first()) || isSamePlace(last(), piece.last());
  const bool atStart = isSamePlace(first(), piece.first()) || isSamePlace(first(), piece.last());
  if (shape_.closed || (!atEnd && !atStart)) return false;
  auto& own = shape_.vertices;
  if (!(atEnd ? isSamePlace(last(), piece.first()) : isSamePlace(first(), piece.last()))) piece.reverse();
  auto& added = piece.shape_.vertices;
  if (!piece.hasWidths_) {
    const auto& neighbour = atEnd ? own.back() : own.front();
    for (auto& vertex : added) {
      vertex.startWidth = neighbour.startWidth;
      vertex.endWidth = neighbour.endWidth;
    }
  }
  if (!hasWidths_ && piece.hasWidths_) {
    const double width = atEnd ? added.front().startWidth : added[added.size() - 2].endWidth;
    for (auto& vertex : own) vertex.startWidth = vertex.endWidth = width;
  }
  hasWidths_ |= piece.hasWidths_;
  if (atEnd) {
    own.pop_back();
    own.insert(own.end(), added.begin(), added.end());
  } else {
    added.pop_back();
    own.insert(own.begin(), added.begin(), added.end());
  }
  if (own.size() > 2 && isSamePlace(first(), last())) {
    own.pop_back();
    shape_.closed = true;
  }
  return true;
}
