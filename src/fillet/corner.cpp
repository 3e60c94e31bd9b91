#include "fillet/corner.h"

#include "core/user_break.h"
#include "geometry/arc3d.h"
#include "geometry/ellipse3d.h"
#include "geometry/intersect3d.h"
#include "geometry/nurbs3d.h"
#include "geometry/plane_fit.h"
#include "geometry/tolerances.h"

namespace {

bool isSimple(const OdGeCurve3d& curve) { return curve.type() == OdGeType::line || curve.type() == OdGeType::circArc; }

// Signed distance, positive on the right of the curve.
double sideOf(const OdGeCurve3d& curve, const OdGePoint3d& point, const OdGeVector3d& normal) {
  const double t = curve.closestParamTo(point);
  const OdGeVector3d away = point - curve.evalPoint(t), along = curve.firstDeriv(t);
  return away.crossProduct(along.normal()).dotProduct(normal);
}

// If the pick is on the curve itself, both sides match.
bool isOnSideOf(const OdGeCurve3d& curve, const OdGePoint3d& point, const OdGePoint3d& pick,
                const OdGeVector3d& normal) {
  const double picked = sideOf(curve, pick, normal);
  return std::abs(picked) <= pointToleranceAt(pick) || sideOf(curve, point, normal) * picked > 0;
}

struct Touching {
  OdGePoint3d center, at[2];
};

// The offsets of a line or circle on both sides: the loci of the centres of all circles that touch it.
std::vector<OdGeCurve3dPtr> centerCurves(const OdGeCurve3d& curve, double radius, const OdGeVector3d& normal) {
  std::vector<OdGeCurve3dPtr> curves;
  if (curve.type() == OdGeType::line) {
    const auto& line = static_cast<const OdGeLine3d&>(curve);
    const OdGeVector3d aside = normal.crossProduct(line.direction()) * radius;
    for (double side : {1.0, -1.0}) {
      curves.push_back(std::make_unique<OdGeLine3d>(line.pointOnLine() + aside * side, line.direction()));
    }
    return curves;
  }
  const auto& circle = static_cast<const OdGeCircArc3d&>(curve);
  for (double around : {circle.radius() + radius, std::abs(circle.radius() - radius)}) {
    if (around > pointToleranceAt(circle.center()))
      curves.push_back(std::make_unique<OdGeCircArc3d>(circle.center(), circle.normal(), around));
  }
  return curves;
}

// For a circle inside the fillet circle this is the farthest point instead of the nearest.
OdGePoint3d touchedPoint(const OdGeCurve3d& curve, const OdGePoint3d& center, double radius) {
  const OdGePoint3d closest = curve.closestPointTo(center);
  if (curve.type() != OdGeType::circArc || std::abs(closest.distanceTo(center) - radius) <= pointToleranceAt(center))
    return closest;
  const OdGePoint3d middle = static_cast<const OdGeCircArc3d&>(curve).center();
  return middle + (middle - closest);
}

std::vector<Touching> touchingSimpleCurves(const OdGeCurve3d& first, const OdGeCurve3d& second, double radius,
                                           const OdGeVector3d& normal) {
  std::vector<Touching> found;
  for (const auto& a : centerCurves(first, radius, normal)) {
    for (const auto& b : centerCurves(second, radius, normal)) {
      const OdGeCurveCurveInt3d meeting(*a, *b, normal);
      for (int i = 0; i < meeting.numIntPoints(); ++i) {
        const OdGePoint3d center = meeting.intPoint(i);
        found.push_back({center, {touchedPoint(first, center, radius), touchedPoint(second, center, radius)}});
      }
    }
  }
  return found;
}

// Steps along a free-form curve and searches for points where the offset point has the same distance from the other
// curve.
std::vector<Touching> touchingFreeCurve(const OdGeCurve3d& free, const OdGeCurve3d& other, double radius,
                                        const OdGeVector3d& normal) {
  const OdGeInterval range = free.getInterval();
  const double start = range.lowerBound(), length = range.upperBound() - start;
  int steps = 360;
  if (free.type() == OdGeType::nurbCurve) {
    steps = std::max(96, 24 * static_cast<const OdGeNurbCurve3d&>(free).numControlPoints());
  }
  std::vector<Touching> found;
  for (double side : {1.0, -1.0}) {
    const auto centerAt = [&](double t) {
      return free.evalPoint(t) + normal.crossProduct(free.firstDeriv(t)).normal() * (side * radius);
    };
    const auto miss = [&](double t) {
      const OdGePoint3d center = centerAt(t);
      return other.closestPointTo(center).distanceTo(center) - radius;
    };
    double from = start, before = miss(start);
    for (int i = 1; i <= steps; ++i) {
      if (isEscTyped()) return {};
      const double to = start + length * i / steps, behind = miss(to);
      if ((before < 0) != (behind < 0)) {
        double low = from, high = to;
        for (int halvings = 0; halvings < 60; ++halvings) {
          const double middle = (low + high) / 2;
          ((miss(middle) < 0) == (before < 0) ? low : high) = middle;
        }
        const OdGePoint3d center = centerAt(low);
        const double t = other.closestParamTo(center);
        const OdGePoint3d touched = other.evalPoint(t);
        // At the end of a spline the nearest point isn't necessarily a tangent point.
        const double slant = (touched - center).normal().dotProduct(other.firstDeriv(t).normal());
        if (std::abs(slant) < 1e-5) found.push_back({center, {free.evalPoint(low), touched}});
      }
      from = to;
      before = behind;
    }
  }
  return found;
}

std::vector<Touching> touchingCircles(const OdGeCurve3d& first, const OdGeCurve3d& second, double radius,
                                      const OdGeVector3d& normal) {
  if (isSimple(first) && isSimple(second)) return touchingSimpleCurves(first, second, radius, normal);
  if (!isSimple(first)) return touchingFreeCurve(first, second, radius, normal);
  std::vector<Touching> found = touchingFreeCurve(second, first, radius, normal);
  for (Touching& circle : found) std::swap(circle.at[0], circle.at[1]);
  return found;
}

bool meetAtEnds(const OdGeCurve3d& a, const OdGeCurve3d& b) {
  OdGePoint3d ends[4];
  return a.hasStartPoint(ends[0]) && a.hasEndPoint(ends[1]) && !a.isClosed() && b.hasStartPoint(ends[2]) &&
         b.hasEndPoint(ends[3]) && !b.isClosed() &&
         (isSamePlace(ends[0], ends[2]) || isSamePlace(ends[0], ends[3]) || isSamePlace(ends[1], ends[2]) ||
          isSamePlace(ends[1], ends[3]));
}

// Direction along the leg from `point` towards the pick. If the leg has to be extended to the point, keeps the picked
// end.
OdGeVector3d towardPick(const CornerLeg& leg, const OdGePoint3d& point) {
  const OdGeVector3d along = leg.directionAt(point);
  const bool isPickedThere = isSamePlace(leg.pick, point);
  if (leg.isStraight() && !isPickedThere) return (leg.pick - point).dotProduct(along) > 0 ? along : -along;
  const OdGeInterval range = leg.part->getInterval();
  if (!range.isBounded()) return along;
  const double at = leg.part->closestParamTo(point), pick = leg.part->closestParamTo(leg.pick);
  const double middle = (range.lowerBound() + range.upperBound()) / 2;
  const bool isWithin = isSamePlace(leg.part->evalPoint(at), point);
  const bool keepsAfter = isWithin && !isPickedThere ? pick > at : at < middle;
  return keepsAfter ? along : -along;
}

}  // namespace

bool CornerLeg::isStraight() const { return carrier->type() == OdGeType::line; }

OdGeVector3d CornerLeg::directionAt(const OdGePoint3d& point) const {
  return carrier->firstDeriv(carrier->closestParamTo(point)).normal();
}

bool CornerLeg::isRay() const {
  OdGePoint3d end;
  return isStraight() && part->hasStartPoint(end) != part->hasEndPoint(end);
}

bool CornerLeg::isPickedBeyond(const OdGePoint3d& point, const OdGeVector3d& outwards) const {
  const double at = part->closestParamTo(point), offset = part->closestParamTo(pick) - at;
  return part->isClosed() || offset * part->firstDeriv(at).dotProduct(outwards) >= 0;
}

bool CornerLeg::reachesBeyond(const OdGePoint3d& point, const OdGeVector3d& outwards) const {
  if (!isStraight()) return true;
  OdGePoint3d end;
  for (bool atStart : {true, false}) {
    if (!(atStart ? part->hasStartPoint(end) : part->hasEndPoint(end))) {
      const OdGeVector3d toInfinity = directionAt(point) * (atStart ? -1 : 1);
      if (toInfinity.dotProduct(outwards) > 0) return true;
    } else if ((end - point).dotProduct(outwards) >= -pointToleranceAt(end)) {
      return true;
    }
  }
  return false;
}

// Uses points that are as far apart as the drawn legs: points close together would give an inexact plane.
static bool planeOfLines(const CornerLeg& first, const CornerLeg& second, OdGePlane& plane) {
  const OdGePoint3d base = first.carrier->closestPointTo(second.pick);
  double reach = std::max(1.0, base.distanceTo(second.pick));
  OdGePoint3dArray points;
  for (const CornerLeg* leg : {&first, &second}) {
    OdGePoint3d start, end;
    if (leg->part->hasStartPoint(start)) reach = std::max(reach, start.distanceTo(base));
    if (leg->part->hasEndPoint(end)) reach = std::max(reach, end.distanceTo(base));
  }
  for (const CornerLeg* leg : {&first, &second}) {
    const OdGeVector3d along = leg->directionAt(leg->pick) * reach;
    points.append({leg->pick - along, leg->pick + along});
  }
  spanOf(points, plane, OdGeTol(1e-8));
  return std::ranges::all_of(
      points, [&](const OdGePoint3d& point) { return std::abs(plane.signedDistanceTo(point)) <= 1e-6 * reach; });
}

bool planeOfCorner(const CornerLeg& first, const CornerLeg& second, const OdGeVector3d& up, OdGeVector3d& normal) {
  const auto isLevel = [&](const CornerLeg& leg) {
    OdGePoint3dArray points;
    leg.part->getSamplePoints(4, points);
    return !points.isEmpty() && std::ranges::all_of(points, [&](const OdGePoint3d& point) {
      return std::abs((point - first.pick).dotProduct(up)) <= pointToleranceAt(point);
    });
  };
  if (isLevel(first) && isLevel(second)) {
    normal = up;
    return true;
  }
  OdGePlane plane;
  if (first.isStraight() && second.isStraight()) {
    if (!planeOfLines(first, second, plane)) return false;
  } else if (!first.carrier->isCoplanarWith(*second.carrier, plane, OdGeTol(1e-6))) {
    return false;
  }
  normal = plane.normal();
  if (normal.dotProduct(up) < 0) normal = -normal;
  return true;
}

std::optional<Corner> sharpCorner(const CornerLeg& first, const CornerLeg& second, const OdGeVector3d& normal) {
  const OdGeCurveCurveInt3d meeting(*first.carrier, *second.carrier, normal);
  std::optional<Corner> best;
  double shortest = std::numeric_limits<double>::infinity();
  for (int i = 0; i < meeting.numIntPoints(); ++i) {
    const OdGePoint3d point = meeting.intPoint(i);
    const double distance = point.distanceTo(first.pick) + point.distanceTo(second.pick);
    if (distance >= shortest) continue;
    shortest = distance;
    best = Corner{{{point, towardPick(first, point)}, {point, towardPick(second, point)}}, 0, normal};
  }
  return best;
}

std::optional<Corner> roundCorner(const CornerLeg& first, const CornerLeg& second, double radius,
                                  const OdGeVector3d& normal) {
  const Touching* best = nullptr;
  double shortest = std::numeric_limits<double>::infinity();
  // If the pick is at the corner itself, all circles are equally near. Then prefer the one whose tangent points are on
  // the drawn parts.
  const auto endsDrawn = [&](const Touching& circle) {
    return int(first.part->isOn(circle.at[0], toleranceAt(circle.at[0]))) +
           int(second.part->isOn(circle.at[1], toleranceAt(circle.at[1])));
  };
  const std::vector<Touching> circles = touchingCircles(*first.carrier, *second.carrier, radius, normal);
  for (const Touching& circle : circles) {
    if (!isOnSideOf(*first.carrier, circle.center, second.pick, normal)) continue;
    if (!isOnSideOf(*second.carrier, circle.center, first.pick, normal)) continue;
    const double distance = circle.at[0].distanceTo(first.pick) + circle.at[1].distanceTo(second.pick);
    const double slack = pointToleranceAt(circle.center);
    const bool isNearer = distance < shortest - slack, isAsNear = distance <= shortest + slack;
    if (isNearer || (isAsNear && endsDrawn(circle) > endsDrawn(*best))) {
      shortest = distance;
      best = &circle;
    }
  }
  // A line picked far from the corner may have crossed the circle a second time, so that the pick is on the wrong side.
  // Lines that join smoothly have their corner at the joint.
  const auto runsOn = [](const Touching& circle) { return isSamePlace(circle.at[0], circle.at[1]); };
  const auto leaves = [&](const Touching& circle, auto isLeft) {
    if (runsOn(circle)) return true;
    const OdGeVector3d from = (circle.at[0] - circle.center).normal(), to = (circle.at[1] - circle.center).normal();
    const OdGeVector3d axis = from.crossProduct(to);
    return (first.*isLeft)(circle.at[0], from.crossProduct(axis).normal()) &&
           (second.*isLeft)(circle.at[1], axis.crossProduct(to).normal());
  };
  if (!best || !leaves(*best, &CornerLeg::reachesBeyond) ||
      (endsDrawn(*best) < 2 && meetAtEnds(*first.part, *second.part))) {
    shortest = std::numeric_limits<double>::infinity();
    for (const Touching& circle : circles) {
      const double distance = circle.at[0].distanceTo(first.pick) + circle.at[1].distanceTo(second.pick);
      if (distance < shortest && endsDrawn(circle) == 2 && leaves(circle, &CornerLeg::isPickedBeyond)) {
        shortest = distance;
        best = &circle;
      }
    }
  }
  if (!best || runsOn(*best)) return {};  // a smooth joint has no corner
  const OdGeVector3d from = best->at[0] - best->center, to = best->at[1] - best->center;
  OdGeVector3d turn = from.crossProduct(to);
  if (turn.length() < 1e-7 * radius * radius) {
    if (from.dotProduct(to) > 0) return {};
    // A semicircle: choose the side that keeps the picked parts.
    const OdGeVector3d outwards = from.crossProduct(normal), other = normal.crossProduct(to);
    const double side = (first.pick - best->at[0]).dotProduct(outwards) + (second.pick - best->at[1]).dotProduct(other);
    turn = side < 0 ? -normal : normal;
  }
  const double sense = turn.dotProduct(normal) > 0 ? 1 : -1;
  const OdGeVector3d axis = normal * sense;
  Corner corner;
  corner.ends[0] = {best->at[0], from.crossProduct(axis).normal()};
  corner.ends[1] = {best->at[1], axis.crossProduct(to).normal()};
  corner.bulge = sense * std::tan(from.angleTo(to) / 4);
  corner.normal = normal;
  return corner;
}
