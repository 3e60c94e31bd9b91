/*
 * Converts hatch edges between curve objects, file groups and the loops used for filling. Circular
 * and elliptical arcs share one form, a centre with two radius vectors, so a transformation maps a
 * point and two vectors before a curve is built again. Reading takes the groups of one edge and
 * leaves what follows to the caller. Once the edges of a loop are complete, they can be put head
 * to tail, which also settles how elliptical angles were meant. Arcs read from a file carry their
 * stored numbers until they are copied or replaced, and writing prefers those numbers.
 */
#include "annotation/hatch_edges.h"

#include "database/filer.h"
#include "geometry/arc2d.h"
#include "geometry/ellipse2d.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"

// These values are written as group 72 and compared with the type given to readEdge, so they can't
// be renumbered.
enum { kLine = 1, kCirArc = 2, kEllArc = 3, kSpline = 4 };

int edgeTypeOf(const OdGeCurve2d& curve) {
  switch (curve.type()) {
    case OdGeType::lineSeg:
      return kLine;
    case OdGeType::circArc:
      return kCirArc;
    case OdGeType::ellipArc:
      return kEllArc;
    case OdGeType::nurbCurve:
      return kSpline;
    default:
      return 0;
  }
}

namespace {

// center + a · cos t + b · sin t
struct Oval {
  OdGePoint2d center;
  // After a skewing map, a and b needn't be perpendicular. The way from a to b gives the direction
  // of travel, so no clockwise flag is needed.
  OdGeVector2d a, b;
  double from, to;
};

Oval ovalOf(const OdGeCurve2d& curve) {
  if (curve.type() == OdGeType::circArc) {
    auto& arc = static_cast<const OdGeCircArc2d&>(curve);
    OdGeVector2d a = arc.refVec() * arc.radius();
    // A clockwise arc gets the opposite b, so t still runs from the start angle to the end angle.
    return {arc.center(), a, arc.isClockWise() ? -a.perpVector() : a.perpVector(), arc.startAng(), arc.endAng()};
  }
  auto& arc = static_cast<const OdGeEllipArc2d&>(curve);
  return {arc.center(), arc.majorAxis() * arc.majorRadius(), arc.minorAxis() * arc.minorRadius(), arc.startAng(),
          arc.endAng()};
}

OdGeCurve2dPtr curveOf(const Oval& oval) {
  // Rotates the conjugate radii until they are perpendicular.
  double dot = oval.a.dotProduct(oval.b), difference = oval.a.lengthSqrd() - oval.b.lengthSqrd();
  // Example: a = (1, 0) and b = (0.6, 0.8) have equal lengths and the dot product 0.6, so the
  // shift is 45° and the new radii are about 1.265 and 0.632 long. Nearly perpendicular radii are
  // left alone: for a circle, both arguments of atan2 would be close to zero and rounding noise
  // would choose the angle.
  double shift = std::abs(dot) <= 1e-12 * oval.a.length() * oval.b.length() ? 0 : std::atan2(2 * dot, difference) / 2;
  OdGeVector2d major = oval.a * std::cos(shift) + oval.b * std::sin(shift);
  OdGeVector2d minor = oval.b * std::cos(shift) - oval.a * std::sin(shift);
  double from = oval.from - shift, to = oval.to - shift, radius = major.length();
  if (std::abs(radius - minor.length()) <= 1e-9 * radius) {
    // A mirroring map puts b on the other side of a, which flips the sign of the cross product and
    // so the direction of the arc.
    bool clockwise = major.crossProduct(minor) < 0;
    return std::make_unique<OdGeCircArc2d>(oval.center, radius, from, to, major / radius, clockwise);
  }
  // Happens when the radii were left unshifted and b is the longer one. With b as major and -a as
  // minor, the parameter starts a quarter turn later, so both angles drop by 90° and the points
  // stay the same.
  if (radius < minor.length()) {
    std::swap(major, minor);
    minor = -minor;
    from -= OdaPI2;
    to -= OdaPI2;
  }
  return std::make_unique<OdGeEllipArc2d>(oval.center, major, minor, major.length(), minor.length(), from, to);
}

// Files store the angles of elliptical arcs as seen from the centre, not the curve parameters.
// Full turns are preserved.
double seenAngle(double parameter, double ratio) {
  // Example with ratio 0.5: parameter 405° gives atan2(0.354, 0.707) = 26.6°, and adding the one
  // full turn makes it 386.6°. Both angles lie in the same quadrant, less than 90° apart, so
  // rounding finds the right turn.
  const double angle = std::atan2(ratio * std::sin(parameter), std::cos(parameter));
  return angle + Oda2PI * std::round((parameter - angle) / Oda2PI);
}
// The tangent is multiplied by the ratio one way and divided by it the other way, so the inverse
// only needs 1 / ratio.
double parameterAt(double angle, double ratio) { return seenAngle(angle, 1 / ratio); }

struct ArcInFile {
  OdGeVector2d major;
  double ratio, from, to;
};
// Keeps the values from the file, since recalculating them from the parameters would change them at each save. Edges
// are immutable, and copies don't keep these values.
struct ArcAsRead final : OdGeEllipArc2d {
  ArcAsRead(const OdGeEllipArc2d& arc, const ArcInFile& read) : OdGeEllipArc2d(arc), read(read) {}
  const ArcInFile read;
};
ArcInFile inFile(const OdGeEllipArc2d& arc) {
  // Other ellipses, such as transformed or reversed ones, have no numbers from a file, so theirs
  // are computed from the parameters.
  if (const auto* known = dynamic_cast<const ArcAsRead*>(&arc)) return known->read;
  const double ratio = arc.minorRadius() / arc.majorRadius();
  return {arc.majorAxis() * arc.majorRadius(), ratio, seenAngle(arc.startAng(), ratio), seenAngle(arc.endAng(), ratio)};
}

}  // namespace

// Lines are passed on without their end points, so edges must be added in order, each starting
// where the one before ended.
void addEdge(HatchLoop& loop, const OdGeCurve2d& curve) {
  OdGePoint2d start;
  curve.hasStartPoint(start);
  int type = edgeTypeOf(curve);
  if (type == kLine) return loop.addLine(start);
  if (type == kCirArc || type == kEllArc) {
    Oval oval = ovalOf(curve);
    return loop.addArc(start, oval.center, oval.a, oval.b, oval.from, oval.to);
  }
  // The sampling tolerance is 1/10,000 of the box's diagonal, 0.005 for a diagonal of 50. The
  // lower bound keeps it above zero if all points coincide.
  OdGePoint2dArray points;
  OdGeBoundBlock2d box = curve.orthoBoundBlock();
  curve.getSamplePoints(1e-4 * std::max((box.maxPoint - box.minPoint).length(), 1e-9), points);
  // The last sample is left to the next edge, which adds it as its own start.
  if (!points.empty()) points.pop_back();
  for (OdGePoint2d p : points) loop.addLine(p);
}

OdGeCurve2dPtr transformedEdge(const OdGeCurve2d& curve, const OdGeMatrix3d& map) {
  auto point = [&](OdGePoint2d p) { return (map * OdGePoint3d(p)).convert2d(); };
  // Radii are mapped as vectors, since translation would otherwise be added to them.
  auto vector = [&](OdGeVector2d v) { return (map * OdGeVector3d(v)).convert2d(); };
  if (curve.type() == OdGeType::lineSeg) {
    auto& line = static_cast<const OdGeLineSeg2d&>(curve);
    return std::make_unique<OdGeLineSeg2d>(point(line.startPoint()), point(line.endPoint()));
  }
  if (curve.type() == OdGeType::nurbCurve) {
    OdGeNurbsData data = static_cast<const OdGeNurbCurve2d&>(curve).data();
    // An affine map of the control points maps the whole spline, so knots and weights stay.
    for (OdGePoint3d& p : data.points) p = OdGePoint3d(point(p.convert2d()));
    return std::make_unique<OdGeNurbCurve2d>(std::move(data));
  }
  Oval oval = ovalOf(curve);
  // The angles still fit the mapped radii; curveOf adjusts them if it has to turn these.
  return curveOf({point(oval.center), vector(oval.a), vector(oval.b), oval.from, oval.to});
}

void writeEdge(OdDbDxfFiler& filer, const OdGeCurve2d& curve) {
  int type = edgeTypeOf(curve);
  // Copies share it; if repeating it takes too much space, a straight line is written instead.
  if (type == kSpline && !filer.refersToShared()) {
    const size_t size = static_cast<const OdGeNurbCurve2d&>(curve).data().points.size() * sizeof(OdGePoint3d);
    OdGePoint2d start, end;
    if (!filer.hasRoomToRepeat(&curve, size) && curve.hasStartPoint(start) && curve.hasEndPoint(end))
      return writeEdge(filer, OdGeLineSeg2d(start, end));
  }
  // Written only now, since a spline replaced by a line writes its own type in the nested call.
  filer.wrInt16(72, int16_t(type));
  if (type == kLine) {
    auto& line = static_cast<const OdGeLineSeg2d&>(curve);
    filer.wrPoint2d(10, line.startPoint());
    filer.wrPoint2d(11, line.endPoint());
  } else if (type == kCirArc) {
    // Angles of clockwise arcs are measured clockwise from the X axis.
    auto& arc = static_cast<const OdGeCircArc2d&>(curve);
    // The reference direction isn't stored, so it goes into the angles; readEdge then assumes (1,
    // 0). Example: a clockwise arc from 0° to 90° with the reference direction at 90° is stored as
    // -90° to 0°.
    double turn = arc.refVec().angle() * (arc.isClockWise() ? -1 : 1);
    filer.wrPoint2d(10, arc.center());
    filer.wrDouble(40, arc.radius());
    filer.wrAngle(50, arc.startAng() + turn);
    filer.wrAngle(51, arc.endAng() + turn);
    // Must come last, as readEdge stops after this group.
    filer.wrInt16(73, !arc.isClockWise());
  } else if (type == kEllArc) {
    auto& arc = static_cast<const OdGeEllipArc2d&>(curve);
    const ArcInFile stored = inFile(arc);
    filer.wrPoint2d(10, arc.center());
    // This is a vector from the centre, as long as the major radius. Group 40 holds the ratio
    // here, not a radius.
    filer.wrVector2d(11, stored.major);
    filer.wrDouble(40, stored.ratio);
    filer.wrAngle(50, stored.from);
    filer.wrAngle(51, stored.to);
    // The minor axis isn't stored: readEdge gets its side from this flag and its length from the
    // ratio.
    filer.wrInt16(73, !arc.isClockWise());
  } else if (type == kSpline) {
    const OdGeNurbsData& data = static_cast<const OdGeNurbCurve2d&>(curve).data();
    filer.wrInt32(94, data.degree);
    filer.wrInt16(73, data.isRational());
    filer.wrInt16(74, data.periodic);
    // readSpline skips both counts and takes as many knots and points as it finds.
    filer.wrInt32(95, data.knots.length());
    filer.wrInt32(96, data.points.length());
    for (double knot : data.knots) filer.wrDouble(40, knot);
    for (const OdGePoint3d& p : data.points) filer.wrPoint2d(10, p.convert2d());
    for (double weight : data.weights) filer.wrDouble(42, weight);
    // No fit points follow. Without this group, readSpline could take the loop's own 97 for it.
    filer.wrInt32(97, 0);
  }
}

// Splines have no fixed last group, so this reads until a group doesn't belong and pushes that one
// back for the caller.
static OdGeCurve2dPtr readSpline(OdDbDxfFiler& filer) {
  OdGeNurbsData data;
  bool hadFitPoints = false;
  while (int group = filer.nextItem()) {
    bool isMine = true;
    switch (group) {
      case 94:
        data.degree = filer.rdInt32();
        break;
      case 74:
        data.periodic = filer.rdBool();
        break;
      case 40:
        data.knots.push_back(filer.rdDouble());
        break;
      case 10:
        data.points.push_back(OdGePoint3d(filer.rdPoint2d()));
        break;
      case 42:
        data.weights.push_back(filer.rdDouble());
        break;
      case 73:
      case 95:
      case 96:
      case 11:
      case 12:
      case 13:
        break;
      case 97:  // number of fit points; in older files it may already be the loop's number of boundary objects
        // A 330 right behind it shows that this is the loop's count. So is a second 97.
        isMine = !hadFitPoints && filer.peekItem() != 330;
        hadFitPoints = true;
        break;
      default:
        isMine = false;
    }
    if (isMine) continue;
    filer.pushBackItem();
    break;
  }
  return data.isValid() ? std::make_unique<OdGeNurbCurve2d>(std::move(data)) : nullptr;
}

OdGeCurve2dPtr readEdge(OdDbDxfFiler& filer, int type) {
  if (type == kSpline) return readSpline(filer);
  OdGePoint2d first, second;
  double size = 0, from = 0, to = 0;
  bool clockwise = false;
  // Each edge type ends with a certain group.
  int last = type == kLine ? 11 : 73;
  // Stops right after the last group, so nothing of the next edge is consumed.
  for (int group = filer.nextItem(); group; group = filer.nextItem()) {
    switch (group) {
      case 10:
        first = filer.rdPoint2d();
        break;
      case 11:
        second = filer.rdPoint2d();
        break;
      case 40:
        size = std::abs(filer.rdDouble());
        break;
      case 50:
        from = filer.rdAngle();
        break;
      case 51:
        to = filer.rdAngle();
        break;
      case 73:
        clockwise = !filer.rdBool();
        break;
      default:
        filer.pushBackItem();
        return nullptr;
    }
    if (group == last) break;
  }
  if (type == kLine) return std::make_unique<OdGeLineSeg2d>(first, second);
  // 350° to 10° becomes 350° to 370°, and equal angles become a full turn.
  if (to <= from) to += Oda2PI;
  if (!(size > 0)) return nullptr;
  if (type == kCirArc) return std::make_unique<OdGeCircArc2d>(first, size, from, to, OdGeVector2d(1, 0), clockwise);
  OdGeVector2d major = second.asVector(), minor = clockwise ? -major.perpVector() : major.perpVector();
  // Unknown types were read like arcs and are turned away here.
  if (type != kEllArc || major.isZeroLength()) return nullptr;
  const OdGeEllipArc2d arc(first, major, minor, major.length(), major.length() * size, parameterAt(from, size),
                           parameterAt(to, size));
  return std::make_unique<ArcAsRead>(arc, ArcInFile{major, size, from, to});
}

void putHeadToTail(std::vector<std::shared_ptr<const OdGeCurve2d>>& edges) {
  if (edges.size() < 2) return;
  struct Ends {
    OdGePoint2d start, end;
    explicit Ends(const OdGeCurve2d& curve) {
      curve.hasStartPoint(start);
      curve.hasEndPoint(end);
    }
    bool touches(OdGePoint2d p) const { return meet(start, p) || meet(end, p); }
    // The tolerance follows the chord of this edge, 0.01 for a length of 100. If its ends
    // coincide, only equal points meet.
    bool meet(OdGePoint2d a, OdGePoint2d b) const { return a.distanceTo(b) <= 1e-4 * start.distanceTo(end); }
  };
  // Some programs store curve parameters instead of angles for elliptical arcs. Uses the interpretation that
  // connects to the adjacent edges.
  for (size_t i = 0; i < edges.size(); ++i) {
    if (edges[i]->type() != OdGeType::ellipArc || edges[i]->isClosed()) continue;
    const auto& arc = static_cast<const OdGeEllipArc2d&>(*edges[i]);
    const double ratio = arc.minorRadius() / arc.majorRadius();
    // A plain copy without the file's values, as writeEdge would otherwise repeat them. seenAngle
    // undoes parameterAt, so the numbers from the file now serve as parameters.
    auto other = std::make_shared<OdGeEllipArc2d>(arc);
    other->setAngles(seenAngle(arc.startAng(), ratio), seenAngle(arc.endAng(), ratio));
    // The loop is closed, so the first and last edges are neighbours. Both ends of each neighbour
    // count, as directions aren't settled yet.
    const Ends before(*edges[(i ? i : edges.size()) - 1]), after(*edges[(i + 1) % edges.size()]);
    const auto meeting = [&](const Ends& own) {
      int count = 0;
      for (OdGePoint2d p : {own.start, own.end}) {
        count += std::ranges::any_of(std::array{before.start, before.end, after.start, after.end},
                                     [&](OdGePoint2d q) { return own.meet(p, q); });
      }
      return count;
    };
    // On a tie, the angles keep their usual meaning.
    if (meeting(Ends(*other)) > meeting(Ends(arc))) edges[i] = std::move(other);
  }
  const auto turn = [&](size_t i) {
    // Edges are shared and const, so a reversed copy takes the place of this one. It also drops
    // the stored angles, which fit only the old direction.
    OdGeCurve2dPtr turned = edges[i]->copy();
    turned->reverseParam();
    edges[i] = std::move(turned);
  };
  const Ends first(*edges[0]), second(*edges[1]);
  // If both ends touch, as in a loop of two edges, the first edge keeps its direction and the
  // second follows.
  if (second.touches(first.start) && !second.touches(first.end)) turn(0);
  for (size_t i = 1; i < edges.size(); ++i) {
    // Read anew each time, as the edge before may just have been turned.
    const OdGePoint2d before = Ends(*edges[i - 1]).end;
    const Ends ends(*edges[i]);
    if (ends.meet(ends.end, before) && !ends.meet(ends.start, before)) turn(i);
  }
}
