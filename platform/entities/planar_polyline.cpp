/*
 * Implements the editing, measuring and drawing that planar polylines share, on top of functions a
 * subclass supplies: shape() gives a copy of the vertices with bulges and widths, setShape()
 * stores a changed copy and withShape() makes a new polyline from one. Extending, reversing,
 * moving grips and transforming edit such a copy, so an error found before setShape() leaves the
 * stored vertices as they were. Vertices are 2D points in the plane given by normal_ and
 * elevation_, and planeToWorld(normal_) takes them to world coordinates. Thickness is not part of
 * the shape and is handled beside it.
 */
#include "entities/planar_polyline.h"

#include "entities/facts.h"
#include "entities/offset_corner.h"
#include "entities/path_segment.h"
#include "entities/plane_image.h"
#include "entities/polyline_shape.h"
#include "geometry/arc3d.h"
#include "geometry/composite3d.h"
#include "graphics/drawn_extents.h"

OdResult PlanarPolyline::setThickness(double thickness) { return change(thickness_, thickness); }

OdResult PlanarPolyline::setElevation(double elevation) { return change(elevation_, elevation); }

OdResult PlanarPolyline::setNormal(const OdGeVector3d& normal) {
  assertWriteEnabled();
  // A vector that cannot be normalised leaves normal_ unchanged, because unitNormal() writes its
  // result only on success.
  return unitNormal(normal, normal_) ? eOk : eInvalidInput;
}

std::vector<PathSegment> PlanarPolyline::segments() const {
  const OdGiPolyline drawn = shape();
  const OdGeMatrix3d toWorld = OdGeMatrix3d::planeToWorld(normal_);
  std::vector<PathSegment> all(::segmentCount(drawn));
  if (all.empty()) return all;
  const OdGePoint3d first = toWorld * OdGePoint3d(drawn.vertices[0].point, elevation_);
  OdGePoint3d start = first;
  for (size_t i = 0; i < all.size(); ++i) {
    // True only for the last segment of a closed polyline, which has no vertex i + 1 and ends at
    // the first point. With 4 vertices that is i = 3.
    const bool closes = i + 1 == drawn.vertices.size();
    const OdGePoint3d end = closes ? first : toWorld * OdGePoint3d(drawn.vertices[i + 1].point, elevation_);
    all[i] = {start, end, drawn.vertices[i].bulge, normal_};
    // Neighbouring segments share exactly the same point, and each vertex is transformed only
    // once.
    start = end;
  }
  return all;
}

std::unique_ptr<OdDbCurve> PlanarPolyline::part(double from, double to) const {
  return withShape(pieceOf(shape(), from, to));
}

OdResult PlanarPolyline::setRange(double start, double end) {
  OdGiPolyline longer = shape();
  // One call extends one end: a negative start extends the beginning, and otherwise `end` is used.
  // If extendTo() refuses, the polyline is not touched.
  return extendTo(longer, start < 0 ? start : end) ? setShape(longer) : eInvalidInput;
}

OdResult PlanarPolyline::reverseCurve() {
  OdGiPolyline turned = shape();
  reverse(turned);
  return setShape(turned);
}

OdResult PlanarPolyline::getOffsetCurvesInPlane(const OdGeVector3d& normal, double dist, OdDbCurveArray& curves) const {
  if (!normal.isParallelTo(normal_)) return eInvalidInput;
  OdArray<OdGeCurve3dPtr> parts, loops;
  for (const PathSegment& segment : segments()) {
    // Zero-length segments have no direction to offset. If no others exist, there is nothing to
    // offset and the call fails.
    if (!segment.isCoincident()) parts.append(segment.curve());
  }
  if (parts.isEmpty()) return eInvalidInput;
  const OdGeCompositeCurve3d chain(std::move(parts));
  // Geometry offsets to the left of the direction of travel, entities to the right.
  if (!chain.getTrimmedOffset(-dist, normal, loops, offsetCorner())) return eInvalidInput;
  const OdGiPolyline own = shape();
  const auto width = own.vertices.front().startWidth;
  // An offset may drop or add vertices, so widths cannot be matched one to one. A width common to
  // the whole polyline is kept, such as 2 at every start and end; with a taper from 2 to 0
  // anywhere, the new curves get width 0.
  const bool evenWidth = std::all_of(own.vertices.begin(), own.vertices.end(), [&](const auto& vertex) {
    return vertex.startWidth == width && vertex.endWidth == width;
  });
  for (const OdGeCurve3dPtr& loop : loops) {
    std::optional<OdGiPolyline> found = shapeOf(*loop, normal_);
    // Loops that cannot be expressed as a polyline in this plane are skipped; the others are still
    // returned.
    if (!found) continue;
    found->lineTypeGeneration = own.lineTypeGeneration;
    for (auto& vertex : found->vertices) vertex.startWidth = vertex.endWidth = evenWidth ? width : 0;
    auto curve = withShape(*found);
    curve->setPropertiesFrom(this);
    curves.append(std::move(curve));
  }
  return curves.isEmpty() ? eInvalidInput : eOk;
}

OdResult PlanarPolyline::getGeomExtents(OdGeExtents3d& extents) const {
  const OdGiPolyline drawn = shape();
  if (drawn.vertices.empty()) return eInvalidInput;
  const OdGeMatrix3d toWorld = OdGeMatrix3d::planeToWorld(normal_);
  OdGeExtents3d box;
  bool hasWideCorner = false;
  for (const auto& vertex : drawn.vertices) box.addPoint(toWorld * OdGePoint3d(vertex.point, elevation_));
  for (int i = 0; i < ::segmentCount(drawn); ++i) {
    const auto& vertex = drawn.vertices[i];
    // A straight segment without width lies between its end points, which are already in the box.
    if (!vertex.bulge && !vertex.startWidth && !vertex.endWidth) continue;
    const PathSegment segment = segmentOf(drawn, i);
    if (segment.isCoincident()) continue;
    if (segment.isArc()) {
      OdGeCircArc3d edge = segment.arc();
      // Half of the wider end is applied along the whole arc, so a tapered arc may get a box
      // slightly too large but not too small. Radius 10 with widths 2 and 4 gives arcs of radius
      // 12 and 8. The radius is saved first because setRadius() changes `edge`, and the inner
      // radius stops at 0 for widths larger than the arc.
      const double radius = edge.radius(), half = std::max(vertex.startWidth, vertex.endWidth) / 2;
      box.addExt(edge.setRadius(radius + half).extents());
      if (half) box.addExt(edge.setRadius(std::max(radius - half, 0.0)).extents());
      continue;
    }
    hasWideCorner |= drawn.vertices.size() > 2;
    // Lies in the plane at right angles to the segment, so the four points added below are the
    // corners of the wide segment.
    const OdGeVector3d side = normal_.crossProduct(segment.end - segment.start).normal();
    for (double half : {vertex.startWidth / 2, -vertex.startWidth / 2}) box.addPoint(segment.start + side * half);
    for (double half : {vertex.endWidth / 2, -vertex.endWidth / 2}) box.addPoint(segment.end + side * half);
  }
  if (hasWideCorner) box.addExt(drawnExtents(*this));  // the mitres of sharp corners extend farther
  // Moving the box along the normal gives the box of the far side of the extrusion. This comes
  // last so that widths and mitres are included.
  if (thickness_) box.addExt({box.minPoint + normal_ * thickness_, box.maxPoint + normal_ * thickness_});
  extents.addExt(box);
  return eOk;
}

OdResult PlanarPolyline::getGripPoints(OdGePoint3dArray& points) const {
  const OdGeMatrix3d toWorld = OdGeMatrix3d::planeToWorld(normal_);
  for (const auto& vertex : shape().vertices) points.append(toWorld * OdGePoint3d(vertex.point, elevation_));
  return eOk;
}

OdResult PlanarPolyline::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  OdGiPolyline moved = shape();
  // When all vertices move, the whole entity is translated, including the part of the offset along
  // the normal. Moving only some of them drops that part, since the vertices must stay in one
  // plane with one elevation.
  if (indices.size() >= moved.vertices.size()) return transformBy(OdGeMatrix3d::translation(offset));
  const OdGeVector2d local = (OdGeMatrix3d::worldToPlane(normal_) * offset).convert2d();
  for (int index : indices) {
    // Earlier indices have changed only the local copy, so returning here leaves the polyline as
    // it was.
    if (index < 0 || index >= int(moved.vertices.size())) return eInvalidIndex;
    moved.vertices[index].point += local;
  }
  return setShape(moved);
}

OdResult PlanarPolyline::subTransformBy(const OdGeMatrix3d& matrix) {
  const PlaneImage image = imageOfPlane(matrix, normal_);
  if (image.isDegenerate()) return eInvalidInput;
  OdGiPolyline moved = shape();
  const bool hasArcs = std::any_of(moved.vertices.begin(), moved.vertices.end(),
                                   [](const auto& vertex) { return !isStraight(vertex.bulge); });
  // Bulges describe circular arcs only, so a matrix that turns circles into ellipses is refused
  // before anything changes.
  if (hasArcs && !image.keepsCircles) return eCannotScaleNonUniformly;
  const OdGeMatrix3d toNewPlane =
      OdGeMatrix3d::worldToPlane(image.normal) * matrix * OdGeMatrix3d::planeToWorld(normal_);
  // The old plane maps onto one plane parallel to the new XY plane, so a single point is enough to
  // find the new elevation. The old elevation_ and normal_ are still needed for the vertices below
  // and are replaced only by setShape().
  moved.elevation = (toNewPlane * OdGePoint3d(0, 0, elevation_)).z;
  moved.normal = image.normal;
  for (auto& vertex : moved.vertices) {
    vertex.point = (toNewPlane * OdGePoint3d(vertex.point, elevation_)).convert2d();
    // The sign of a bulge gives the turning direction as seen against the normal, which a reversed
    // image swaps.
    if (image.reversed) vertex.bulge = -vertex.bulge;
    if (image.keepsCircles) {
      vertex.startWidth *= image.scale;
      vertex.endWidth *= image.scale;
    }
  }
  // Doubling everything turns width 3 into 6 and thickness 4 into 8, while bulges, being ratios,
  // stay the same.
  thickness_ *= image.heightScale;
  return setShape(moved);
}

bool PlanarPolyline::subWorldDraw(OdGiWorldDraw* draw) const {
  const OdGiPolyline drawn = shape();
  if (!drawn.vertices.empty()) draw->geometry().pline(drawn);
  return true;
}

void PlanarPolyline::describe(Facts& facts) const {
  const OdGiPolyline drawn = shape();
  double length = 0, area = 0;
  // The end parameter equals the number of segments, so the distance there is the whole length.
  // eOk is zero, hence the negation.
  if (!getDistAtParam(::segmentCount(drawn), length)) facts.append({L"length", kvdbRToS(length)});
  if (!getArea(area)) facts.append({L"area", kvdbRToS(area, kDecimal)});
  facts.append({L"closed", yesText(closed_)});
  const OdGeMatrix3d toWorld = OdGeMatrix3d::planeToWorld(normal_);
  for (size_t i = 0; i < drawn.vertices.size(); ++i) {
    const auto& vertex = drawn.vertices[i];
    facts.append({L"at point", pointText(toWorld * OdGePoint3d(vertex.point, elevation_))});
    if (vertex.startWidth || vertex.endWidth) {
      facts.append({L"start, end width", kvdbRToS(vertex.startWidth) + L", " + kvdbRToS(vertex.endWidth)});
    }
    if (!vertex.bulge) continue;
    facts.append({L"bulge", kvdbRToS(vertex.bulge, kDecimal)});
    // The last vertex of an open polyline may hold a bulge, but no segment starts there.
    if (i + 1 == drawn.vertices.size() && !closed_) continue;
    // Built in plane coordinates, unlike the result of segments(), so the centre still has to go
    // through toWorld.
    const PathSegment segment{OdGePoint3d(vertex.point, elevation_),
                              OdGePoint3d(drawn.vertices[(i + 1) % drawn.vertices.size()].point, elevation_),
                              vertex.bulge};
    if (!segment.isArc()) continue;
    const OdGeCircArc3d arc = segment.arc();
    facts.append({L"center", pointText(toWorld * arc.center())});
    facts.append({L"radius", kvdbRToS(arc.radius())});
  }
}
