// Computes the cavity of a hollow loft with walls inside, or the outer skin of one with walls outside. The offset sides
// meet at such small angles that the kernel can't intersect them. So this searches points on their common edges and
// interpolates new sides through them.
#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <math_Gauss.hxx>

#include "modeller/shapes.h"

namespace {

// Builds the new solid in three passes. First the faces that aren't flat become a closed chain of
// Side objects, each found through the edge it shares with the one before. Then meet() searches a
// row of corners for each pair of neighbours, from one end plane to the other. Finally, each side
// gets a grid of points between its two rows of corners, and the surfaces through these grids are
// sewn together with two flat ends. Neighbours use the same stored corners, so their borders
// agree. Searches that fail throw Standard_Failure.
struct Place {
  double across, along;
};

// A side of the loft, offset by the wall thickness. `across` runs from the previous side (0) to the next one (1),
// `along` from one flat end to the other. The surface is extrapolated beyond these.
class Side {
 public:
  // Works out how the surface's u and v relate to `across` and `along` from the borders on which
  // the four edges lie. `before` holds the edge shared with the previous side and is empty for the
  // first side.
  Side(const TopoDS_Shape& shape, const TopoDS_Shape& firstEnd, const std::vector<TopoDS_Shape>& before, double offset)
      : face(TopoDS::Face(shape)), surface_(BRep_Tool::Surface(face)), offset_(offset) {
    const GeomAbs_SurfaceType kind = BRepAdaptor_Surface(face, false).GetType();
    if (kind != GeomAbs_BSplineSurface && kind != GeomAbs_SurfaceOfExtrusion)
      throw Standard_Failure("no side of a loft");
    BRepTools::UVBounds(face, low_[0], high_[0], low_[1], high_[1]);
    // at() takes its normal from the surface, which points into the body on a reversed face, so
    // the sign has to turn there.
    if (face.Orientation() == TopAbs_REVERSED) offset_ = -offset_;
    const std::vector<TopoDS_Shape> edges = pieces(face, TopAbs_EDGE), ends = pieces(firstEnd, TopAbs_EDGE);
    size_t found = 0;
    for (const TopoDS_Shape& edge : edges) {
      const auto [axis, isHigh] = borderAt(edge);
      if (isOneOf(edge, ends)) {
        along_ = axis;
        isAlongTurned_ = isHigh;
        ++found;
      }
    }
    if (found != 1 || edges.size() != 4) throw Standard_Failure("no side of a loft");
    for (const TopoDS_Shape& edge : edges) {
      const auto [axis, isHigh] = borderAt(edge);
      if (axis == along_) continue;
      // The first side has no previous one, so its edge at the low border takes that role. This
      // fixes the direction in which the whole chain runs.
      if (before.empty() ? !isHigh : isOneOf(edge, before)) {
        isAcrossTurned_ = isHigh;
      } else {
        next = edge;
      }
    }
    if (next.IsNull()) throw Standard_Failure("no side of a loft");
    // Approximate lengths through the middle of the side, each measured over one half and doubled.
    // at() uses the axis and the turns found above, so this can't move up.
    size_ = {at({0, 0.5}).Distance(at({0.5, 0.5})) * 2, at({0.5, 0}).Distance(at({0.5, 0.5})) * 2};
    if (std::min(size_.across, size_.along) < 1e-6) throw Standard_Failure("a side that ends in a point");
  }

  // Places outside 0 to 1 are fine, as std::lerp continues past the bounds. With bounds 0 and 10,
  // a turned `along` of 0.2 becomes 8 and one of -0.1 becomes 11.
  gp_Pnt at(const Place& place) const {
    double values[2];
    const double parts[2] = {isAlongTurned_ ? 1 - place.along : place.along,
                             isAcrossTurned_ ? 1 - place.across : place.across};
    for (const int axis : {0, 1}) values[axis] = std::lerp(low_[axis], high_[axis], parts[axis == along_ ? 0 : 1]);
    gp_Pnt point;
    gp_Vec u, v;
    surface_->D1(values[0], values[1], point, u, v);
    const gp_Vec out = u.Crossed(v);
    if (out.Magnitude() < 1e-12) throw Standard_Failure("a side that ends in a point");
    return point.Translated(out.Normalized() * offset_);
  }
  const Place& size() const { return size_; }
  // Grid steps in one direction, eight per knot within limits: 2 knots give 16 and so 24, 5 give
  // 40, 20 give 160 and so 120.
  int steps(bool isAlong) const {
    const auto spline = Handle(Geom_BSplineSurface)::DownCast(surface_);
    if (spline.IsNull()) return 32;
    const bool isV = (along_ == 1) == isAlong;
    return std::clamp(8 * (isV ? spline->NbVKnots() : spline->NbUKnots()), 24, 120);
  }

  const TopoDS_Face face;
  TopoDS_Shape next;  // the edge shared with the next side

 private:
  // Returns the axis that stays constant along the edge, and whether it does so at the upper
  // bound. The two points compared keep away from the edge's ends, since an end lies in a corner
  // and thus on two borders.
  std::pair<int, bool> borderAt(const TopoDS_Shape& edge) const {
    double from, until;
    const Handle(Geom2d_Curve) line = BRep_Tool::CurveOnSurface(TopoDS::Edge(edge), face, from, until);
    if (line.IsNull()) throw Standard_Failure("an edge without a place on its face");
    const gp_Pnt2d a = line->Value(std::lerp(from, until, 0.1)), b = line->Value(std::lerp(from, until, 0.9));
    for (const int axis : {0, 1}) {
      const double near = 1e-6 * (high_[axis] - low_[axis]);
      for (const bool isHigh : {false, true}) {
        const double border = isHigh ? high_[axis] : low_[axis];
        if (std::abs(a.Coord(axis + 1) - border) < near && std::abs(b.Coord(axis + 1) - border) < near)
          return {axis, isHigh};
      }
    }
    throw Standard_Failure("no side of a loft");
  }

  const Handle(Geom_Surface) surface_;
  double offset_, low_[2], high_[2];
  int along_ = 1;
  bool isAlongTurned_ = false, isAcrossTurned_ = false;
  Place size_{};
};

struct Corner {
  Place before, after;  // positions on the previous and the next side
  gp_Pnt at;
};

// Newton's method for a point on both sides that also fulfils `condition`. If the sides are tangent, it takes the
// nearest of all solutions.
template <class Condition>
Corner meet(const Side& one, const Side& other, double along, const Condition& condition) {
  // The search starts on the edge the sides shared before the offset: `across` is 1 on the first
  // and 0 on the second.
  std::array<double, 4> x{1, along, 0, along};
  const std::array<double, 4> sizes{one.size().across, one.size().along, other.size().across, other.size().along};
  const auto misses = [&](const std::array<double, 4>& y) {
    const gp_Pnt a = one.at({y[0], y[1]}), b = other.at({y[2], y[3]});
    // `condition` has to return a length like the three coordinates, because one limit applies to
    // all four.
    return std::array<double, 4>{a.X() - b.X(), a.Y() - b.Y(), a.Z() - b.Z(), condition(Place{y[0], y[1]}, a)};
  };
  for (int round = 0; round < 30; ++round) {
    const std::array<double, 4> now = misses(x);
    if (std::ranges::all_of(now, [](double miss) { return std::abs(miss) < 1e-9; })) break;
    math_Matrix slopes(1, 4, 1, 4);
    for (size_t i = 0; i < 4; ++i) {
      const double step = 1e-4;
      std::array<double, 4> y = x;
      // Steps and corrections are lengths, divided by the size to get a part of the side: 1e-4 on
      // a side 200 long is 5e-7. This keeps the slopes comparable on long, narrow sides.
      y[i] += step / sizes[i];
      const std::array<double, 4> there = misses(y);
      for (size_t k = 0; k < 4; ++k) slopes(int(k) + 1, int(i) + 1) = (there[k] - now[k]) / step;
    }
    math_Matrix sums = slopes.Transposed() * slopes;
    math_Vector goal(1, 4), correction(1, 4);
    for (int i = 1; i <= 4; ++i) {
      // Tangent sides make the equations nearly dependent. This small addition keeps the matrix
      // solvable and favours short corrections.
      sums(i, i) += 1e-9;
      goal(i) = 0;
      for (int k = 1; k <= 4; ++k) goal(i) -= slopes(k, i) * now[size_t(k) - 1];
    }
    const math_Gauss solution(sums);
    if (!solution.IsDone()) throw Standard_Failure("the sides don't meet");
    solution.Solve(goal, correction);
    for (size_t i = 0; i < 4; ++i) x[i] += correction(int(i) + 1) / sizes[i];
  }
  const gp_Pnt a = one.at({x[0], x[1]}), b = other.at({x[2], x[3]});
  // The negated comparison also rejects NaN, which `>=` would let through.
  if (!(a.Distance(b) < 1e-6)) throw Standard_Failure("the sides don't meet");
  return {{x[0], x[1]}, {x[2], x[3]}, gp_Pnt((a.XYZ() + b.XYZ()) / 2)};
}

// Signed: positive on the side to which the plane's direction points. For the end planes of
// loftCavity() that is away from the body.
double heightOver(const gp_Pln& plane, const gp_Pnt& point) {
  return gp_Vec(plane.Location(), point).Dot(plane.Axis().Direction());
}

// The `along` position at which a line along the side reaches a plane.
double reaches(const Side& side, Place from, const gp_Pln& plane) {
  for (int round = 0; round < 30; ++round) {
    const double miss = heightOver(plane, side.at(from));
    if (std::abs(miss) < 1e-10) return from.along;
    const double step = 1e-4 / side.size().along;
    const double slope = (heightOver(plane, side.at({from.across, from.along + step})) - miss) / step;
    // Gives up if the height changes by less than 1e-7 over a length of 1e-4, a slope below 1 in
    // 1000. Dividing by it would throw the position far off.
    if (std::abs(slope) * step < 1e-7) break;
    from.along -= miss / slope;
  }
  throw Standard_Failure("a side doesn't reach the end");
}

}  // namespace

TopoDS_Shape loftCavity(const TopoDS_Shape& body, const std::vector<TopoDS_Shape>& openFaces, double offset) {
  std::vector<TopoDS_Shape> flat, round;
  for (const TopoDS_Shape& face : pieces(body, TopAbs_FACE)) (planeOf(face).IsNull() ? round : flat).push_back(face);
  if (flat.size() != 2 || round.size() < 2) throw Standard_Failure("no loft");
  std::vector<gp_Pln> ends;
  for (const TopoDS_Shape& face : flat) {
    // An open face keeps its plane, so the result ends flush with it. Other ends move with the
    // walls: an offset of -2 shifts them 2 inwards.
    const double beyond = isOneOf(face, openFaces) ? 0 : offset;
    ends.emplace_back(planeOf(face)->Location().Translated(outwards(face) * beyond), outwards(face));
  }

  std::vector<Side> sides{Side(round[0], flat[0], {}, offset)};
  while (sides.size() < round.size()) {
    // This reference points into `sides` and is invalid once emplace_back() reallocates. The edge
    // is copied into a vector before that happens.
    const TopoDS_Shape& edge = sides.back().next;
    const auto isNext = [&](const TopoDS_Shape& face) {
      return !face.IsSame(sides.back().face) && isOneOf(edge, pieces(face, TopAbs_EDGE));
    };
    const auto found = std::ranges::find_if(round, isNext);
    // Returning to the first side while faces are left over means that they don't form a single
    // ring.
    if (found == round.end() || found->IsSame(round[0])) throw Standard_Failure("no loft");
    sides.emplace_back(*found, flat[0], std::vector{edge}, offset);
  }

  int alongSteps = 0;
  // All sides need the same number of rows, because row k of one side shares its corner with row k
  // of the next.
  for (const Side& side : sides) alongSteps = std::max(alongSteps, side.steps(true));
  std::vector<std::vector<Corner>> corners;  // by side: its corners with the next side
  for (size_t i = 0; i < sides.size(); ++i) {
    const Side &one = sides[i], &other = sides[(i + 1) % sides.size()];
    const auto atEnd = [&](size_t end) {
      return meet(one, other, double(end), [&](const Place&, const gp_Pnt& at) { return heightOver(ends[end], at); });
    };
    const Corner first = atEnd(0), last = atEnd(1);
    corners.push_back({first});
    for (int k = 1; k < alongSteps; ++k) {
      // Spaces the rows evenly on `one`: from 0.1 to 0.9 in 32 steps, k = 8 gives 0.3.
      const double along = std::lerp(first.before.along, last.before.along, double(k) / alongSteps);
      const auto miss = [&](const Place& place, const gp_Pnt&) { return (place.along - along) * one.size().along; };
      corners.back().push_back(meet(one, other, along, miss));
    }
    corners.back().push_back(last);
  }

  std::vector<TopoDS_Shape> skin;
  BRepBuilderAPI_MakeWire outlines[2];
  for (size_t i = 0; i < sides.size(); ++i) {
    const Side& side = sides[i];
    // The size is added first because size_t can't go below zero: with 4 sides, i = 0 gives 3.
    const std::vector<Corner>&before = corners[(i + sides.size() - 1) % sides.size()], &after = corners[i];
    const int steps = side.steps(false);
    TColgp_Array2OfPnt points(1, steps + 1, 1, alongSteps + 1);
    for (int s = 0; s <= steps; ++s) {
      const double part = double(s) / steps;
      const auto between = [&](size_t k) {
        const Place &from = before[k].after, &until = after[k].before;
        // Corners at 0.6 and 0.4, for example, have passed each other, so nothing of the side is
        // left between them.
        if (from.across > until.across) throw Standard_Failure("a side vanishes");
        return Place{std::lerp(from.across, until.across, part), std::lerp(from.along, until.along, part)};
      };
      const Place low = between(0), high = between(size_t(alongSteps));
      // A straight line in `across` and `along` between two corners needn't stay in the end plane.
      // The outer rows are therefore shifted onto it and the others take a share: shifts of 0.02
      // and -0.01 give 0.005 halfway.
      const double first = reaches(side, low, ends[0]) - low.along, last = reaches(side, high, ends[1]) - high.along;
      for (int k = 0; k <= alongSteps; ++k) {
        Place place = between(size_t(k));
        place.along += std::lerp(first, last, double(k) / alongSteps);
        // Border columns take the stored corners instead of computing them again, so both
        // neighbours pass through identical points.
        points(s + 1, k + 1) = s == 0 ? before[size_t(k)].at : s == steps ? after[size_t(k)].at : side.at(place);
      }
    }
    GeomAPI_PointsToBSplineSurface through;
    // Uniform parameters don't depend on the distances within a grid, so the common border gets
    // the same ones on both neighbours.
    through.Interpolate(points, Approx_IsoParametric);
    if (!through.IsDone()) throw Standard_Failure("no surface");
    const Handle(Geom_BSplineSurface) surface = through.Surface();
    double u1, u2, v1, v2;
    surface->Bounds(u1, u2, v1, v2);
    skin.push_back(BRepBuilderAPI_MakeFace(surface, 1e-7).Face());
    // The first index of `points` is u and runs across, so a curve of constant v follows an end.
    // Edges are added in the order of the sides because the wire connects each new one to those it
    // has.
    outlines[0].Add(BRepBuilderAPI_MakeEdge(surface->VIso(v1)));
    outlines[1].Add(BRepBuilderAPI_MakeEdge(surface->VIso(v2)));
  }
  for (const size_t end : {0, 1}) {
    if (!outlines[end].IsDone()) throw Standard_Failure("no end");
    BRepBuilderAPI_MakeFace face(ends[end], outlines[end].Wire());
    skin.push_back(face.Shape());
  }
  const TopoDS_Shape made = sewn(skin, true);
  if (made.ShapeType() != TopAbs_SOLID) throw Standard_Failure("the sides don't meet");
  return requireNoSelfIntersection(made);
}
