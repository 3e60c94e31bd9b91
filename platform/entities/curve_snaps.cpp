// Object snaps of curve entities, calculated piece by piece.
#include "entities/curve.h"
#include "entities/curve_zeros.h"
#include "entities/plane_image.h"
#include "entities/snap_region.h"
#include "geometry/composite3d.h"
#include "geometry/corners.h"
#include "geometry/edge_tree.h"
#include "geometry/ellipse3d.h"
#include "geometry/enlargement.h"
#include "geometry/intersect3d.h"
#include "geometry/nurbs3d.h"
#include "geometry/plane.h"
#include "geometry/quadrature.h"
#include "geometry/tolerances.h"

namespace {
using Pieces = OdArray<OdGeCurve3dPtr>;

// The lines, arcs and smooth spline parts of an entity that offer snap points. They are in world coordinates, so that
// midpoints, right angles and quadrants are right for entities in rotated and non-uniformly scaled blocks.
Pieces piecesOf(const OdDbEntity& entity, bool areToCross) {
  // The pieces are filtered while still in the entity's own coordinates, and only those that
  // remain are converted to world coordinates. The intersection snap has a filter of its own
  // because it looks at pieces in pairs.
  Pieces curves, pieces;
  entity.addBoundaries(curves, false);
  for (OdGeCurve3dPtr& curve : curves) {
    const auto* spline = dynamic_cast<const OdGeNurbCurve3d*>(curve.get());
    Pieces parts = spline ? splitAtCorners(*spline) : Pieces();
    if (const auto* chain = dynamic_cast<const OdGeCompositeCurve3d*>(curve.get()))
      for (int i = 0; i < chain->numPieces(); ++i) parts.append(chain->piece(i).copy());
    // A curve that was not taken apart goes on as a whole. Moving it is possible only here, after
    // the last use of `spline` and the chain, which point into it.
    if (parts.isEmpty()) parts.append(std::move(curve));
    std::ranges::move(parts, std::back_inserter(pieces));
  }
  if (areToCross)
    keepToCross({&pieces, 1});
  else
    keepUnderCursor({&pieces, 1});
  const OdGeMatrix3d& toWorld = SnapsOnlyIn::toWorld();
  if (toWorld == OdGeMatrix3d()) return pieces;
  for (OdGeCurve3dPtr& piece : pieces) piece = piece->transformed(toWorld);
  // A piece without a transformed counterpart is null and has to go, since the snap functions
  // dereference each piece.
  std::erase(pieces, nullptr);
  return pieces;
}

// Full circles and ellipses have no endpoints or midpoint: where their parameter starts is arbitrary.
bool isFullTurn(const OdGeCurve3d& piece) {
  return (piece.type() == OdGeType::circArc || piece.type() == OdGeType::ellipArc) && piece.isClosed();
}

void addEnds(const OdGeCurve3d& piece, OdGePoint3dArray& points) {
  if (isFullTurn(piece)) return;
  OdGePoint3d point;
  // A ray has only one of the two points and a construction line neither. A closed spline gives
  // its seam twice; getOsnapPoints drops the repetition.
  if (piece.hasStartPoint(point)) points.append(point);
  if (piece.hasEndPoint(point)) points.append(point);
}

// Measuring a long spline takes up to a second, so the result for the last one is cached.
OdGePoint3d middleOf(const OdGeCurve3d& piece) {
  static OdGeNurbsData last;
  static OdGePoint3d middle;
  const auto* spline = dynamic_cast<const OdGeNurbCurve3d*>(&piece);
  const OdGeNurbsData* data = spline ? &spline->data() : nullptr;
  // The whole definition is compared rather than the address: pieces are built anew for each snap
  // request, so addresses say nothing, and an edited spline must be measured again.
  if (data && data->degree == last.degree && data->points == last.points && data->knots == last.knots &&
      data->weights == last.weights)
    return middle;
  // Half the length, not half the parameter range: on a spline with uneven speed the two give
  // different points.
  const OdGePoint3d found = piece.evalPoint(piece.paramAtLength(piece.getInterval().lowerBound(), piece.length() / 2));
  if (data) {
    last = *data;
    middle = found;
  }
  return found;
}

// The midpoint snap of a construction line is its base point.
void addMiddle(const OdGeCurve3d& piece, OdGePoint3dArray& points) {
  if (piece.type() == OdGeType::line) points.append(static_cast<const OdGeLine3d&>(piece).pointOnLine());
  const OdGeInterval interval = piece.getInterval();
  // Construction lines and rays leave here because they have no finite length to halve; a ray thus
  // gets no midpoint at all.
  if (!interval.isBounded() || isFullTurn(piece)) return;
  points.append(middleOf(piece));
}

void addCenter(const OdGeCurve3d& piece, OdGePoint3dArray& points) {
  if (piece.type() == OdGeType::circArc) points.append(static_cast<const OdGeCircArc3d&>(piece).center());
  if (piece.type() == OdGeType::ellipArc) points.append(static_cast<const OdGeEllipArc3d&>(piece).center());
}

// Centroid of the area within a closed planar curve, summed up from thin triangles with a common corner.
void addCenterOfArea(const OdGeNurbCurve3d& curve, OdGePoint3dArray& points) {
  OdGePlane plane;
  if (!curve.isPlanar(plane, toleranceAt(curve.controlPoints().first()))) return;
  // Between two neighbouring knots the curve is smooth, which the Gauss rule needs for an accurate
  // result, so each span is integrated by itself.
  const OdGeDoubleArray breaks = curve.knots().distinct();
  const OdGePoint3d origin = curve.evalPoint(breaks.first());
  double area = 0;
  OdGeVector3d moment;
  for (size_t i = 1; i < breaks.size(); ++i) {
    const auto sum = [&](auto&& part) {
      const auto growth = [&](double t) {
        OdGeVector3d tangent;
        // The triangle between the common corner, the curve point and the next one has the signed
        // area arm × tangent / 2, and its centroid lies at 2/3 of the arm. For the outline (0,0)
        // (3,0) (0,3), only the side opposite the corner contributes: area 4.5 and moment 4.5 in x
        // and y, so the centroid is (1,1). Parts swept backwards count negative, which makes
        // concave outlines come out right.
        const OdGeVector3d arm = curve.evaluate(t, 1, &tangent) - origin;
        return arm.crossProduct(tangent).dotProduct(plane.normal()) / 2 * part(arm);
      };
      return quadrature::gauss(growth, breaks[i - 1], breaks[i]);
    };
    area += sum([](const OdGeVector3d&) { return 1.0; });
    for (double OdGeVector3d::*axis : {&OdGeVector3d::x, &OdGeVector3d::y, &OdGeVector3d::z})
      moment.*axis += sum([=](const OdGeVector3d& arm) { return arm.*axis * 2 / 3; });
  }
  // The sign of the area depends on the direction of travel, but the moment has the same sign, so
  // the quotient doesn't care. An outline that encloses nothing, such as one that runs back on
  // itself, has no centroid and would divide by zero.
  if (std::abs(area) > 1e-12) points.append(origin + moment / area);
}

void addQuadrants(const OdGeCurve3d& piece, OdGePoint3dArray& points) {
  OdGePoint3d center;
  OdGeVector3d x, y;
  if (piece.type() == OdGeType::circArc) {
    const auto& arc = static_cast<const OdGeCircArc3d&>(piece);
    center = arc.center();
    // The first quadrant is counted from the ECS X axis of the normal, not from the start of the
    // arc, which may be at any angle.
    x = ecsDirection(0, arc.normal()) * arc.radius();
    y = arc.normal().crossProduct(x);
  } else if (piece.type() == OdGeType::ellipArc) {
    const auto& arc = static_cast<const OdGeEllipArc3d&>(piece);
    center = arc.center();
    x = arc.majorAxis() * arc.majorRadius();
    y = arc.minorAxis() * arc.minorRadius();
  } else {
    return;
  }
  // The tolerance grows with the size, as rounding errors do: 1e-9 up to radius 1, 5e-6 at radius
  // 5000. An arc from 45 to 200 degrees keeps only its quadrants at 90 and 180.
  const OdGeTol tol(1e-9 * std::max(1.0, x.length()));
  for (const OdGeVector3d& arm : {x, y, -x, -y}) {
    if (piece.isOn(center + arm, tol)) points.append(center + arm);
  }
}

// Perpendicular snaps; on a straight piece also on its extension. In plan view (isInPlan) only the XY projection has to
// be perpendicular.
void addPerpendicular(const OdGeCurve3d& piece, const OdGePoint3d& from, const OdGePoint3d& picked, bool isInPlan,
                      OdGePoint3dArray& points) {
  // Dot product that leaves out Z in plan view, so that the same formulas serve both meanings of
  // perpendicular.
  const auto product = [&](const OdGeVector3d& a, const OdGeVector3d& b) {
    return a.dotProduct(b) - (isInPlan ? a.z * b.z : 0);
  };
  if (piece.isLinear()) {
    double foot = piece.paramOf(from);
    OdGeVector3d along;
    const OdGeVector3d gap = from - piece.evaluate(foot, 1, &along);
    // One step is exact on a straight piece. In space the remaining gap is already at right angles
    // and the step is about zero. In plan view, from (4,0,0) to a line through the origin along
    // (1,0,1), the spatial foot is (2,0,2); the gap (2,0,-2) gives 2 / 1 = 2 more, hence (4,0,4),
    // straight above the point. A line seen end-on has almost no length in plan, so it keeps the
    // spatial foot instead of dividing by nearly zero.
    if (const double length = product(along, along); length > 1e-9 * along.lengthSqrd())
      foot += product(gap, along) / length;
    points.append(piece.evalPoint(foot));
    return;
  }
  // From the centre, the function searched below would be zero all along the arc and single out no
  // point, so the one nearest to the cursor is taken.
  const auto* arc = dynamic_cast<const OdGeCircArc3d*>(&piece);
  if (arc && arc->center().isEqualTo(from, OdGeTol(1e-6 * arc->radius()))) {  // every point of the arc is perpendicular
    points.append(arc->closestPointTo(picked));
    return;
  }
  // Zeros are where the line from the last point meets the curve at a right angle. These include
  // the farthest points as well as the nearest: seen from 10 units off the centre of a circle of
  // radius 3, both the point at distance 7 and the one at 13 are found.
  const OdGeDoubleArray params = zerosAlong(piece, piece.getInterval(), [&](double t) {
    OdGeVector3d derivative;
    const OdGeVector3d gap = piece.evaluate(t, 1, &derivative) - from;
    return product(gap, derivative);
  });
  for (double t : params) points.append(piece.evalPoint(t));
}

void addTangent(const OdGeCurve3d& piece, const OdGePoint3d& from, OdGePoint3dArray& points) {
  OdGePlane plane;
  if (piece.isLinear() || !piece.isPlanar(plane, toleranceAt(from))) return;
  // The line from the last point touches the curve where it runs parallel to the derivative, so
  // that their cross product vanishes. Its component along the plane normal is a signed number
  // whose zeros can be searched. Any offset of the last point from the plane drops out, so the
  // snap is tangent as seen along the normal.
  const OdGeDoubleArray params = zerosAlong(piece, piece.getInterval(), [&](double t) {
    OdGeVector3d derivative;
    const OdGeVector3d gap = piece.evaluate(t, 1, &derivative) - from;
    return gap.crossProduct(derivative).dotProduct(plane.normal());
  });
  for (double t : params) points.append(piece.evalPoint(t));
}

void addOwnCrossings(const Pieces& pieces, OdGePoint3dArray& points) {
  const auto add = [&](const OdGeCurve3d& a, const OdGeCurve3d& b, const OdGePoint3dArray& joints) {
    const OdGeCurveCurveInt3d crossings(a, b);
    for (int i = 0; i < crossings.numIntPoints(); ++i) {
      const OdGePoint3d& point = crossings.intPoint(i);
      const auto isThere = [&](const OdGePoint3d& joint) { return point.isEqualTo(joint); };
      if (std::none_of(joints.begin(), joints.end(), isThere)) points.append(point);
    }
  };
  std::vector<EdgeTree::Entry> boxes;
  for (const OdGeCurve3dPtr& piece : pieces) {
    const OdGeExtents3d box = piece->extents();
    // Without the slack, boxes that only touch, such as those of axis-parallel segments, could be
    // missed through rounding. The boxes cover X and Y only and merely preselect pairs; the real
    // intersection is calculated afterwards.
    const double slack = OdGeContext::gTol.equalPoint();
    boxes.push_back(
        {{{box.minPoint.x - slack, box.minPoint.y - slack}, {box.maxPoint.x + slack, box.maxPoint.y + slack}},
         int(boxes.size())});
  }
  const EdgeTree tree(boxes);
  for (size_t i = 0; i < pieces.size(); ++i) {
    // The pair loop below skips a piece paired with itself, so an open spline, which can form a
    // loop, is intersected with itself here.
    if (pieces[i]->type() == OdGeType::nurbCurve && !pieces[i]->isClosed()) add(*pieces[i], *pieces[i], {});
    tree.visit(boxes[i].box, [&](int other) {
      const size_t k = size_t(other);
      // The tree reports each pair from both sides and the piece itself; taking only later pieces
      // handles each pair once.
      if (k <= i) return;
      OdGePoint3d joint;
      OdGePoint3dArray joints;  // both joints if two arcs form a closed shape
      // Neighbours meet where one ends and the next starts, which is a vertex and not a crossing.
      // In a closed triangle, pieces 0 and 1 share the end of 0, 1 and 2 the end of 1, and 0 and 2
      // the start of 0.
      if (k == i + 1 && pieces[i]->hasEndPoint(joint)) joints.append(joint);
      if (i == 0 && k + 1 == pieces.size() && pieces[i]->hasStartPoint(joint)) joints.append(joint);
      add(*pieces[i], *pieces[k], joints);
    });
  }
}
}  // namespace

static OdResult nearestAsSeen(const OdDbCurve& curve, const OdGePoint3d& point, const OdGeMatrix3d& worldToEye,
                              OdGePoint3d& nearest) {
  // The third row of the matrix is the Z axis of the eye written in the curve's coordinates, which
  // is the direction of view.
  const OdGeVector3d sight(worldToEye[2][0], worldToEye[2][1], worldToEye[2][2]);
  if (worldToEye.isUniScaledOrtho(OdGeTol(1e-9 * greatestScale(worldToEye))))
    return curve.getClosestPointTo(point, sight, nearest);
  // Non-uniform scale distorts distances, so what is nearest in the curve's own coordinates need
  // not look nearest. A copy is brought into eye coordinates, searched along Z there, and the
  // point found is taken back.
  std::unique_ptr<OdDbEntity> seen;  // for blocks with non-uniform scale
  if (const OdResult result = curve.getTransformedCopy(worldToEye, seen)) return result;
  const OdResult result =
      castTo<OdDbCurve>(seen.get())->getClosestPointTo(worldToEye * point, OdGeVector3d::kZAxis, nearest);
  nearest.transformBy(worldToEye.inverse());
  return result;
}

OdResult OdDbCurve::getOsnapPoints(OdDb::OsnapMode mode, int, const OdGePoint3d& pickPoint,
                                   const OdGePoint3d& lastPoint, const OdGeMatrix3d& worldToEye,
                                   OdGePoint3dArray& points) const {
  if (mode == OdDb::kSnapNearest) {
    OdGePoint3d nearest;
    if (!nearestAsSeen(*this, pickPoint, worldToEye, nearest)) points.append(nearest);
    return eOk;
  }
  OdGePoint3d start;
  if (mode == OdDb::kSnapStart && !getStartPoint(start)) points.append(start);

  if (mode == OdDb::kSnapGeometricCenter) {
    // Only closed curves whose geometry is a single spline get a point here; other closed curves
    // yield none.
    const auto curve = isClosed() ? getGeCurve() : nullptr;
    if (const auto* spline = dynamic_cast<const OdGeNurbCurve3d*>(curve.get())) addCenterOfArea(*spline, points);
    return eOk;
  }
  const Pieces pieces = piecesOf(*this, mode == OdDb::kSnapIntersection);
  const OdGeMatrix3d& toWorld = SnapsOnlyIn::toWorld();
  // The pieces are in world coordinates, so the points and the direction of view have to follow
  // them. The snaps handled above work in the entity's own coordinates and need none of this.
  const OdGePoint3d picked = toWorld * pickPoint, last = toWorld * lastPoint;
  const OdGeVector3d sight = toWorld * OdGeVector3d(worldToEye[2][0], worldToEye[2][1], worldToEye[2][2]);
  OdGePoint3dArray found;
  // Crossings concern pairs of pieces, so they are collected once before the loop, whose switch
  // then ignores this mode.
  if (mode == OdDb::kSnapIntersection) addOwnCrossings(pieces, found);
  for (const OdGeCurve3dPtr& piece : pieces) {
    switch (mode) {
      case OdDb::kSnapEnd:
        addEnds(*piece, found);
        break;
      case OdDb::kSnapMiddle:
        addMiddle(*piece, found);
        break;
      case OdDb::kSnapCenter:
        addCenter(*piece, found);
        break;
      case OdDb::kSnapQuadrant:
        addQuadrants(*piece, found);
        break;
      case OdDb::kSnapPerpendicular:
        addPerpendicular(*piece, last, picked, sight.isParallelTo(OdGeVector3d::kZAxis), found);
        break;
      case OdDb::kSnapTangent:
        addTangent(*piece, last, found);
        break;
      default:
        break;
    }
  }
  // Sort by distance, so that callers that take the first point get the nearest one.
  std::stable_sort(found.begin(), found.end(), [&](const OdGePoint3d& a, const OdGePoint3d& b) {
    return a.distanceTo(picked) < b.distanceTo(picked) - 1e-9;
  });
  const OdGeMatrix3d toOwn = toWorld.inverse();
  for (OdGePoint3d& point : found) {
    point.transformBy(toOwn);
    // An inner vertex of a polyline arrives twice, as the end of one segment and the start of the
    // next. Only the last point added is compared, so this relies on the sort above to bring equal
    // points together.
    if (points.isEmpty() || !points.last().isEqualTo(point)) points.append(point);
  }
  return eOk;
}
