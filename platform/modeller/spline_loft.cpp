// Lofts whose faces are splines from outline to outline: closed ones, and those with given directions at their ends.
#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFill_CompatibleWires.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <GeomAPI_Interpolate.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_HArray1OfPnt.hxx>
#include <TopTools_SequenceOfShape.hxx>
#include <gp_Quaternion.hxx>

#include "modeller/model_body.h"

namespace {

using Row = std::vector<gp_Pnt>;
struct Directions {
  gp_Vec first, last;
};

// Closed spline through all points.
Handle(Geom_BSplineCurve) ringThrough(const Row& points, const std::vector<double>& at) {
  const size_t count = points.size();
  const auto step = [&](size_t i) { return at[i % count + 1] - at[i % count]; };
  const auto slope = [&](size_t i) { return gp_Vec(points[i % count], points[(i + 1) % count]) / step(i); };
  std::vector<gp_Vec> along(count, gp_Vec(0, 0, 0));
  for (int round = 0; round < 60; ++round) {  // each iteration at least halves the error
    for (size_t i = 0; i < count; ++i) {
      const size_t before = (i + count - 1) % count;
      const double back = step(i) / (step(before) + step(i)), on = 1 - back;
      along[i] = ((slope(before) * back + slope(i) * on) * 3 - along[before] * back - along[(i + 1) % count] * on) / 2;
    }
  }
  const int last = int(count) + 1;
  TColgp_Array1OfPnt poles(1, 2 * last);
  TColStd_Array1OfReal knots(1, last);
  TColStd_Array1OfInteger times(1, last);
  poles(1) = poles(2 * last) = points[0];
  for (int i = 1; i <= last; ++i) {
    const size_t here = size_t(i - 1) % count, before = (here + count - 1) % count;
    knots(i) = at[size_t(i - 1)];
    times(i) = i == 1 || i == last ? 4 : 2;
    if (i > 1) poles(2 * i - 1) = points[here].Translated(along[here] * (-step(before) / 3));
    if (i < last) poles(2 * i) = points[here].Translated(along[here] * (step(here) / 3));
  }
  return new Geom_BSplineCurve(poles, knots, times, 3);
}

Handle(Geom_BSplineCurve)
    splineThrough(const Row& points, const std::vector<double>& at, const Directions* ends = nullptr) {
  Handle(TColgp_HArray1OfPnt) all = new TColgp_HArray1OfPnt(1, int(points.size()));
  Handle(TColStd_HArray1OfReal) parameters = new TColStd_HArray1OfReal(1, int(at.size()));
  for (size_t i = 0; i < points.size(); ++i) all->SetValue(int(i) + 1, points[i]);
  for (size_t i = 0; i < at.size(); ++i) parameters->SetValue(int(i) + 1, at[i]);
  GeomAPI_Interpolate spline(all, parameters, false, 1e-12);
  if (ends) spline.Load(ends->first, ends->last, false);
  spline.Perform();
  if (!spline.IsDone()) throw Standard_Failure("no spline");
  return spline.Curve();
}

// One edge of each outline as a row of points, and the directions in which the surface leaves the first and the last
// row.
struct Strip {
  std::vector<Row> rows;
  std::vector<Directions> leaving;  // by point of a row; empty if the surface is closed
};

// Interpolates corresponding points of all rows by splines, then these splines' control points across.
Handle(Geom_BSplineSurface) surfaceOf(const Strip& strip, const std::vector<double>& at, bool isRing) {
  const size_t count = strip.rows[0].size();
  const bool isClosed = strip.leaving.empty();
  std::vector<Handle(Geom_BSplineCurve)> along;
  for (size_t i = 0; i < count; ++i) {
    Row behind;
    for (const Row& row : strip.rows) behind.push_back(row[i]);
    along.push_back(isClosed ? ringThrough(behind, at) : splineThrough(behind, at, &strip.leaving[i]));
  }
  std::vector<double> across;
  for (size_t i = 0; i < count + isRing; ++i) across.push_back(double(i));
  std::vector<Handle(Geom_BSplineCurve)> rows;
  for (int pole = 1; pole <= along[0]->NbPoles(); ++pole) {
    Row beside;
    for (const auto& curve : along) beside.push_back(curve->Pole(pole));
    rows.push_back(isRing ? ringThrough(beside, across) : splineThrough(beside, across));
  }
  const Handle(Geom_BSplineCurve)& u = rows[0];
  const Handle(Geom_BSplineCurve)& v = along[0];
  TColgp_Array2OfPnt poles(1, u->NbPoles(), 1, v->NbPoles());
  for (int i = 1; i <= u->NbPoles(); ++i)
    for (int k = 1; k <= v->NbPoles(); ++k) poles(i, k) = rows[size_t(k) - 1]->Pole(i);
  return new Geom_BSplineSurface(poles, u->Knots(), v->Knots(), u->Multiplicities(), v->Multiplicities(), u->Degree(),
                                 v->Degree());
}

struct Spot {
  gp_Pnt point;
  gp_Vec along;
};
using Edge = std::vector<Spot>;
using Outline = std::vector<Edge>;

std::vector<TopoDS_Edge> edgesOf(const TopoDS_Shape& outline) {
  std::vector<TopoDS_Edge> edges;
  for (BRepTools_WireExplorer walk(TopoDS::Wire(outline)); walk.More(); walk.Next()) edges.push_back(walk.Current());
  return edges;
}

bool isStraight(const TopoDS_Edge& edge) { return BRepAdaptor_Curve(edge).GetType() == GeomAbs_Line; }

Edge sampled(const TopoDS_Edge& edge, int count) {
  const BRepAdaptor_Curve curve(edge);
  const bool isReversed = edge.Orientation() == TopAbs_REVERSED;
  const double from = curve.FirstParameter(), until = curve.LastParameter();
  Edge spots;
  for (int i = 0; i <= count; ++i) {
    Spot spot;
    curve.D1(from + (until - from) * (isReversed ? count - i : i) / count, spot.point, spot.along);
    spot.along = spot.along.Normalized() * (isReversed ? -1 : 1);
    spots.push_back(spot);
  }
  return spots;
}

gp_XYZ middleOf(const Outline& outline) {
  gp_XYZ sum;
  double count = 0;
  for (const Edge& edge : outline)
    for (size_t i = 1; i < edge.size(); ++i, ++count) sum += edge[i].point.XYZ();
  return sum / count;
}
gp_Vec normalOf(const Outline& outline) {  // the outline runs counter-clockwise about it
  const gp_XYZ middle = middleOf(outline);
  gp_XYZ sum;
  for (const Edge& edge : outline)
    for (size_t i = 1; i < edge.size(); ++i)
      sum += (edge[i - 1].point.XYZ() - middle).Crossed(edge[i].point.XYZ() - middle);
  return sum;
}

void reverse(Outline& outline) {
  std::ranges::reverse(outline);
  for (Edge& edge : outline) {
    std::ranges::reverse(edge);
    for (Spot& spot : edge) spot.along.Reverse();
  }
}
void beginLater(Outline& outline) {  // moves the start by one edge, or by one point if there is only one edge
  if (outline.size() > 1) return void(std::ranges::rotate(outline, outline.begin() + 1));
  Edge& edge = outline[0];
  edge.erase(edge.begin());
  edge.push_back(edge.front());
}

// Gives a closed outline the start and direction that match the previous outline, seen along the line between both.
void follow(const Outline& before, Outline& outline) {
  const gp_XYZ from = middleOf(before), to = middleOf(outline);
  const gp_Vec offset = to - from;
  gp_Vec was = normalOf(before), is = normalOf(outline);
  if (was.Magnitude() < 1e-12 || is.Magnitude() < 1e-12) return;
  if (was.Dot(offset) * is.Dot(offset) < 0) {
    reverse(outline);
    is.Reverse();
  }
  gp_Trsf turn;
  turn.SetRotation(gp_Quaternion(was, is));
  const auto distance = [&] {
    double sum = 0;
    for (size_t k = 0; k < outline.size(); ++k) {
      for (size_t i = 0; i < outline[k].size(); ++i) {
        const gp_Vec there = gp_Vec(before[k][i].point.XYZ() - from).Transformed(turn);
        sum += (there.XYZ() - (outline[k][i].point.XYZ() - to)).SquareModulus();
      }
    }
    return sum;
  };
  Outline best = outline;
  double least = distance();
  const size_t tries = outline.size() > 1 ? outline.size() : outline[0].size() - 1;
  for (size_t i = 1; i < tries; ++i) {
    beginLater(outline);
    if (const double now = distance(); now < least * (1 - 1e-9)) {
      least = now;
      best = outline;
    }
  }
  outline = best;
}

// By edge and point: the direction in which the surface leaves an outline. Adjacent edges agree at their common vertex.
std::vector<std::vector<gp_Vec>> leaving(const Outline& outline, const LoftEnd& end, bool isClosed) {
  const gp_Vec normal = kernelVector(end.normal);
  const double side = normalOf(outline).Dot(normal) > 0 ? 1 : -1;
  const auto outOf = [&](const gp_Vec& along) { return along.Crossed(normal) * side; };
  std::vector<std::vector<gp_Vec>> all(outline.size());
  for (size_t k = 0; k < outline.size(); ++k) {
    const Edge& own = outline[k];
    // Component along the edge, at the vertex shared with the adjacent one.
    const auto slant = [&](const gp_Vec& here, const gp_Vec& beside) {
      const gp_Vec one = outOf(here), other = outOf(beside);
      return (one + other).Dot(here) / std::max(1 + one.Dot(other), 0.1);
    };
    const Edge &before = outline[(k + outline.size() - 1) % outline.size()], &next = outline[(k + 1) % outline.size()];
    const double atStart = slant(own.front().along, before.back().along),
                 atEnd = slant(own.back().along, next.front().along);
    for (size_t i = 0; i < own.size(); ++i) {
      const double part = double(i) / double(own.size() - 1);
      const gp_Vec out = outOf(own[i].along) + own[i].along * (atStart * (1 - part) + atEnd * part);
      all[k].push_back((isClosed ? out * std::cos(end.angle) + normal * std::sin(end.angle) : normal) * end.reach);
    }
  }
  return all;
}

TopoDS_Shape cap(const std::vector<Handle(Geom_BSplineSurface)>& surfaces, bool isLast) {
  BRepBuilderAPI_MakeWire outline;
  for (const auto& surface : surfaces) {
    double u1, u2, v1, v2;
    surface->Bounds(u1, u2, v1, v2);
    outline.Add(BRepBuilderAPI_MakeEdge(surface->VIso(isLast ? v2 : v1)).Edge());
  }
  BRepBuilderAPI_MakeFace face(outline.Wire(), true);
  if (!face.IsDone()) throw Standard_Failure("no end");
  return face.Shape();
}

}  // namespace

std::vector<TopoDS_Shape> splineLoft(const std::vector<TopoDS_Wire>& outlines, const LoftEnd* first,
                                     const LoftEnd* last, bool isSolid) {
  const bool isClosed = BRep_Tool::IsClosed(outlines.at(0)), isRound = !first;
  std::vector<std::vector<TopoDS_Edge>> edges;
  for (const TopoDS_Wire& outline : outlines) edges.push_back(edgesOf(outline));
  const auto differ = [&] {
    return std::ranges::any_of(edges, [&](const auto& some) { return some.size() != edges[0].size(); });
  };
  if (differ()) {
    TopTools_SequenceOfShape wires;
    for (const TopoDS_Wire& outline : outlines) wires.Append(outline);
    BRepFill_CompatibleWires matched(wires);
    matched.SetPercent(0.1);
    matched.Perform();
    edges.clear();
    for (const TopoDS_Shape& wire : matched.Shape()) edges.push_back(edgesOf(wire));
    if (!matched.IsDone() || differ()) throw Standard_Failure("the outlines don't match");
  }
  const bool isPolygon =
      std::ranges::all_of(edges, [](const auto& some) { return std::ranges::all_of(some, isStraight); });
  std::vector<Outline> all;
  for (const auto& some : edges) {
    Outline outline;
    for (const TopoDS_Edge& edge : some) outline.push_back(sampled(edge, isPolygon ? 1 : 48));
    if (isClosed && !all.empty()) follow(all.back(), outline);
    all.push_back(std::move(outline));
  }

  const size_t strips = all[0].size();
  const bool isRing = strips == 1 && isClosed;
  std::vector<double> at{0};
  for (size_t i = 1; i < all.size() + isRound; ++i) {
    double sum = 0, count = 0;
    const Outline &one = all[i - 1], &other = all[i % all.size()];
    for (size_t k = 0; k < strips; ++k)
      for (size_t p = 0; p < one[k].size(); ++p, ++count) sum += one[k][p].point.Distance(other[k][p].point);
    at.push_back(at.back() + std::max(sum / count, 1e-9));
  }
  std::vector<std::vector<gp_Vec>> starts, ends;
  if (!isRound) {
    starts = leaving(all.front(), *first, isClosed);
    ends = leaving(all.back(), *last, isClosed);
  }
  std::vector<Handle(Geom_BSplineSurface)> surfaces;
  std::vector<TopoDS_Shape> faces;
  for (size_t k = 0; k < strips; ++k) {
    Strip strip;
    const size_t count = all[0][k].size() - isRing;
    for (const Outline& outline : all) {
      Row& row = strip.rows.emplace_back();
      for (size_t i = 0; i < count; ++i) row.push_back(outline[k][i].point);
    }
    for (size_t i = 0; !isRound && i < count; ++i) strip.leaving.push_back({starts[k][i], -ends[k][i]});
    surfaces.push_back(surfaceOf(strip, at, isRing));
    double u1, u2, v1, v2;
    surfaces.back()->Bounds(u1, u2, v1, v2);
    // A closed loft is split at its outlines: each part gets its own surface.
    const std::vector<double> parts = isRound ? at : std::vector{v1, v2};
    for (size_t i = 1; i < parts.size(); ++i) {
      const auto piece = Handle(Geom_BSplineSurface)::DownCast(surfaces.back()->Copy());
      piece->Segment(u1, u2, parts[i - 1], parts[i]);
      faces.push_back(BRepBuilderAPI_MakeFace(piece, 1e-7).Face());
    }
  }
  if (isRound) return faces;
  // Reject a surface that extends beyond its ends: it would intersect itself.
  for (const auto& [end, outline] : {std::pair(first, &all.front()), std::pair(last, &all.back())}) {
    const gp_Vec normal = kernelVector(end->normal);
    for (const auto& surface : surfaces) {
      double u1, u2, v1, v2;
      surface->Bounds(u1, u2, v1, v2);
      constexpr int tries = 24;
      for (int i = 0; i <= tries * tries; ++i) {
        const gp_Pnt point = surface->Value(u1 + (u2 - u1) * (i % tries) / tries, v1 + (v2 - v1) * (i / tries) / tries);
        if (gp_Vec((*outline)[0][0].point, point).Dot(normal) < -1e-6 * at.back())
          throw Standard_Failure("it swings too far");
      }
    }
  }
  if (isSolid) {
    faces.push_back(cap(surfaces, false));
    faces.push_back(cap(surfaces, true));
  }
  return faces;
}
