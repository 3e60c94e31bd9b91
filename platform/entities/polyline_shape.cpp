#include "entities/polyline_shape.h"

#include "geometry/arc3d.h"
#include "geometry/composite3d.h"
#include "geometry/tolerances.h"

int segmentCount(const OdGiPolyline& shape) {
  const int vertices = int(shape.vertices.size());
  return shape.closed && vertices > 1 ? vertices : std::max(0, vertices - 1);
}

static const OdGiPolyline::Vertex& vertexAt(const OdGiPolyline& shape, int index) {
  return shape.vertices[index % shape.vertices.size()];
}

PathSegment segmentOf(const OdGiPolyline& shape, int index) {
  const OdGeMatrix3d toWorld = OdGeMatrix3d::planeToWorld(shape.normal);
  const auto& from = vertexAt(shape, index);
  const auto& to = vertexAt(shape, index + 1);
  return {toWorld * OdGePoint3d(from.point, shape.elevation), toWorld * OdGePoint3d(to.point, shape.elevation),
          from.bulge, shape.normal};
}

std::vector<PathSegment> segmentsOf(const OdGiPolyline& shape) {
  std::vector<PathSegment> segments;
  for (int i = 0; i < segmentCount(shape); ++i) segments.push_back(segmentOf(shape, i));
  return segments;
}

// Calculated in 2D, so that the coordinates of whole segments don't change by rounding.
static OdGePoint2d pointOf(const OdGiPolyline& shape, int index, double fraction) {
  if (fraction == 0) return vertexAt(shape, index).point;
  if (fraction == 1) return vertexAt(shape, index + 1).point;
  const PathSegment flat{OdGePoint3d(vertexAt(shape, index).point), OdGePoint3d(vertexAt(shape, index + 1).point),
                         vertexAt(shape, index).bulge, OdGeVector3d::kZAxis};
  return flat.pointAt(fraction).convert2d();
}

static double partOfBulge(double bulge, double part) { return part == 1 ? bulge : std::tan(std::atan(bulge) * part); }

OdGiPolyline pieceOf(const OdGiPolyline& shape, double from, double to) {
  OdGiPolyline piece = shape;
  piece.vertices.clear();
  piece.closed = false;
  constexpr double nothing = 1e-12;
  double endWidth = 0;
  for (int i = int(std::floor(from)); i < to; ++i) {
    const double first = std::max(from - i, 0.0), last = std::min(to - i, 1.0);
    if (last - first <= nothing) continue;
    const auto& vertex = vertexAt(shape, i);
    const double widening = vertex.endWidth - vertex.startWidth;
    endWidth = vertex.startWidth + widening * last;
    piece.vertices.push_back({pointOf(shape, i, first), partOfBulge(vertex.bulge, last - first),
                              vertex.startWidth + widening * first, endWidth});
  }
  const int index = int(std::ceil(to)) - 1;
  piece.vertices.push_back({pointOf(shape, index, to - index), 0, endWidth, endWidth});
  return piece;
}

void reverse(OdGiPolyline& shape) {
  auto& vertices = shape.vertices;
  std::reverse(vertices.begin(), vertices.end());
  // Bulge and widths belong to the segment that starts at a vertex, so they move on by one vertex.
  const OdGiPolyline::Vertex first = vertices.empty() ? OdGiPolyline::Vertex() : vertices.front();
  for (size_t i = 0; i < vertices.size(); ++i) {
    const OdGiPolyline::Vertex next = i + 1 < vertices.size() ? vertices[i + 1] : first;
    vertices[i].bulge = -next.bulge;
    vertices[i].startWidth = next.endWidth;
    vertices[i].endWidth = next.startWidth;
  }
}

bool extendTo(OdGiPolyline& shape, double param) {
  const int count = segmentCount(shape);
  if (!count || shape.closed) return false;
  const int index = param < 0 ? 0 : count - 1;
  auto& vertex = shape.vertices[index];
  const double length = param < 0 ? 1 - param : param - index;
  if (std::abs(std::atan(vertex.bulge)) * 4 * length > Oda2PI - 1e-9) return false;
  const OdGePoint2d end = pointOf(shape, index, param - index);
  vertex.bulge = partOfBulge(vertex.bulge, length);
  shape.vertices[param < 0 ? index : index + 1].point = end;
  return true;
}

namespace {
struct ShapeBuilder {
  OdGiPolyline shape;
  OdGeMatrix3d toPlane;
  bool flat = true;
  // Largest coordinate, including arc centres; heights relative to the first point.
  double largest = 1, lowest = 0, highest = 0;

  explicit ShapeBuilder(const OdGeVector3d& normal) : toPlane(OdGeMatrix3d::worldToPlane(normal)) {
    shape.normal = normal;
  }
  void add(const OdGePoint3d& point, double bulge) {
    const OdGePoint3d local = toPlane * point;
    if (shape.vertices.empty()) shape.elevation = local.z;
    lowest = std::min(lowest, local.z - shape.elevation);
    highest = std::max(highest, local.z - shape.elevation);
    largest = std::max({largest, std::abs(local.x), std::abs(local.y), std::abs(local.z)});
    shape.vertices.push_back({local.convert2d(), bulge, 0, 0});
  }
  void add(const OdGeCurve3d& curve) {
    if (curve.type() == OdGeType::lineSeg) return add(static_cast<const OdGeLineSeg3d&>(curve).startPoint(), 0);
    if (curve.type() != OdGeType::circArc) return void(flat = false);
    const auto& arc = static_cast<const OdGeCircArc3d&>(curve);
    flat &= arc.normal().isParallelTo(shape.normal, directionTolerance);
    const double sign = arc.normal().dotProduct(shape.normal) > 0 ? 1 : -1;
    largest = std::max(largest, arc.center().asVector().length() + arc.radius());
    const double sweep = arc.endAng() - arc.startAng();
    if (sweep <= Oda2PI - 1e-9) return add(arc.startPoint(), sign * std::tan(sweep / 4));
    add(arc.startPoint(), sign);
    add(arc.evalPoint((arc.startAng() + arc.endAng()) / 2), sign);
  }
  // Large outlines and flat arcs have greater rounding errors.
  double tolerance() const {
    return std::max(pointToleranceAt({}), 64 * std::numeric_limits<double>::epsilon() * largest);
  }
  bool isFlat() const { return flat && highest - lowest <= tolerance(); }
};
}  // namespace

std::optional<OdGiPolyline> shapeOf(const OdGeCurve3d& curve, const OdGeVector3d& normal) {
  ShapeBuilder builder(normal);
  if (const auto* chain = dynamic_cast<const OdGeCompositeCurve3d*>(&curve)) {
    for (int i = 0; i < chain->numPieces(); ++i) builder.add(chain->piece(i));
  } else {
    builder.add(curve);
  }
  OdGePoint3d end;
  if (builder.shape.vertices.empty() || !curve.hasEndPoint(end)) return {};
  builder.add(end, 0);
  if (!builder.isFlat()) return {};
  auto& vertices = builder.shape.vertices;
  if (vertices.size() > 2 && vertices.back().point.isEqualTo(vertices.front().point, OdGeTol(builder.tolerance()))) {
    vertices.pop_back();
    builder.shape.closed = true;
  }
  return std::move(builder.shape);
}
