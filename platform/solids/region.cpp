/*
 * Keeps a flat area as loops of space curves on a plane, and builds, measures, combines, draws and
 * stores it. Calculations flatten the loops into plane coordinates with areaOf(), work in 2D, and
 * return to space through loopsOf(). They rely on one rule: outlines run counter-clockwise around
 * the normal and holes clockwise, so that signed areas add up. setLoops() installs a new shape and
 * drops the body text kept from a file, while subTransformBy() keeps that text and records the
 * movement, so that dxfOutFields() can still write the original data.
 */
#include "solids/region.h"

#include "annotation/hatch.h"
#include "annotation/hatch_edges.h"
#include "annotation/upcalls.h"
#include "core/user_break.h"
#include "database/filer.h"
#include "entities/curve.h"
#include "entities/face.h"
#include "entities/facts.h"
#include "entities/plane_image.h"
#include "entities/solid.h"
#include "geometry/arc2d.h"
#include "geometry/composite3d.h"
#include "geometry/edge_tree.h"
#include "geometry/flat_curve.h"
#include "geometry/hatch_builder.h"
#include "geometry/linear3d.h"
#include "graphics/draw.h"
#include "graphics/face_display.h"
#include "solids/body_output.h"
#include "solids/body_text.h"
#include "solids/draw_edge.h"
#include "solids/planar_area.h"

ODRX_DEFINE(OdDbRegion, OdDbEntity, L"REGION")

namespace {

// In squared drawing units: a square with sides of 1e-9 is just at this limit. cellsOf() drops
// such cells, and getAreaProp() refuses them because it divides by the area.
constexpr double smallestArea = 1e-18;

// Maps each edge into the plane's own x and y and flattens it. The loops keep their number and
// order, so loop i of the result belongs to loops[i]; directLoops() and areas() depend on that. An
// edge that can't be transformed is skipped.
PlanarArea areaOf(const std::vector<OdDbRegion::Loop>& loops, const OdGePlane& plane) {
  const OdGeMatrix3d toPlane = plane.toWorld().inverse();
  PlanarArea area;
  for (const auto& loop : loops) {
    PlanarArea::Loop& flat = area.loops.emplace_back();
    for (const auto& edge : loop) {
      if (const auto moved = edge->transformed(toPlane)) flat.append(flatCurve(*moved));
    }
  }
  return area;
}

// The region's area in the coordinates of another plane. If the normals are opposite, reverses the loops.
PlanarArea areaIn(const OdGePlane& plane, const OdDbRegion& region) {
  PlanarArea area = areaOf(region.loops(), plane);
  if (plane.normal().dotProduct(region.normal()) > 0) return area;
  // Seen from the other side, a counter-clockwise loop runs clockwise. Both steps are needed to
  // keep the edges connected: A-B, B-C, C-A first becomes C-A, B-C, A-B and then A-C, C-B, B-A.
  for (auto& loop : area.loops) {
    std::reverse(loop.begin(), loop.end());
    for (auto& edge : loop) edge->reverseParam();
  }
  return area;
}

// Two boxes are apart if there is a gap along at least one axis. If a ends at x = 1 and b starts
// at x = 3, before.x is 2, which is enough whatever y and z are. Boxes that touch or nearly touch
// don't count as apart.
bool areApart(const OdGeExtents3d& a, const OdGeExtents3d& b) {
  constexpr double gap = 1e-5;
  const OdGeVector3d behind = a.minPoint - b.maxPoint, before = b.minPoint - a.maxPoint;
  return std::max({behind.x, behind.y, behind.z, before.x, before.y, before.z}) > gap;
}

// The way back from areaOf(): the edges must be in the coordinates of this same plane, or they end
// up in the wrong place.
std::vector<OdDbRegion::Loop> loopsOf(const PlanarArea& area, const OdGePlane& plane) {
  std::vector<OdDbRegion::Loop> loops;
  for (const auto& flat : area.loops) {
    auto& loop = loops.emplace_back();
    for (const auto& edge : flat) loop.push_back(curveInSpace(*edge, plane));
  }
  return loops;
}

// The corners in the order of the outline.
OdGePoint3dArray cornersOf(const OdDbEntity& entity) {
  OdGePoint3dArray corners;
  entity.getGripPoints(corners);
  // These entities give their corners in zigzag order. For a unit square (0,0), (1,0), (0,1),
  // (1,1), the swap gives (0,0), (1,0), (1,1), (0,1); without it the outline would cross itself.
  if (castTo<FilledQuad>(&entity) && corners.length() == 4) std::swap(corners[2], corners[3]);
  return corners;
}

// Curves are added whole, filled shapes as the straight sides of their outline. Entities of other
// types add nothing, and neither does a curve without geometry.
void addEdges(const OdDbEntity& entity, OdArray<OdGeCurve3dPtr>& edges) {
  if (const auto* curve = castTo<OdDbCurve>(&entity)) {
    if (auto whole = curve->getGeCurve()) edges.append(std::move(whole));
    return;
  }
  if (!castTo<OdDbFace>(&entity) && !castTo<OdDbSolid>(&entity) && !castTo<OdDbTrace>(&entity)) return;
  const OdGePoint3dArray corners = cornersOf(entity);
  for (int i = 0; i < corners.length(); ++i) {
    // The remainder closes the outline: with four corners, the last side goes from corner 3 to
    // corner 0. Sides without length are left out, so a quadrilateral whose last two corners
    // coincide gives three edges.
    const OdGePoint3d &from = corners[i], &to = corners[(i + 1) % corners.length()];
    if (!from.isEqualTo(to)) edges.append(std::make_unique<OdGeLineSeg3d>(from, to));
  }
}

// The plane of all edges. Its normal points up or, if it is horizontal, along a positive axis.
bool commonPlane(const OdArray<OdGeCurve3dPtr>& edges, OdGePlane& plane) {
  OdGePoint3dArray points;
  for (const auto& edge : edges) edge->addSpanningPoints(points);
  if (points.length() < 3) return false;
  const OdGePoint3d origin = points.first();
  OdGePoint3d far = origin;
  // The point farthest from the first one gives the longest base line, which makes the direction
  // of the normal less sensitive to rounding.
  for (const auto& p : points) far = p.distanceTo(origin) > far.distanceTo(origin) ? p : far;
  OdGeVector3d normal;
  const double size = far.distanceTo(origin);
  // Written as a negation so that it also rejects a size that isn't a number.
  if (!(size > 0)) return false;
  for (const auto& p : points) {  // relative to the size, since the product of tiny vectors would be treated as zero
    const OdGeVector3d across = ((far - origin) / size).crossProduct((p - origin) / size);
    // The longest product belongs to the point farthest from the base line. Points close to that
    // line would give an unreliable normal.
    if (across.length() > normal.length()) normal = across;
  }
  // All points lie on one line, so they don't determine a plane.
  if (normal.length() <= 1e-10) return false;
  normal.normalize();
  constexpr double level = 1e-9;
  // The sign is decided by the first of z, y and x that isn't practically zero. For (0, -1, 0), z
  // is skipped and y is -1, so the normal is turned to (0, 1, 0).
  const double leading = std::abs(normal.z) > level ? normal.z : std::abs(normal.y) > level ? normal.y : normal.x;
  if (leading < 0) normal = -normal;
  plane.set(origin, normal);
  // The allowed distance grows with the size of the drawing: points spread over 1e6 units may be
  // at least 0.001 away from the plane.
  const double slack = std::max(pointToleranceAt(origin), 1e-9 * size);
  return std::all_of(points.begin(), points.end(), [&](const auto& p) { return plane.distanceTo(p) <= slack; });
}

// Puts reversed copies in place of the edges instead of turning the curves themselves, because
// other loops may share them.
void reverseLoop(OdDbRegion::Loop& loop) {
  std::ranges::reverse(loop);
  for (OdDbRegion::Edge& edge : loop) {
    OdGeCurve3dPtr turned = edge->copy();
    turned->reverseParam();
    edge = std::move(turned);
  }
}

// Gives each loop the right direction, which other programs don't always do: loops inside an odd number of others are
// holes.
void directLoops(std::vector<OdDbRegion::Loop>& loops, const OdGePlane& plane) {
  // Flattened once, before a loop is turned. The tests below use these curves, while reversals
  // change only the loops passed in.
  const PlanarArea area = areaOf(loops, plane);
  std::vector<EdgeTree::Entry> boxes;
  for (const auto& loop : area.loops) {
    OdGeExtents2d box;
    for (const auto& edge : loop) box.addExt(edge->orthoBoundBlock());
    // The number stored with each box is the index of its loop, which the tree hands back when it
    // is searched.
    boxes.push_back({box, int(boxes.size())});
  }
  const EdgeTree tree(boxes);
  // Decides by the first sample point of loop i that isn't on an edge of loop j. One such point is
  // enough if the loops don't cross. If every sample lies on loop j, as with two equal loops,
  // neither counts as inside the other.
  const auto isInside = [&](size_t i, size_t j) {
    for (const auto& edge : area.loops[i]) {
      const OdGeInterval range = edge->getInterval();
      for (const double part : {0.5, 0.3, 0.8}) {  // try several points, since loops may touch
        // For a parameter range from 0 to 10, the samples are at 5, 3 and 8.
        const OdGePoint2d on = edge->evalPoint(std::lerp(range.lowerBound(), range.upperBound(), part));
        const auto& [low, high] = boxes[j].box;
        // A point outside the box can't be inside the loop, which saves the more costly test.
        if (on.x < low.x || on.x > high.x || on.y < low.y || on.y > high.y) return false;
        const OdGeLocation place = OdGeHatchBuilder::pointOnFace(on, area.loops[j]);
        if (place != OdGeLocation::onEdge) return place == OdGeLocation::inside;
      }
    }
    return false;
  };
  // If the user presses Esc, the remaining loops keep the direction they had.
  for (size_t i = 0; i < loops.size() && !isEscTyped(); ++i) {
    double size = 0;
    // Adds the signed areas swept from one fixed point; just the sign of the sum matters here,
    // positive for counter-clockwise.
    for (const auto& edge : area.loops[i]) size += edge->sweptArea(area.loops[i].first()->evalPoint(0));
    bool isHole = false;
    // Each loop around this one flips the flag. A loop inside two others goes from false to true
    // and back to false, so it is an outline again, an island in a hole.
    tree.visit(boxes[i].box, [&](int j) { isHole ^= size_t(j) != i && isInside(i, size_t(j)); });
    // A loop is right if it is negative and a hole, or neither. For a ring whose two loops both
    // run counter-clockwise, the outer one is kept and the inner one is reversed.
    if ((size < 0) == isHole) continue;
    reverseLoop(loops[i]);
  }
}

// The outline of each cell that the edges enclose.
std::vector<PlanarArea> cellsOf(OdGeHatchBuilder& builder) {
  std::vector<PlanarArea> cells;
  builder.evaluateHatch();
  for (OdGeHatchLoop& cell : builder.getLoops()) {
    // Returns nothing instead of the cells found so far, so that an interrupted createFromCurves()
    // doesn't add an incomplete set of regions.
    if (isEscTyped()) return {};
    PlanarArea area;
    area.loops.push_back(std::move(cell.edges));
    const double size = momentsOf(area).area;
    if (std::abs(size) <= smallestArea) continue;
    // Turns clockwise cells, since a region needs a counter-clockwise outline. As in areaIn(),
    // both the order and each edge are reversed.
    if (size < 0) {
      std::reverse(area.loops[0].begin(), area.loops[0].end());
      for (auto& edge : area.loops[0]) edge->reverseParam();
    }
    cells.push_back(std::move(area));
  }
  return cells;
}

// A loop is stored either as separate curves or as a polyline with bulges, so the second form is
// tried if the first isn't available. If both fail, the result is empty.
OdArray<OdGeCurve2dPtr> edgesOfLoop(const OdDbHatch& hatch, int index) {
  OdArray<OdGeCurve2dPtr> edges;
  int type;
  OdArray<const OdGeCurve2d*> curves;
  OdArray<int> kinds;
  OdGePoint2dArray points;
  OdGeDoubleArray bulges;
  if (hatch.getLoopAt(index, type, curves, kinds) == eOk) {
    for (const OdGeCurve2d* curve : curves) edges.append(curve->copy());
  } else if (hatch.getLoopAt(index, type, points, bulges) == eOk) {
    // Joins neighboring points, with bulges[i] for the piece from point i to point i + 1. Five
    // points, the last equal to the first, give four edges.
    for (int i = 0; i + 1 < points.length(); ++i) {
      if (!points[i].isEqualTo(points[i + 1])) edges.append(pieceOfPolyline(points[i], points[i + 1], bulges[i]));
    }
  }
  return edges;
}

// Uses coordinates relative to a corner, because precision would be lost far from the origin.
OdResult filledAreaOf(const OdDbHatch& hatch, PlanarArea& filled, OdGePoint2d& from) {
  OdArray<int> loops;
  const HatchIslands islands = hatch.getFilledLoops(loops);
  OdGeHatchBuilder builder(true);
  // The start of the first edge found serves as the origin for all loops. With a corner at
  // (1000000, 2000000), an edge that starts there is moved to (0, 0). The caller gets the corner
  // in `from` and must add it back.
  std::optional<OdGePoint2d> corner;
  for (int i : loops) {
    OdArray<OdGeCurve2dPtr> loop;
    for (const auto& edge : edgesOfLoop(hatch, i)) {
      if (!corner) corner = edge->evalPoint(edge->getInterval().lowerBound());
      auto near = transformedEdge(*edge, OdGeMatrix3d::translation({-corner->x, -corner->y, 0}));
      if (near) loop.append(std::move(near));
    }
    // Loops without edges are added too, so that the builder's numbers keep matching the indexes
    // in `loops`, which cross() uses.
    builder.addLoop(std::move(loop));
  }
  if (!corner) return eInvalidInput;
  // Taken at the original corner, not at the new origin, because the coordinates were already
  // rounded there.
  builder.setSlack(pointToleranceAt(OdGePoint3d(*corner)));
  if (!builder.evaluateHatch()) return eInvalidInput;
  // Tracks which loops contain the current place. Crossing a loop's boundary switches its flag and
  // changes one of two counters: inside an outline and an island, depth is 2; entering a text box
  // there sets texts to 1 and leaves depth at 2.
  std::vector<bool> isInside(loops.size());
  int depth = 0, texts = 0;
  const auto cross = [&](int i) {
    const bool isText = hatch.loopTypeAt(loops[i]) & OdDbHatch::kTextbox;
    (isText ? texts : depth) += isInside[size_t(i)] ? -1 : 1;
    isInside[size_t(i)] = !isInside[size_t(i)];
  };
  // The builder reports crossed boundaries through cross() and then asks whether the place is
  // filled, so both functions must work on the same counters.
  filled.loops = builder.getFilled(cross, [&] { return isFilled(islands, depth, texts); });
  from = *corner;
  return eOk;
}

}  // namespace

OdResult regionOfHatch(const OdDbHatch& hatch, std::unique_ptr<OdDbRegion>& region) {
  region = nullptr;
  PlanarArea filled;
  OdGePoint2d from;
  // A result other than eOk counts as true, so this covers a failure as well as a hatch that fills
  // nothing.
  if (filledAreaOf(hatch, filled, from) || filled.loops.empty()) return eInvalidInput;
  const OdGeVector3d normal = hatch.normal(), x = normal.perpVector(), y = normal.crossProduct(x);
  // The plane's origin is put at the corner that filledAreaOf() subtracted, raised by the
  // elevation. The relative coordinates therefore fit this plane directly, without moving the
  // edges back.
  const OdGePlane plane(OdGePoint3d::kOrigin + normal * hatch.elevation() + x * from.x + y * from.y, x, y);
  region = OdDbRegion::fromLoops(plane, loopsOf(filled, plane));
  return eOk;
}

// Returns the edges in the hatch's own 2D coordinates by adding the corner again. `loops` is
// replaced only on success.
OdResult edgesOfFilledHatch(const OdDbHatch& hatch, std::vector<OdArray<OdGeCurve2dPtr>>& loops) {
  PlanarArea filled;
  OdGePoint2d from;
  if (OdResult result = filledAreaOf(hatch, filled, from)) return result;
  for (auto& loop : filled.loops)
    for (auto& edge : loop) edge = transformedEdge(*edge, OdGeMatrix3d::translation({from.x, from.y, 0}));
  loops = std::move(filled.loops);
  return eOk;
}

OdResult OdDbRegion::createFromCurves(const OdArray<const OdDbEntity*>& curves,
                                      OdArray<std::unique_ptr<OdDbRegion>>& regions) {
  std::set<const OdDbEntity*> known;
  OdArray<OdGeCurve3dPtr> edges;
  for (const OdDbEntity* entity : curves) {
    // An entity that is listed twice would add its edges twice; null entries are skipped.
    if (entity && known.insert(entity).second) addEdges(*entity, edges);
  }
  OdGePlane plane;
  // Without edges the input is invalid. Edges that all lie on one line also give eNotPlanar,
  // because they don't determine a plane.
  if (!commonPlane(edges, plane)) return edges.isEmpty() ? eInvalidInput : eNotPlanar;

  // Orient the region like its curves: along the Z axis of the coordinate system in which they were drawn.
  const auto looksAlong = [&](const OdGeVector3d& direction) {
    return std::ranges::any_of(curves, [&](const OdDbEntity* entity) {
      return entity && entity->normal().isCodirectionalTo(direction, OdGeTol(1e-9));
    });
  };
  // Turns the plane only if some entity faces the opposite way and none faces the plane's way. If
  // the entities disagree, the direction chosen by commonPlane() stays.
  if (looksAlong(-plane.normal()) && !looksAlong(plane.normal())) plane.set(plane.pointOnPlane(), -plane.normal());

  const OdGeMatrix3d toPlane = plane.toWorld().inverse();
  OdGeHatchBuilder builder(true);
  builder.setSlack(pointToleranceAt(plane.pointOnPlane()));
  // Edges that can't be moved or flattened are left out; the cells are then found from the rest.
  const auto add = [&](const OdGeCurve3d& edge) {
    const auto moved = edge.transformed(toPlane);
    if (const auto flat = moved ? flatCurve(*moved) : nullptr) builder.addCurve(*flat);
  };
  for (const auto& edge : edges) {
    // A composite curve is split, since the builder gets one simple flat curve at a time.
    if (edge->type() != OdGeType::compositeCurve) {
      add(*edge);
      continue;
    }
    const auto& chain = static_cast<const OdGeCompositeCurve3d&>(*edge);
    for (int i = 0; i < chain.numPieces(); ++i) add(chain.piece(i));
  }
  for (const PlanarArea& cell : cellsOf(builder)) {
    auto region = std::make_unique<OdDbRegion>();
    region->setLoops(plane, loopsOf(cell, plane));
    regions.append(std::move(region));
  }
  return regions.isEmpty() ? eInvalidInput : eOk;
}

std::unique_ptr<OdDbRegion> OdDbRegion::fromLoops(const OdGePlane& plane, std::vector<Loop> loops) {
  auto region = std::make_unique<OdDbRegion>();
  region->setLoops(plane, std::move(loops));
  return region;
}

// Expects loops that already have the right direction, because it doesn't check them. The kept
// file data describes the old shape, so it must go, or dxfOutFields() would write that shape
// again. Code that sets file_ has to do so after this call, as dxfInFields() does.
void OdDbRegion::setLoops(const OdGePlane& plane, std::vector<Loop> loops) {
  assertWriteEnabled();
  plane_ = plane;
  loops_ = std::move(loops);
  file_.reset();
  moved_ = {};
}

OdResult OdDbRegion::getPlane(OdGePlane& plane) const {
  if (isNull()) return eInvalidInput;
  plane = plane_;
  return eOk;
}

OdResult OdDbRegion::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  planarity = OdDb::kPlanar;
  return getPlane(plane);
}

// ---- Measurements ----

OdResult OdDbRegion::getArea(double& area) const {
  if (isNull()) return eInvalidInput;
  // Holes run clockwise and count as negative: a 4 by 4 square with a 1 by 1 hole gives 16 - 1 =
  // 15.
  area = momentsOf(areaOf(loops_, plane_)).area;
  return eOk;
}

OdResult OdDbRegion::getPerimeter(double& perimeter) const {
  if (isNull()) return eInvalidInput;
  perimeter = 0;
  // The edges of holes count too: for a 4 by 4 square with a 1 by 1 hole, the perimeter is 16 + 4
  // = 20.
  for (const Loop& loop : loops_) {
    for (const Edge& edge : loop) perimeter += edge->length();
  }
  return eOk;
}

OdResult OdDbRegion::getAreaProp(const OdGePoint3d& origin, const OdGeVector3d& xAxis, const OdGeVector3d& yAxis,
                                 AreaProperties& properties) const {
  // All results except the perimeter are relative to this coordinate system, which must lie in the
  // region's plane.
  const OdGePlane frame(origin, xAxis, yAxis);
  if (isNull() || !areCoplanar(frame, plane_)) return eInvalidInput;
  const PlanarArea area = areaOf(loops_, frame);
  const AreaMoments sum = momentsOf(area);
  const double side = sum.area < 0 ? -1 : 1, size = side * sum.area;  // negative if the coordinate system is mirrored
  if (size <= smallestArea) return eInvalidInput;
  // In a mirrored system, both the numerator and the area change sign, so the centroid needs no
  // correction.
  const OdGePoint2d c(sum.x / sum.area, sum.y / sum.area);
  // Integrates again around the centroid, because subtracting large terms from moments about a
  // distant origin would lose precision.
  const AreaMoments own = momentsOf(area, c);
  const double about[] = {side * own.yy, side * own.xx}, product = side * own.xy;
  getPerimeter(properties.perimeter);
  properties.area = size;
  properties.centroid = c;
  // Shifts the moments from the centroid to the origin (parallel axis theorem). For a rectangle 2
  // wide and 1 high with a corner at the origin, about[0] is 1/6 and c.y is 0.5, so the moment
  // about the x axis is 1/6 + 2 · 0.25 = 2/3.
  properties.moments[0] = about[0] + size * c.y * c.y;
  properties.moments[1] = about[1] + size * c.x * c.x;
  properties.product = product + size * c.x * c.y;
  for (int i : {0, 1}) properties.radii[i] = std::sqrt(properties.moments[i] / size);

  // The principal moments lie at equal distances from the mean. For the same rectangle, about is
  // 1/6 and 2/3 and the product is 0, so mean is 5/12, half is -1/4 and radius is 1/4, which gives
  // 1/6 and 2/3 again.
  const double mean = (about[0] + about[1]) / 2, half = (about[0] - about[1]) / 2, radius = std::hypot(half, product);
  properties.principalMoments[0] = mean - radius;
  properties.principalMoments[1] = mean + radius;
  // The moment about an axis at this angle, mean + half · cos 2a − product · sin 2a, has its minimum here:
  const double angle = radius > 1e-10 * mean ? std::atan2(product, -half) / 2 : 0;
  // The first axis belongs to the smaller moment. If both moments are practically equal, as for a
  // circle, each direction is as good as another and the angle is 0.
  properties.principalAxes[0] = {std::cos(angle), std::sin(angle)};
  properties.principalAxes[1] = {-std::sin(angle), std::cos(angle)};

  OdGeExtents2d box;
  for (const auto& loop : area.loops) {
    for (const auto& edge : loop) box.addExt(edge->orthoBoundBlock());
  }
  properties.extentsLow = box.minPoint;
  properties.extentsHigh = box.maxPoint;
  return eOk;
}

OdResult OdDbRegion::getGeomExtents(OdGeExtents3d& extents) const {
  if (isNull()) return eInvalidInput;
  for (const Loop& loop : loops_) {
    // Extends the box that the caller passes in, so it should be empty if just this region is
    // wanted.
    for (const Edge& edge : loop) extents.addExt(edge->extents());
  }
  return eOk;
}

// ---- Editing ----

OdResult OdDbRegion::booleanOper(OdDb::BoolOperType operation, OdDbRegion& other) {
  // The other region is emptied at the end, so combining a region with itself would destroy it.
  // The error returns here and below leave both regions unchanged.
  if (&other == this) return eInvalidInput;
  if (!isNull() && !other.isNull()) {
    if (!areCoplanar(plane_, other.plane_)) return eNotPlanar;
    PlanarArea second = areaIn(plane_, other);
    // For a union of regions whose boxes are apart, the loops are simply put together. The boxes
    // can be farther apart than the loops' tolerance, so no edges need to be intersected.
    if (OdGeExtents3d own, box; operation == OdDb::kBoolUnite && getGeomExtents(own) == eOk &&
                                other.getGeomExtents(box) == eOk && areApart(own, box)) {
      std::vector<Loop> all = loops_;  // disjoint regions keep their exact loops
      for (Loop& loop : loopsOf(second, plane_)) all.push_back(std::move(loop));
      setLoops(plane_, std::move(all));
      other.setLoops(other.plane_, {});
      return eOk;
    }
    // Indexed by the value of `operation`, so the order must match that of BoolOperType.
    constexpr AreaOperation operations[] = {AreaOperation::unite, AreaOperation::intersect, AreaOperation::subtract};
    std::vector<PlanarArea> both;
    both.push_back(areaOf(loops_, plane_));
    both.push_back(std::move(second));
    const auto made = combined(std::move(both), operations[operation], pointToleranceAt(plane_.pointOnPlane()));
    if (!made) return eInvalidInput;
    setLoops(plane_, loopsOf(*made, plane_));
  } else if (operation == OdDb::kBoolUnite && isNull()) {
    // A null region united with another takes over its plane and loops. They are copied here,
    // before the other region is emptied below.
    setLoops(other.plane_, other.loops_);
  } else if (operation == OdDb::kBoolIntersect) {
    // The intersection with nothing is nothing. The remaining cases, uniting with or subtracting a
    // null region and subtracting from one, need no change here.
    setLoops(plane_, {});
  }
  // The operation uses up the other region. If it is in a database, subClose() erases it once it
  // is null.
  other.setLoops(other.plane_, {});
  return eOk;
}

// Overlaps within a plane count once, and the sums of different planes are added. Two 2 by 2
// squares that share a 1 by 2 strip give 6, and a separate 2 by 2 square in another plane makes it
// 10. There is no result if one of the unions fails.
std::optional<double> unitedArea(const std::vector<std::unique_ptr<OdDbRegion>>& regions) {
  std::vector<std::pair<OdGePlane, std::vector<PlanarArea>>> planes;
  for (const auto& region : regions) {
    OdGePlane plane;
    if (region->getPlane(plane) != eOk) continue;
    const auto at = std::ranges::find_if(planes, [&](const auto& other) { return areCoplanar(other.first, plane); });
    // The first region found in a plane defines the coordinates for the whole group; areaIn()
    // converts the others to them, even if their normals are opposite.
    auto& [shared, areas] = at == planes.end() ? planes.emplace_back(plane, std::vector<PlanarArea>()) : *at;
    areas.push_back(areaIn(shared, *region));
  }
  double sum = 0;
  for (auto& [plane, areas] : planes) {
    const auto whole = combined(std::move(areas), AreaOperation::unite, pointToleranceAt(plane.pointOnPlane()));
    if (!whole) return std::nullopt;
    sum += momentsOf(*whole).area;
  }
  return sum;
}

std::unique_ptr<OdDbRegion> together(std::vector<OdDbRegion*>& regions, const OdDbRegion& another) {
  OdGePlane plane, own;
  const bool isNull = another.getPlane(plane) != eOk;
  // Removes regions from the caller's list that are null or in a different plane, so afterwards
  // the list shows what was united. `another` just supplies the plane; its own area isn't added.
  std::erase_if(regions, [&](const OdDbRegion* region) {
    return isNull || region->getPlane(own) != eOk || !areCoplanar(plane, own);
  });
  std::vector<PlanarArea> areas;
  for (const OdDbRegion* region : regions) areas.push_back(areaIn(plane, *region));
  const auto made = combined(std::move(areas), AreaOperation::unite, pointToleranceAt(plane.pointOnPlane()));
  return made ? OdDbRegion::fromLoops(plane, loopsOf(*made, plane)) : nullptr;
}

void OdDbRegion::subClose() {
  OdDbEntity::subClose();
  // A null region has nothing to show, so it doesn't stay in the database. Regions without an id
  // aren't in one, and erased ones needn't be erased again.
  if (isNull() && objectId() && !isErased()) erase();
}

OdResult OdDbRegion::subTransformBy(const OdGeMatrix3d& matrix) {
  if (isNull()) return eOk;
  const PlaneImage image = imageOfPlane(matrix, plane_.normal());
  if (image.isDegenerate()) return eInvalidInput;
  // The new loops are collected separately, so that the region is unchanged if an edge can't be
  // transformed.
  std::vector<Loop> loops;
  for (const Loop& loop : loops_) {
    Loop& moved = loops.emplace_back();
    for (const Edge& edge : loop) {
      moved.push_back(edge->transformed(matrix));
      if (!moved.back()) return eInvalidInput;
    }
    if (image.reversed) reverseLoop(moved);  // outlines run counter-clockwise around the normal
  }
  assertWriteEnabled();
  plane_.set(matrix * plane_.pointOnPlane(), image.normal);
  loops_ = std::move(loops);
  // The kept body isn't converted; its movement is recorded instead and applied on writing. The
  // new matrix goes in front because it acts last: moving by T and then rotating by R gives R · T.
  moved_.preMultBy(matrix);
  return eOk;
}

std::vector<std::vector<OdDbRegion::Loop>> OdDbRegion::areas() const {
  // With one loop there are no holes to assign.
  if (loops_.size() == 1) return {loops_};
  const PlanarArea area = areaOf(loops_, plane_);
  struct Part {
    int outline;
    std::vector<Loop> loops;
  };
  std::vector<Part> parts;
  OdArray<double> sizes;
  for (const auto& loop : area.loops) {
    double size = 0;
    for (const auto& edge : loop) size += edge->sweptArea(loop.first()->evalPoint(0));
    sizes.append(size);
  }
  for (int i = 0; i < sizes.length(); ++i) {
    // A positive size means an outline, and each outline starts a part of its own. Holes have to
    // wait for the second pass, since they may be stored before their outline.
    if (sizes[i] > 0) parts.push_back({i, {loops_[i]}});
  }
  for (int i = 0; i < sizes.length(); ++i) {
    if (sizes[i] > 0) continue;
    const OdGePoint2d onHole = area.loops[i].first()->evalPoint(area.loops[i].first()->getInterval().lowerBound());
    Part* around = nullptr;  // the smallest outline that contains the hole
    for (Part& part : parts) {
      // A hole may touch its outline, so a point on the edge counts as inside.
      const bool holds = OdGeHatchBuilder::pointOnFace(onHole, area.loops[part.outline]) != OdGeLocation::outside;
      // If a hole of size 1 lies in an island of size 9, which itself lies within an outline of
      // size 100, both contain it and the island is chosen. The pointer stays valid because
      // `parts` no longer grows.
      if (holds && (!around || sizes[part.outline] < sizes[around->outline])) around = &part;
    }
    if (around) around->loops.push_back(loops_[i]);
  }
  std::vector<std::vector<Loop>> areas;
  for (Part& part : parts) areas.push_back(std::move(part.loops));
  return areas;
}

OdResult OdDbRegion::subExplode(OdDbEntityArray& pieces) const {
  std::vector<std::vector<Loop>> parts = areas();
  const size_t before = pieces.size();
  for (std::vector<Loop>& part : parts) {
    // Works in two stages: several separate areas become one region each, with their holes, and a
    // single area becomes curves. Exploding those regions again gives their edges.
    if (parts.size() > 1) {
      auto region = std::make_unique<OdDbRegion>();
      region->setLoops(plane_, std::move(part));
      region->setPropertiesFrom(this);
      pieces.append(std::move(region));
      continue;
    }
    for (const Loop& loop : part) {
      for (const Edge& edge : loop) {
        auto curve = OdDbCurve::fromGeCurve(*edge, plane_.normal());
        if (!curve) continue;
        curve->setPropertiesFrom(this);
        pieces.append(std::move(curve));
      }
    }
  }
  // Compares with the earlier size, since the caller's array may already contain other pieces.
  return pieces.size() > before ? eOk : eInvalidInput;
}

// ---- Drawing ----

void OdDbRegion::addBoundaries(OdArray<std::unique_ptr<OdGeCurve3d>>& curves, bool) const {
  for (const Loop& loop : loops_) {
    for (const Edge& edge : loop) curves.append(edge->copy());
  }
}

OdResult OdDbRegion::getGripPoints(OdGePoint3dArray& points) const {
  AreaProperties properties;
  OdGePoint3d origin;
  OdGeVector3d u, v;
  // The centroid is the region's one grip. It is computed in the plane's own axes, so that
  // evalPoint() can turn it back into a point in space.
  plane_.get(origin, u, v);
  if (OdResult result = getAreaProp(origin, u, v, properties)) return result;
  points.append(plane_.evalPoint(properties.centroid));
  return eOk;
}

OdResult OdDbRegion::getOsnapPoints(OdDb::OsnapMode mode, int marker, const OdGePoint3d& pickPoint,
                                    const OdGePoint3d& lastPoint, const OdGeMatrix3d& worldToEye,
                                    OdGePoint3dArray& points) const {
  if (mode == OdDb::kSnapGeometricCenter) return getGripPoints(points);
  for (const Loop& loop : loops_) {
    for (const Edge& edge : loop) {
      // The other modes are answered by a temporary curve for each edge, which adds its own points
      // to the list.
      if (const auto curve = OdDbCurve::fromGeCurve(*edge, plane_.normal())) {
        curve->getOsnapPoints(mode, marker, pickPoint, lastPoint, worldToEye, points);
      }
    }
  }
  return eOk;
}

// Fills the region, with its holes and without edges.
static void drawFace(const std::vector<OdDbRegion::Loop>& loops, OdGiWorldDraw* draw) {
  OdGePoint3dArray points;
  std::vector<int> faces;
  OdGePoint3dArray corners;
  // These points serve to estimate the size before sampling, because the deviation depends on it.
  for (const OdDbRegion::Loop& loop : loops)
    for (const OdDbRegion::Edge& edge : loop) edge->addSpanningPoints(corners);
  OdGeExtents3d box;
  for (const OdGePoint3d& p : corners) box.addPoint(p);
  constexpr double finest = 1e-6;  // relative to the region's size; limits the number of points when the view is close
  // For a region with a diagonal of 1000, the deviation is at least 0.001, however small the value
  // that the view asks for.
  const double deviation =
      std::max(draw->deviation(kOdGiMaxDevForFacet, box.minPoint), finest * box.minPoint.distanceTo(box.maxPoint));
  for (const OdDbRegion::Loop& loop : loops) {
    const int first = int(points.size());
    for (const OdDbRegion::Edge& edge : loop) {
      const OdGeInterval range = edge->getInterval();
      OdGePoint3dArray line;
      edge->getSamplePoints(range.lowerBound(), range.upperBound(), deviation, line);
      if (!line.empty()) points.insert(points.end(), line.begin(), line.end() - 1);  // the next edge starts there
    }
    const int count = int(points.size()) - first;
    // Each loop is written as a count followed by its point indexes. The first count is positive,
    // and the later ones are negative, which marks holes in that face. An outline of four points
    // and a hole of three give 4, 0, 1, 2, 3, -3, 4, 5, 6.
    faces.push_back(first ? -count : count);
    for (int i = 0; i < count; ++i) faces.push_back(first + i);
  }
  OdGiEdgeData hidden;
  // A closed loop has as many edges as points, so one entry for each point hides them all.
  hidden.visible.assign(points.size(), 0);
  draw->geometry().shell(points, faces, &hidden);
}

bool OdDbRegion::subWorldDraw(OdGiWorldDraw* draw) const {
  // Displays of other kinds fail this cast and get just the edges.
  if (const auto* display = dynamic_cast<const FaceDisplay*>(draw)) {
    if (display->showsFaces()) drawFace(loops_, draw);
    if (!display->showsEdges()) return true;
  }
  for (const Loop& loop : loops_) {
    for (const Edge& edge : loop) drawEdge(*edge, draw);
  }
  return true;
}

void OdDbRegion::describe(Facts& facts) const {
  double area = 0, perimeter = 0;
  // Results other than eOk count as true, so a null region adds no facts.
  if (getArea(area) || getPerimeter(perimeter)) return;
  facts.append({L"area", kvdbRToS(area, kDecimal)});
  facts.append({L"perimeter", kvdbRToS(perimeter)});
  OdGeExtents3d box;
  getGeomExtents(box);
  facts.append({L"from", pointText(box.minPoint)});
  facts.append({L"to", pointText(box.maxPoint)});
}

// ---- Reading and writing ----

OdResult OdDbRegion::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbModelerGeometry");
  // Write the original data if possible: converting it again would change the last digits on each save.
  std::string kept = file_ ? movedBody(*file_, moved_) : std::string();
  // DXF files from version 2013 on get a binary body. Older ones get it only if the filer can hold
  // one and the kept data is already binary; other filers get text.
  const bool isBinary = filer.filerType() == OdDb::kDxfFileFiler &&
                        (filer.dwgVersion() >= OdDb::k2013 || (filer.holdsBinaryBodies() && isBinaryBody(kept)));
  // Kept data in the other form can't be used, so body() converts the loops instead.
  if (isBinaryBody(kept) != isBinary) kept.clear();
  const auto body = [&] {
    if (!kept.empty()) return kept;
    return isBinary ? binaryBody(loops_, plane_) : bodyText(loops_, plane_);
  };
  if (!isBinary) {
    filer.wrInt16(70, 1);
    if (!isNull()) writeBodyText(filer, body());
    return eOk;
  }
  filer.wrBool(290, true);  // the body is stored in another section of the file
  filer.wrString(2, L"{00000000-0000-0000-0000-000000000000}");
  if (isNull()) return eOk;
  // Must stay a named variable, since the call below gets a pointer into it.
  const std::string bytes = body();
  filer.wrBytes(310, {reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
  return eOk;
}

OdResult OdDbRegion::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbModelerGeometry")) return eBadDxfSequence;
  OdGePlane plane;
  std::vector<Loop> loops;
  // Remembers where the body starts, so that the hash below covers the same items that readBody()
  // consumes.
  const DxfItem* const begin = filer.place();
  const auto body = std::make_shared<const std::string>(readBody(filer));
  if (!facesOfBody(*body, loops, plane)) return eInvalidInput;  // the caller keeps its data unchanged
  // Has to happen while the loops are still local: areas, holes and drawing depend on the
  // directions once setLoops() has stored them.
  directLoops(loops, plane);
  setLoops(plane, std::move(loops));
  if (body->find("material") == body->npos) file_ = body;  // materials are handles, which differ between drawings
  // Regions read from identical items take the loops and the body of the first one, so that copies
  // of a region share this data. The hash covers the whole body, and the plane comes from the same
  // items, so it needn't be copied.
  const auto first = filer.rdOnce(GroupHash(filer.itemsSince(begin)), std::make_shared<const OdDbRegion>(*this));
  loops_ = first->loops_;
  file_ = first->file_;
  return eOk;
}
