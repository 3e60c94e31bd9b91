#include "solids/planar_area.h"

#include "geometry/arc2d.h"
#include "geometry/hatch_builder.h"
#include "geometry/linear2d.h"
#include "geometry/nurbs2d.h"

namespace {

OdGePoint2d startOf(const OdGeCurve2d& edge) { return edge.evalPoint(edge.getInterval().lowerBound()); }
OdGePoint2d endOf(const OdGeCurve2d& edge) { return edge.evalPoint(edge.getInterval().upperBound()); }

// Merges two consecutive edges on the same line or circle; null if they aren't.
OdGeCurve2dPtr joined(const OdGeCurve2d& a, const OdGeCurve2d& b, double weld) {
  if (a.type() == OdGeType::lineSeg && b.type() == OdGeType::lineSeg) {
    const OdGeLineSeg2d whole(startOf(a), endOf(b));
    const bool isStraight = a.firstDeriv(0).dotProduct(b.firstDeriv(0)) > 0 && whole.distanceTo(endOf(a)) <= weld;
    return isStraight ? whole.copy() : nullptr;
  }
  if (a.type() != OdGeType::circArc || b.type() != OdGeType::circArc) return nullptr;
  const auto &arc = static_cast<const OdGeCircArc2d&>(a), &next = static_cast<const OdGeCircArc2d&>(b);
  const double sweep = arc.endAng() - arc.startAng() + next.endAng() - next.startAng();
  if (arc.isClockWise() != next.isClockWise() || std::abs(arc.radius() - next.radius()) > weld ||
      arc.center().distanceTo(next.center()) > weld || sweep > Oda2PI + 1e-9) {
    return nullptr;
  }
  auto whole = std::make_unique<OdGeCircArc2d>(arc);
  whole->setAngles(arc.startAng(), arc.startAng() + std::min(sweep, Oda2PI));
  return whole;
}

void joinEdges(PlanarArea::Loop& loop, double weld) {
  for (int i = 0; i < loop.length() && loop.length() > 1;) {
    const int next = (i + 1) % loop.length();
    if (OdGeCurve2dPtr whole = joined(*loop[i], *loop[next], weld)) {
      loop[i] = std::move(whole);
      loop.erase(loop.begin() + next);
      if (next == 0) break;
    } else {
      ++i;
    }
  }
}

}  // namespace

std::optional<PlanarArea> combined(std::vector<PlanarArea> areas, AreaOperation operation, double slack) {
  OdGeHatchBuilder builder(true);
  builder.setSlack(slack);
  std::vector<size_t> owners;  // by loop: index of its area
  for (size_t i = 0; i < areas.size(); ++i)
    for (PlanarArea::Loop& loop : areas[i].loops) {
      builder.addLoop(std::move(loop));
      owners.push_back(i);
    }
  if (!builder.evaluateHatch()) return std::nullopt;

  std::vector<bool> covers(areas.size());
  size_t count = 0;
  const auto cross = [&](int loop) {
    const size_t area = owners[size_t(loop)];
    covers[area] = !covers[area];
    count += covers[area] ? 1 : -1;
  };
  const auto isFilled = [&] {
    if (operation == AreaOperation::unite) return count > 0;
    return operation == AreaOperation::intersect ? count == areas.size() : count == 1 && covers[0];
  };
  PlanarArea result{builder.getFilled(cross, isFilled)};
  for (PlanarArea::Loop& loop : result.loops) joinEdges(loop, slack);
  return result;
}

static AreaMoments momentsOf(const PlanarArea::Loop& loop, OdGePoint2d from) {
  // Gauss quadrature with 8 points: exact for polynomials up to degree 15, and sufficient for arcs divided into parts.
  constexpr double places[] = {0.1834346424956498, 0.5255324099163290, 0.7966664774136267, 0.9602898564975363};
  constexpr double weights[] = {0.3626837833783620, 0.3137066458778873, 0.2223810344533745, 0.1012285362903763};
  constexpr int parts = 8;
  AreaMoments sum;
  if (loop.isEmpty()) return sum;
  // Measure from a point of the loop. Far from it, precision would be lost, and tiny gaps would matter.
  const OdGePoint2d near = startOf(*loop.first());
  for (const auto& edge : loop) {
    OdGeDoubleArray stops;
    if (edge->type() == OdGeType::nurbCurve) {
      stops = static_cast<const OdGeNurbCurve2d&>(*edge).knots().distinct();
    } else {
      stops = {edge->getInterval().lowerBound(), edge->getInterval().upperBound()};
    }
    const int perStop = edge->type() == OdGeType::lineSeg ? 1 : parts;
    for (int i = 0; i + 1 < stops.length(); ++i) {
      const double step = (stops[i + 1] - stops[i]) / perStop;
      for (int part = 0; part < perStop; ++part) {
        const double middle = stops[i] + step * (part + 0.5);
        for (int k = 0; k < 8; ++k) {
          OdGeVector2d d;
          const OdGeVector2d p = edge->evaluate(middle + (k % 2 ? 1 : -1) * places[k / 2] * step / 2, 1, &d) - near;
          const double dx = d.x * weights[k / 2] * step / 2, dy = d.y * weights[k / 2] * step / 2;
          sum.area += (p.x * dy - p.y * dx) / 2;
          sum.x += p.x * p.x / 2 * dy;
          sum.y -= p.y * p.y / 2 * dx;
          sum.xx += p.x * p.x * p.x / 3 * dy;
          sum.yy -= p.y * p.y * p.y / 3 * dx;
          sum.xy += p.x * p.x * p.y / 2 * dy;
        }
      }
    }
  }
  const OdGeVector2d to = near - from;
  sum.xx += to.x * (2 * sum.x + to.x * sum.area);
  sum.yy += to.y * (2 * sum.y + to.y * sum.area);
  sum.xy += to.x * sum.y + to.y * sum.x + to.x * to.y * sum.area;
  sum.x += to.x * sum.area;
  sum.y += to.y * sum.area;
  return sum;
}

AreaMoments momentsOf(const PlanarArea& area, OdGePoint2d from) {
  AreaMoments sum;
  for (const auto& loop : area.loops) {
    const AreaMoments one = momentsOf(loop, from);
    sum.area += one.area;
    sum.x += one.x;
    sum.y += one.y;
    sum.xx += one.xx;
    sum.yy += one.yy;
    sum.xy += one.xy;
  }
  return sum;
}
