#include "draw/circle_meeting.h"

#include "editor/coordinates.h"
#include "entities/curve.h"
#include "geometry/arc3d.h"
#include "geometry/tolerances.h"

OdGePoint2d FlatCurve::touch(OdGePoint2d center, double touchingRadius) const {
  if (isLine()) return origin + direction * (center - origin).dotProduct(direction);
  const OdGeVector2d spoke = (center - origin).normal() * radius;
  auto miss = [&](OdGePoint2d p) { return std::abs(p.distanceTo(center) - touchingRadius); };
  return miss(origin + spoke) <= miss(origin - spoke) ? origin + spoke : origin - spoke;
}

std::optional<FlatCurve> flatCurveOf(const OdDbEntity& entity) {
  const auto* curve = dynamic_cast<const OdDbCurve*>(&entity);
  const OdGeCurve3dPtr geometry = curve ? curve->getGeCurve() : nullptr;
  const OdGeVector3d normal = ucsNormalVector();
  if (const auto* line = dynamic_cast<const OdGeLinearEnt3d*>(geometry.get())) {
    const OdGeVector3d direction = line->direction();
    if (direction.isZeroLength() || !isLevel(line->pointOnLine(), line->firstDeriv(0), normal)) return {};
    return FlatCurve{kvdbWcs2Ucs(line->pointOnLine()).convert2d(), kvdbWcs2Ucs(direction).convert2d(), 0};
  }
  if (const auto* round = dynamic_cast<const OdGeCircArc3d*>(geometry.get())) {
    if (!round->normal().isParallelTo(normal, directionTolerance)) return {};
    return FlatCurve{kvdbWcs2Ucs(round->center()).convert2d(), {}, round->radius()};
  }
  return {};
}

namespace {

// A condition for the circle (x, y, r), linear in x, y, r and q = x² + y² - r².
struct Condition {
  double factor[4];
  double value;
};

Condition conditionOf(const CirclePick& pick, double side) {
  const bool through = pick.how == CirclePick::kThrough;
  if (pick.how == CirclePick::kPerpendicular) side = 0;
  if (!through && pick.curve.isLine()) {
    const OdGeVector2d n = pick.curve.direction.perpVector();
    return {{n.x, n.y, -side, 0}, n.dotProduct(pick.curve.origin.asVector())};
  }
  const OdGeVector2d c = (through ? pick.point : pick.curve.origin).asVector();
  const double radius = through ? 0 : pick.curve.radius;
  return {{-2 * c.x, -2 * c.y, -2 * side * radius, 1}, radius * radius - c.lengthSqrd()};
}

// Solves the equations; the solutions are start + t · slope. Returns false if they are linearly dependent.
bool solve(Condition (&rows)[3], double (&start)[4], double (&slope)[4]) {
  int pivots[3], free = 6;
  for (int i = 0; i < 3; ++i) {
    int row = i, column = 0;
    for (int r = i; r < 3; ++r) {
      for (int c = 0; c < 4; ++c) {
        if (std::abs(rows[r].factor[c]) > std::abs(rows[row].factor[column])) {
          row = r;
          column = c;
        }
      }
    }
    if (std::abs(rows[row].factor[column]) < 1e-11) return false;
    std::swap(rows[i], rows[row]);
    pivots[i] = column;
    free -= column;
    const double pivot = rows[i].factor[column];
    for (double& f : rows[i].factor) f /= pivot;
    rows[i].value /= pivot;
    for (int r = 0; r < 3; ++r) {
      if (r == i) continue;
      const double times = rows[r].factor[column];
      for (int c = 0; c < 4; ++c) rows[r].factor[c] -= times * rows[i].factor[c];
      rows[r].factor[column] = 0;
      rows[r].value -= times * rows[i].value;
    }
  }
  start[free] = 0;
  slope[free] = 1;
  for (int i = 0; i < 3; ++i) {
    start[pivots[i]] = rows[i].value;
    slope[pivots[i]] = -rows[i].factor[free];
  }
  return true;
}

OdGeDoubleArray roots(double a, double b, double c, double slack) {
  if (std::abs(a) < 1e-12) return std::abs(b) < 1e-12 ? OdGeDoubleArray{} : OdGeDoubleArray{-c / b};
  const double inside = b * b - 4 * a * c;
  if (inside < -slack * (b * b + std::abs(4 * a * c))) return {};
  const double sum = -(b + std::copysign(std::sqrt(std::max(inside, 0.0)), b)) / 2;
  if (sum == 0) return {0.0};
  return {sum / a, c / sum};
}

double distanceFromPicks(const FlatCircle& circle, const CirclePick (&picks)[3]) {
  double distance = 0;
  for (const CirclePick& pick : picks) {
    if (pick.how == CirclePick::kTangent) {
      distance += pick.curve.touch(circle.center, circle.radius).distanceTo(pick.point);
    }
  }
  return distance;
}

}  // namespace

std::optional<FlatCircle> circleMeeting(const CirclePick (&picks)[3]) {
  // Translate and scale to the unit size, so that one tolerance fits all equations.
  const OdGeVector2d shift = picks[0].point.asVector();
  double size = 0;
  for (const CirclePick& pick : picks)
    size = std::max({size, (pick.point - shift).asVector().length(), pick.curve.radius});
  if (size == 0) return {};
  const double slack = pointToleranceAt(kvdbUcs2Wcs(picks[0].point)) / size;
  CirclePick scaled[3];
  for (int i = 0; i < 3; ++i) {
    scaled[i] = picks[i];
    scaled[i].point = {(picks[i].point.x - shift.x) / size, (picks[i].point.y - shift.y) / size};
    scaled[i].curve.origin = {(picks[i].curve.origin.x - shift.x) / size, (picks[i].curve.origin.y - shift.y) / size};
    scaled[i].curve.radius /= size;
  }
  std::optional<FlatCircle> best;
  for (int signs = 0; signs < 8; ++signs) {
    Condition rows[3];
    for (int i = 0; i < 3; ++i) rows[i] = conditionOf(scaled[i], signs >> i & 1 ? -1 : 1);
    double v[4], w[4];
    if (!solve(rows, v, w)) continue;
    for (const double t :
         roots(w[0] * w[0] + w[1] * w[1] - w[2] * w[2], 2 * (v[0] * w[0] + v[1] * w[1] - v[2] * w[2]) - w[3],
               v[0] * v[0] + v[1] * v[1] - v[2] * v[2] - v[3], slack)) {
      const FlatCircle found{{v[0] + t * w[0], v[1] + t * w[1]}, v[2] + t * w[2]};
      if (found.radius < slack || found.radius > 1 / slack) continue;  // greater radii only result from rounding errors
      if (!best || distanceFromPicks(found, scaled) < distanceFromPicks(*best, scaled) - 1e-6) best = found;
    }
  }
  if (best) *best = {{best->center.x * size + shift.x, best->center.y * size + shift.y}, best->radius * size};
  return best;
}
