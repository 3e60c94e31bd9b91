// Smooth lofts: each edge of the outlines creates one face, a natural spline from outline to outline. No other smooth
// curve through the same points bends less.
#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepFill_CompatibleWires.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <BSplCLib.hxx>
#include <GeomConvert.hxx>
#include <GeomConvert_ApproxCurve.hxx>
#include <GeomFill_Profiler.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TopTools_SequenceOfShape.hxx>
#include <TopoDS.hxx>

#include "modeller/model_body.h"

namespace {

// Converts an edge to a non-rational spline, so that adjacent edges continue along the same curves.
Handle(Geom_BSplineCurve) splineOf(const TopoDS_Edge& edge) {
  double from, until;
  const Handle(Geom_Curve) whole = BRep_Tool::Curve(edge, from, until);
  const Handle(Geom_Curve) curve = new Geom_TrimmedCurve(whole, from, until);
  Handle(Geom_BSplineCurve) spline = GeomConvert::CurveToBSplineCurve(curve);
  if (spline->IsPeriodic()) spline->SetNotPeriodic();
  if (spline->IsRational() || (spline->Degree() > 1 && spline->Continuity() < GeomAbs_C1)) {
    const GeomConvert_ApproxCurve smooth(curve, 1e-7, GeomAbs_C2, 16, 14);
    if (!smooth.HasResult()) throw Standard_Failure("no spline");
    spline = smooth.Curve();
  }
  if (edge.Orientation() == TopAbs_REVERSED) spline->Reverse();
  return spline;
}

// Control points of connected edges, one from each outline.
struct Rows {
  std::vector<std::vector<gp_Pnt>> poles, points;  // `points` are on the curve
  TColStd_Array1OfReal knots;
  TColStd_Array1OfInteger times;
  int degree;
};

Rows rowsOf(const std::vector<TopoDS_Edge>& edges) {
  GeomFill_Profiler alike;
  std::vector<std::vector<gp_Pnt>> points;
  for (const TopoDS_Edge& edge : edges) {
    const Handle(Geom_BSplineCurve) spline = splineOf(edge);
    alike.AddCurve(spline);
    points.emplace_back();
    constexpr int steps = 8;
    for (int i = 0; i < steps; ++i)
      points.back().push_back(
          spline->Value(std::lerp(spline->FirstParameter(), spline->LastParameter(), double(i) / steps)));
  }
  alike.Perform(1e-7);
  Rows rows{{}, std::move(points), {1, alike.NbKnots()}, {1, alike.NbKnots()}, alike.Degree()};
  alike.KnotsAndMults(rows.knots, rows.times);
  for (size_t i = 0; i < edges.size(); ++i) {
    TColgp_Array1OfPnt poles(1, alike.NbPoles());
    alike.Poles(int(i) + 1, poles);
    rows.poles.emplace_back(poles.begin(), poles.end());
  }
  return rows;
}

// The second derivative of a cubic through four rows, at the first of them.
gp_XYZ bendAt(const std::array<double, 4>& at, const std::array<gp_Pnt, 4>& points) {
  const auto slope = [&](size_t i) { return gp_Vec(points[i], points[i + 1]) / (at[i + 1] - at[i]); };
  const auto bend = [&](size_t i) { return (slope(i + 1) - slope(i)) * (2 / (at[i + 2] - at[i])); };
  // Parameter to which this second derivative belongs.
  const auto place = [&](size_t i) { return (at[i] + at[i + 1] + at[i + 2]) / 3; };
  return (bend(0) + (bend(1) - bend(0)) * ((at[0] - place(0)) / (place(1) - place(0)))).XYZ();
}

// The ends have zero curvature or, with hasBentEnds, the curvature of the nearest outlines.
Handle(Geom_BSplineSurface) surfaceThrough(const Rows& rows, const std::vector<double>& at, bool hasBentEnds) {
  const int count = int(at.size()), across = int(rows.poles[0].size());
  TColStd_Array1OfReal knots(1, count), flat(1, count + 6), parameters(1, count + 2);
  TColStd_Array1OfInteger times(1, count), orders(1, count + 2);
  TColgp_Array2OfPnt poles(1, across, 1, count + 2);
  times.Init(1);
  times(1) = times(count) = 4;
  for (int i = 1; i <= count; ++i) knots(i) = at[size_t(i) - 1];
  for (int i = 1; i <= count + 6; ++i) flat(i) = knots(std::clamp(i - 3, 1, count));
  // The second value and the last but one are the second derivatives at the ends.
  for (int i = 1; i <= count + 2; ++i) parameters(i) = knots(std::clamp(i - 1, 1, count));
  orders.Init(0);
  orders(2) = orders(count + 1) = 2;
  for (int i = 1; i <= across; ++i) {
    TColgp_Array1OfPnt values(1, count + 2);
    const auto point = [&](int row) { return rows.poles[size_t(row)][size_t(i) - 1]; };
    values(1) = point(0);
    values(count + 2) = point(count - 1);
    for (int k = 1; k < count - 1; ++k) values(k + 2) = point(k);
    const auto bend = [&](int end, int step) {
      const auto row = [&](int k) { return size_t(end + k * step); };
      return bendAt({at[row(0)], at[row(1)], at[row(2)], at[row(3)]},
                    {point(end), point(end + step), point(end + 2 * step), point(end + 3 * step)});
    };
    if (hasBentEnds) {
      values(2) = bend(0, 1);
      values(count + 1) = bend(count - 1, -1);
    }
    int problem = 0;
    BSplCLib::Interpolate(3, flat, parameters, orders, values, problem);
    if (problem) throw Standard_Failure("no spline");
    for (int k = 1; k <= count + 2; ++k) poles(i, k) = values(k);
  }
  return new Geom_BSplineSurface(poles, rows.knots, knots, rows.times, times, rows.degree, 3);
}

}  // namespace

LoftEdges matchedEdges(const std::vector<TopoDS_Wire>& outlines) {
  TopTools_SequenceOfShape wires;
  for (const TopoDS_Wire& outline : outlines) wires.Append(outline);
  BRepFill_CompatibleWires matched(wires);
  matched.SetPercent(0.1);
  matched.Perform();
  if (!matched.IsDone()) throw Standard_Failure("the outlines don't match");
  LoftEdges edges;
  for (const TopoDS_Shape& wire : matched.Shape()) {
    edges.emplace_back();
    for (BRepTools_WireExplorer walk(TopoDS::Wire(wire)); walk.More(); walk.Next())
      edges.back().push_back(walk.Current());
  }
  return edges;
}

std::vector<TopoDS_Shape> smoothLoft(const LoftEdges& edges, bool hasBentEnds, bool isSolid) {
  std::vector<Rows> all;
  for (size_t k = 0; k < edges[0].size(); ++k) {
    std::vector<TopoDS_Edge> beside;
    for (const auto& some : edges) {
      if (some.size() != edges[0].size()) throw Standard_Failure("the outlines don't match");
      beside.push_back(some[k]);
    }
    all.push_back(rowsOf(beside));
  }
  std::vector<double> at{0};
  for (size_t i = 1; i < edges.size(); ++i) {
    double sum = 0, count = 0;
    for (const Rows& rows : all)
      for (size_t p = 0; p < rows.points[i].size(); ++p, ++count)
        sum += rows.points[i - 1][p].Distance(rows.points[i][p]);
    at.push_back(at.back() + std::max(sum / count, 1e-6));
  }
  std::vector<Handle(Geom_BSplineSurface)> surfaces;
  std::vector<TopoDS_Shape> faces;
  for (const Rows& rows : all) {
    surfaces.push_back(surfaceThrough(rows, at, hasBentEnds));
    faces.push_back(BRepBuilderAPI_MakeFace(surfaces.back(), 1e-7).Face());
  }
  if (!isSolid) return faces;
  for (const bool isLast : {false, true}) {
    BRepBuilderAPI_MakeWire outline;
    for (const auto& surface : surfaces) outline.Add(BRepBuilderAPI_MakeEdge(surface->VIso(isLast ? at.back() : 0)));
    BRepBuilderAPI_MakeFace face(outline.Wire(), true);
    if (!face.IsDone()) throw Standard_Failure("no end");
    faces.push_back(face.Shape());
  }
  return faces;
}
