/*
 * Builds wires from drawing curves, and narrows or moves the outlines that extruded, revolved and
 * swept bodies need. wireOf splits curves at corners, turns them into edges and passes these to
 * chained, which joins them in sequence or else searches for matching ends. Tapers narrow an
 * outline by the height times the tangent of the draft: shrunk scales a circle, offsets smooth
 * spline outlines through parallelOf and leaves others to the kernel. leaningAroundCorners uses
 * the same offset for spline outlines with corners, and returns a null shape where it can't be
 * applied.
 */
#include <BRepAdaptor_Curve.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepBuilderAPI_MakeWire.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepFill.hxx>
#include <BRepGProp.hxx>
#include <BRepOffsetAPI_MakeOffset.hxx>
#include <BRepOffsetAPI_ThruSections.hxx>
#include <BRepTools.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <GProp_GProps.hxx>
#include <GeomConvert_ApproxCurve.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Line.hxx>
#include <Geom_OffsetCurve.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <Precision.hxx>
#include <ShapeAnalysis_FreeBounds.hxx>
#include <TopExp.hxx>
#include <TopTools_HSequenceOfShape.hxx>

#include <numeric>

#include "geometry/corners.h"
#include "modeller/shapes.h"

// Joins the consecutive edges of a polyline at common vertices, also where it returns to an earlier one. This avoids a
// search among all edges. Null if the edges aren't consecutive.
static TopoDS_Wire inOrder(const std::vector<TopoDS_Edge>& edges) {
  std::vector<gp_Pnt> ends;
  const double near = Precision::Confusion();
  for (const TopoDS_Edge& edge : edges) {
    const gp_Pnt from = BRep_Tool::Pnt(TopExp::FirstVertex(edge, true));
    if (ends.empty()) ends.push_back(from);
    if (edge.Orientation() != TopAbs_FORWARD || !from.IsEqual(ends.back(), near)) return {};
    ends.push_back(BRep_Tool::Pnt(TopExp::LastVertex(edge, true)));
  }
  // A single edge is excluded, so both its ends stay in the list. If it is a whole circle, the
  // search below still gives them the same vertex.
  const bool isClosed = edges.size() > 1 && ends.front().IsEqual(ends.back(), near);
  if (isClosed) ends.pop_back();
  std::vector<size_t> sorted(ends.size());
  std::iota(sorted.begin(), sorted.end(), 0);
  const auto slanting = [&](size_t i) {
    return ends[i].X() + 1.7 * ends[i].Y() + 2.3 * ends[i].Z();
  };  // sorts along an oblique direction, since many vertices may have equal coordinates
  std::ranges::sort(sorted, {}, slanting);
  std::vector<TopoDS_Vertex> corners(ends.size());
  for (size_t i = 0; i < sorted.size(); ++i) {
    const gp_Pnt& end = ends[sorted[i]];
    if (corners[sorted[i]].IsNull()) corners[sorted[i]] = BRepBuilderAPI_MakeVertex(end);
    // Points within the tolerance differ in this key by at most sqrt(1 + 1.7² + 2.3²) ≈ 3.03
    // tolerances, so a window of four misses no pair and keeps the comparisons few.
    for (size_t k = i + 1; k < sorted.size() && slanting(sorted[k]) - slanting(sorted[i]) <= 4 * near; ++k)
      if (end.IsEqual(ends[sorted[k]], near)) corners[sorted[k]] = corners[sorted[i]];
  }
  // Gives the last edge its end: a closed square has four corners, and corners[4] repeats
  // corners[0].
  if (isClosed) corners.push_back(corners.front());
  BRep_Builder builder;
  TopoDS_Wire wire;
  builder.MakeWire(wire);
  for (size_t i = 0; i < edges.size(); ++i) {
    double from = 0, until = 0;
    const Handle(Geom_Curve) curve = BRep_Tool::Curve(edges[i], from, until);
    // The edge is made anew from its curve because neighbours must share the same vertex object;
    // equal positions alone don't connect them.
    BRepBuilderAPI_MakeEdge edge(curve, corners[i], corners[i + 1], from, until);
    if (!edge.IsDone()) return {};
    builder.Add(wire, edge.Edge());
  }
  wire.Closed(isClosed);
  return wire;
}

// Tries three ways, from strict to tolerant: edges already in sequence, edges in any order, and
// ends up to 1e-5 apart. Throws unless the last way gives exactly one wire, as for two separate
// lines.
static TopoDS_Wire chained(const std::vector<TopoDS_Edge>& edges) {
  if (TopoDS_Wire wire = inOrder(edges); !wire.IsNull()) return wire;
  TopTools_ListOfShape all;
  for (const TopoDS_Edge& edge : edges) all.Append(edge);
  BRepBuilderAPI_MakeWire wire;
  wire.Add(all);
  if (!wire.IsDone()) {
    // Join ends that almost meet, as in drawings.
    Handle(TopTools_HSequenceOfShape) loose = new TopTools_HSequenceOfShape, wires;
    for (const TopoDS_Edge& edge : edges) loose->Append(edge);
    ShapeAnalysis_FreeBounds::ConnectEdgesToWires(loose, 1e-5, false, wires);
    if (wires.IsNull() || wires->Length() != 1) throw Standard_Failure("the curves don't meet");
    return TopoDS::Wire(wires->Value(1));
  }
  return wire.Wire();
}

// Splits splines at their corners: a face with a corner inside can neither be drawn nor united.
static std::vector<BodyCurve> piecesOf(const BodyCurve& curve) {
  std::vector<BodyCurve> pieces;
  if (const auto* spline = dynamic_cast<const OdGeNurbCurve3d*>(curve.get())) {
    for (OdGeCurve3dPtr& piece : splitAtCorners(*spline)) pieces.push_back(std::move(piece));
  }
  if (pieces.empty()) pieces.push_back(curve);
  return pieces;
}

TopoDS_Wire wireOf(std::span<const BodyCurve> curves) {
  std::vector<TopoDS_Edge> edges;
  for (const BodyCurve& curve : curves) {
    if (!curve) throw Standard_Failure("no curve");
    for (const BodyCurve& piece : piecesOf(curve)) addEdges(*piece, edges);
  }
  if (edges.empty()) throw Standard_Failure("no length");
  return chained(edges);
}

// Cuts splines at their joints and turns each run that is a line or an arc into a simple curve.
// Other curves pass unchanged, and the order of the path is kept.
std::vector<BodyCurve> withoutJoints(std::span<const BodyCurve> path) {
  std::vector<BodyCurve> all;
  for (const BodyCurve& curve : path) {
    const auto* spline = dynamic_cast<const OdGeNurbCurve3d*>(curve.get());
    std::vector<double> joints;
    // A knot repeated at least degree times counts as a joint. A cubic with the knots 0 0 0 0 1 1
    // 1 2 2 2 2 has joints at 0, 1 and 2, hence two pieces.
    for (size_t i = 0; spline && i < spline->knots().size(); ++i) {
      const double knot = spline->knots()[i];
      const bool isJoint = std::ranges::count_if(spline->knots(), [&](double k) {
                             return std::abs(k - knot) < 1e-12;
                           }) >= spline->degree();
      if (isJoint && (joints.empty() || knot - joints.back() > 1e-12)) joints.push_back(knot);
    }
    // Fewer than three joints means none between the ends. At degree 1, each knot would be a
    // joint, so such splines stay whole. The size is tested first because spline is null for other
    // curves, which have no joints.
    if (joints.size() < 3 || spline->degree() < 2) {
      all.push_back(curve);
      continue;
    }
    // Takes the longest run that is still one line or arc. With joints 0, 1, 2, 3 and an arc from
    // 0 to 2, it tries 0–1, 0–2 and 0–3, keeps 0–2 and continues at 2. A span that is neither
    // stays a spline up to the next joint.
    for (size_t from = 0, until; from + 1 < joints.size(); from = until) {
      BodyCurve piece = spline->trimmed(joints[from], joints[until = from + 1]);
      for (size_t end = until; end < joints.size(); ++end) {  // an arc may contain joints
        const BodyCurve simple = asLineOrArc(*spline->trimmed(joints[from], joints[end]));
        if (!simple) break;
        piece = simple;
        until = end;
      }
      all.push_back(piece);
    }
  }
  return all;
}

// When scaling, stretches the spline parameters by the same factor, so that the speed along the
// curve stays as it was: at scale 2, a range of 0 to 5 becomes 0 to 10 on a curve twice as long.
TopoDS_Wire movedPath(const TopoDS_Wire& path, const gp_Trsf& motion) {
  const double scale = motion.ScaleFactor();
  const TopoDS_Shape moved = BRepBuilderAPI_Transform(path, motion, true).Shape();
  if (scale == 1) return TopoDS::Wire(moved);
  std::vector<TopoDS_Edge> edges;
  for (const TopoDS_Shape& one : pieces(moved, TopAbs_EDGE)) {
    edges.push_back(TopoDS::Edge(one));
    double from = 0, until = 0;
    const auto spline = Handle(Geom_BSplineCurve)::DownCast(BRep_Tool::Curve(edges.back(), from, until));
    if (spline.IsNull()) continue;
    TColStd_Array1OfReal knots = spline->Knots();
    for (double& knot : knots) knot *= scale;
    spline->SetKnots(knots);
    const TopAbs_Orientation side = one.Orientation();
    edges.back() = TopoDS::Edge(BRepBuilderAPI_MakeEdge(spline, from * scale, until * scale).Edge().Oriented(side));
  }
  // The edges made anew have vertices of their own, so the path must be joined again.
  return chained(edges);
}

// Drops the holes of a face, and uses the first of several faces. Without a wire or a face, at()
// throws std::out_of_range.
TopoDS_Wire outlineOf(const TopoDS_Shape& profile) {
  return profile.ShapeType() == TopAbs_WIRE ? TopoDS::Wire(profile)
                                            : BRepTools::OuterWire(TopoDS::Face(pieces(profile, TopAbs_FACE).at(0)));
}

// Arcs and full circles count as well as lines; a wire without edges also gives true.
bool isPolyline(const TopoDS_Wire& wire) {
  return std::ranges::all_of(pieces(wire, TopAbs_EDGE), [](const TopoDS_Shape& edge) {
    const GeomAbs_CurveType type = BRepAdaptor_Curve(TopoDS::Edge(edge)).GetType();
    return type == GeomAbs_Line || type == GeomAbs_Circle;
  });
}

// Makes circles start away from the axis and rise along it: only then does the kernel create a torus by revolving them.
// Otherwise it creates a spline surface.
TopoDS_Shape withArcsAround(const gp_Ax1& axis, const TopoDS_Shape& profile) {
  BRepTools_ReShape change;
  for (const TopoDS_Shape& one : pieces(profile, TopAbs_EDGE)) {
    const TopoDS_Edge edge = TopoDS::Edge(one.Oriented(TopAbs_FORWARD));
    const BRepAdaptor_Curve curve(edge);
    if (curve.GetType() != GeomAbs_Circle) continue;
    const gp_Circ circle = curve.Circle();
    // out is the part of the way to the centre that is perpendicular to the axis. For the z axis
    // through the origin and a centre at (5, 0, 3), it is (5, 0, 0).
    const gp_Vec up = axis.Direction(), from(axis.Location(), circle.Location()), out = from - up * from.Dot(up);
    if (out.Magnitude() < 1e-9 || std::abs(out.Normalized().Dot(circle.Axis().Direction())) > 1e-9 ||
        std::abs(up.Dot(circle.Axis().Direction())) > 1e-9)
      continue;
    const gp_Dir normal = out.Crossed(up);
    // The second direction of this frame is up. For a centre at (5, 0, 0) and radius 2, the circle
    // starts at (7, 0, 0) and is at (5, 0, 2) after a quarter turn.
    const gp_Circ turned(gp_Ax2(circle.Location(), normal, out), circle.Radius());
    // If the old circle ran the other way round, the arc from its end to its start on the new
    // circle covers the same points, and the reversed orientation restores the direction of the
    // profile.
    const bool isBackwards = normal.Dot(circle.Axis().Direction()) < 0;
    TopoDS_Vertex start = TopExp::FirstVertex(edge), end = TopExp::LastVertex(edge);
    if (isBackwards) std::swap(start, end);
    // An arc reuses the old vertices so that its neighbours stay connected.
    const TopoDS_Edge made =
        start.IsSame(end) ? BRepBuilderAPI_MakeEdge(turned).Edge() : BRepBuilderAPI_MakeEdge(turned, start, end).Edge();
    change.Replace(edge, made.Oriented(isBackwards ? TopAbs_REVERSED : TopAbs_FORWARD));
  }
  return change.Apply(profile);
}

// Throws if the body has no volume because its profile was moved within its own plane.
TopoDS_Shape requireVolume(const TopoDS_Shape& made, const TopoDS_Shape& profile) {
  if (profile.ShapeType() != TopAbs_FACE) return made;
  GProp_GProps area;
  BRepGProp::SurfaceProperties(profile, area);
  Bnd_Box box;
  BRepBndLib::Add(made, box, false);
  // The limit grows with the profile and the body, so it suits any unit. A square of 10 by 10
  // raised by 10 has a limit of about 1e-9 * 100 * 17.3 = 1.7e-6, against a volume of 1000.
  if (volumeOf(made) <= 1e-9 * area.Mass() * std::sqrt(box.SquareExtent()))
    throw Standard_Failure("a body without volume");
  return made;
}

// Direction of a wire that is a single straight line; zero for other wires.
static gp_Vec straightDirection(const TopoDS_Wire& wire) {
  gp_Vec direction(0, 0, 0);
  for (const TopoDS_Shape& edge : pieces(wire, TopAbs_EDGE)) {
    const BRepAdaptor_Curve curve(TopoDS::Edge(edge));
    if (curve.GetType() != GeomAbs_Line) return {};
    // The line may consist of several edges; each is compared with the one before. The result has
    // length 1 and follows the direction of the wire.
    const gp_Vec along = gp_Vec(curve.Line().Direction()) * (edge.Orientation() == TopAbs_REVERSED ? -1 : 1);
    if (direction.Magnitude() > 0 && !direction.IsParallel(along, 1e-9)) return {};
    direction = along;
  }
  return direction;
}

// Offset of a closed outline that contains splines. The kernel's own offset has other parameters, so that ruled sides
// between both would be skewed. Has no edges if the simple offset isn't possible: if it would fold, or if the outline
// has corners without withCorners, or none with it.
struct Parallel {
  std::vector<TopoDS_Edge> edges = {};  // in the order of the outline
  // By corner: the vertex of the outline, and the point where the offset sides meet.
  std::vector<std::pair<gp_Pnt, gp_Pnt>> corners = {};
  bool isFolded = false;  // a bend is tighter than the distance
};
// Samples the outline to rule out offsets that can't work, then moves the curve of each edge. A
// positive distance leads inwards. After an empty result, shrunk tries the kernel's offset, but
// isFolded makes it throw.
static Parallel parallelOf(const TopoDS_Wire& wire, double distance, bool withCorners) {
  constexpr int steps = 200;
  const std::vector<TopoDS_Shape> edges = pieces(wire, TopAbs_EDGE);
  const auto isSpline = [](const TopoDS_Shape& edge) {
    return BRepAdaptor_Curve(TopoDS::Edge(edge)).GetType() == GeomAbs_BSplineCurve;
  };
  if (!BRep_Tool::IsClosed(wire) || isPolyline(wire)) return {};
  BRepBuilderAPI_MakeFace face(wire, true);
  if (!face.IsDone()) return {};
  const gp_Dir normal = planeOf(face.Face())->Axis().Direction();
  struct Step {
    gp_Pnt at;
    gp_Vec along;
  };
  std::vector<Step> outline;
  for (BRepTools_WireExplorer edge(wire); edge.More(); edge.Next()) {
    const BRepAdaptor_Curve curve(edge.Current());
    const bool isBack = edge.Current().Orientation() == TopAbs_REVERSED;
    // Each edge gives 201 samples in the direction of the wire, both ends included. The loops
    // below rely on this: an index divisible by 201 is the start of an edge.
    for (int i = 0; i <= steps; ++i) {
      Step step;
      const double part = double(isBack ? steps - i : i) / steps;
      curve.D1(std::lerp(curve.FirstParameter(), curve.LastParameter(), part), step.at, step.along);
      if (step.along.Magnitude() < 1e-9) return {};
      step.along = step.along.Normalized() * (isBack ? -1 : 1);
      outline.push_back(step);
    }
  }
  // Twice the signed area. Its sign turns up so that the outline runs counterclockwise around it,
  // whichever side the normal of the plane is on.
  double area = 0;
  for (size_t i = 0, last = outline.size() - 1; i < outline.size(); last = i++) {
    area += gp_Vec(outline[0].at, outline[last].at).Crossed(gp_Vec(outline[0].at, outline[i].at)).Dot(normal);
  }
  const gp_Vec up = gp_Vec(normal) * (area < 0 ? -1 : 1);
  // up × along points inwards. On the lower side of a square in the xy plane, along is (1, 0, 0),
  // and a distance of 2 moves by (0, 2, 0).
  const auto moved = [&](const Step& step) { return step.at.Translated(up.Crossed(step.along) * distance); };
  for (size_t i = 0; i < outline.size(); ++i) {
    const bool isOnEdge = i % (steps + 1);
    // Where a bend is too tight, the moved points run backwards: an arc of radius 1 moved inwards
    // by 2 ends up beyond its centre. Steps from one edge to the next are left out, since the
    // points may jump at corners.
    if (isOnEdge && gp_Vec(moved(outline[i - 1]), moved(outline[i])).Dot(outline[i].along) <= 0)
      return {.isFolded = true};
  }
  if (std::ranges::none_of(edges, isSpline)) return {};
  Parallel made;
  bool hasCorners = false;
  for (size_t i = 0, last = outline.size() - 1; i < outline.size(); i += steps + 1, last = i - 1) {
    const gp_Vec before = outline[last].along, after = outline[i].along;
    if (before.Angle(after) > 1e-6) {
      hasCorners = true;  // only corners that turn away from the offset are possible; others would need trimming
      // A left turn has a positive product, so inward offsets pass only at reentrant corners and
      // outward ones only at protruding corners. Below a cosine of -0.99, the tip would be over 14
      // times the distance away.
      if (before.Crossed(after).Dot(up) * distance >= 0 || before.Dot(after) < -0.99) return {};
    }
    // Leads to the point where both shifted sides meet. With before (1, 0, 0), after (0, 1, 0), up
    // along z and a distance of -1, it is (1, -1, 0). At a smooth joint, it equals the plain
    // shift.
    const gp_Vec toTip = up.Crossed(before + after) * (distance / (1 + before.Dot(after)));
    made.corners.emplace_back(outline[i].at, outline[i].at.Translated(toTip));
  }
  if (hasCorners != withCorners) return {};
  // Detects an offset that comes too close to another part of the outline, as across a narrow
  // neck. The margin of 1e-4 keeps rounding from rejecting points at exactly the right distance.
  for (const Step& step : outline) {
    const gp_Pnt point = moved(step);
    const auto isNearer = [&](const Step& other) { return other.at.Distance(point) < std::abs(distance) * (1 - 1e-4); };
    if (std::ranges::any_of(outline, isNearer)) return {};
  }
  for (BRepTools_WireExplorer edge(wire); edge.More(); edge.Next()) {
    double from = 0, until = 0;
    Handle(Geom_Curve) curve = BRep_Tool::Curve(edge.Current(), from, until);
    // The derivative ignores the orientation of the edge; this sign makes across agree with the
    // shift of the samples.
    const double side = edge.Current().Orientation() == TopAbs_REVERSED ? 1 : -1;
    gp_Pnt start;
    gp_Vec along;
    curve->D1(from, start, along);
    const gp_Vec across = along.Normalized().Crossed(up) * (side * distance);
    if (const auto circle = Handle(Geom_Circle)::DownCast(curve)) {
      // The signed growth of the radius: a circle of radius 5 moved inwards by 1 gives -1, hence a
      // factor of 0.8. Scaling keeps the parameters, which the ruled sides depend on.
      const double change = across.Dot(gp_Vec(circle->Location(), start)) / circle->Radius();
      curve = Handle(Geom_Curve)::DownCast(circle->Scaled(circle->Location(), 1 + change / circle->Radius()));
    } else if (curve->IsKind(STANDARD_TYPE(Geom_Line))) {
      curve = Handle(Geom_Curve)::DownCast(curve->Translated(across));
    } else if (isSpline(edge.Current())) {
      const Handle(Geom_Curve) piece = new Geom_TrimmedCurve(curve, from, until);
      GeomConvert_ApproxCurve close(new Geom_OffsetCurve(piece, side * distance, up), 1e-7, GeomAbs_C1, 1000, 9);
      if (!close.HasResult()) return {};
      curve = close.Curve();
    } else {
      return {};
    }
    made.edges.push_back(
        TopoDS::Edge(BRepBuilderAPI_MakeEdge(curve, from, until).Edge().Oriented(edge.Current().Orientation())));
  }
  return made;
}

// Sloped sides of a profile with splines: at outward corners, the sides are extended straight until they meet.
TopoDS_Shape leaningAroundCorners(const TopoDS_Wire& wire, const OdGeVector3d& by, double draft) {
  // The draft is in radians. A height of 10 and a draft of -0.1 give about -1.003, so the top
  // becomes wider.
  const Parallel beside = parallelOf(wire, by.length() * std::tan(draft), true);
  if (beside.edges.empty()) return {};
  gp_Trsf rise;
  rise.SetTranslation(kernelVector(by));
  std::vector<TopoDS_Edge> top;
  std::vector<TopoDS_Shape> faces;
  // Closes the gap beside a corner with a triangle up to the tip, and adds its upper side to the
  // top outline. At smooth joints the points coincide, and nothing is added.
  const auto meet = [&](const gp_Pnt& corner, const gp_Pnt& from, const gp_Pnt& to) {
    if (from.Distance(to) < 1e-7) return;
    top.push_back(BRepBuilderAPI_MakeEdge(from, to));
    faces.push_back(BRepBuilderAPI_MakeFace(BRepBuilderAPI_MakePolygon(corner, from, to, true).Wire(), true).Face());
  };
  size_t i = 0;
  for (BRepTools_WireExplorer edge(wire); edge.More(); edge.Next(), ++i) {
    const TopoDS_Edge above = TopoDS::Edge(BRepBuilderAPI_Transform(beside.edges[i], rise, true).Shape());
    const auto& [start, startTip] = beside.corners[i];
    const auto& [end, endTip] = beside.corners[(i + 1) % beside.corners.size()];
    // The order of these calls makes the top run in sequence: from the tip to the edge, along it,
    // and on to the next tip.
    meet(start, startTip.Transformed(rise), BRep_Tool::Pnt(TopExp::FirstVertex(above, true)));
    top.push_back(above);
    faces.push_back(BRepFill::Face(edge.Current(), above));
    meet(end, BRep_Tool::Pnt(TopExp::LastVertex(above, true)), endTip.Transformed(rise));
  }
  for (const TopoDS_Wire& outline : {wire, chained(top)})
    faces.push_back(BRepBuilderAPI_MakeFace(outline, true).Face());
  return sewn(faces, true);
}

// Narrows an outline within its plane, or widens it if the distance is negative. Tries the special
// cases first and the kernel's general offset last.
static TopoDS_Shape shrunk(const TopoDS_Wire& wire, double distance) {
  if (distance == 0) return wire;
  const std::vector<TopoDS_Shape> edges = pieces(wire, TopAbs_EDGE);
  const BRepAdaptor_Curve only(TopoDS::Edge(edges.at(0)));
  if (edges.size() == 1 && only.GetType() == GeomAbs_Circle && BRep_Tool::IsClosed(wire)) {
    const gp_Circ circle = only.Circle();
    if (circle.Radius() - distance <= 1e-9) throw Standard_Failure("the taper leaves nothing");
    gp_Trsf shrink;
    // A radius of 5 and a distance of 2 give a factor of 0.6, hence a radius of 3.
    shrink.SetScale(circle.Location(), 1 - distance / circle.Radius());
    return BRepBuilderAPI_Transform(wire, shrink, true).Shape();
  }
  const Parallel beside = parallelOf(wire, distance, false);
  if (beside.isFolded) throw Standard_Failure("the taper leaves nothing of a bend");
  if (!beside.edges.empty()) return chained(beside.edges);
  BRepOffsetAPI_MakeOffset offset(wire, GeomAbs_Intersection, !BRep_Tool::IsClosed(wire));
  offset.Perform(-distance);
  if (!offset.IsDone() || offset.Shape().IsNull()) throw Standard_Failure("the taper leaves nothing");
  const std::vector<TopoDS_Shape> wires = pieces(offset.Shape(), TopAbs_WIRE);
  // A narrow neck may make the offset fall apart into several outlines, which can't replace a
  // single one.
  if (wires.size() != 1) throw Standard_Failure("the taper leaves nothing");
  return wires[0];
}

TopoDS_Shape taperedOutline(const TopoDS_Wire& wire, const OdGeVector3d& by, double draft) {
  const double distance = by.length() * std::tan(draft);
  gp_Trsf move;
  if (const gp_Vec along = straightDirection(wire);
      along.Magnitude() > 0) {  // a straight wire leans to one of its sides
    // For a wire along x, by (0, 0, 10) and a tangent of 1, the shift is (0, -10, 10). Reversing
    // the wire makes it lean the other way. by mustn't be parallel to the wire, as the cross
    // product would have no direction.
    move.SetTranslation(kernelVector(by) + along.Crossed(kernelVector(by)).Normalized() * distance);
    return BRepBuilderAPI_Transform(wire, move, true);
  }
  move.SetTranslation(kernelVector(by));
  return BRepBuilderAPI_Transform(shrunk(wire, distance), move, true);
}

// A smooth loft through copies of the profile that become narrower.
Pipe taperedSweep(const TopoDS_Wire& profile, const TopoDS_Wire& along, double draft) {
  constexpr int steps = 24;
  std::vector<gp_Pnt> points;
  std::vector<gp_Vec> directions;
  std::vector<std::pair<TopoDS_Edge, double>> edges;
  double whole = 0;
  for (const TopoDS_Shape& one : pieces(along, TopAbs_EDGE)) {
    GProp_GProps length;
    BRepGProp::LinearProperties(one, length);
    edges.push_back({TopoDS::Edge(one), length.Mass()});
    whole += length.Mass();
  }
  if (edges.size() > 1) throw Standard_Failure("no taper along a path of several pieces");
  const BodyCurve first = curveOf(edges.at(0).first);
  BRepOffsetAPI_ThruSections loft(false, false);
  Pipe made;
  const OdGePoint3d start = first->evalPoint(first->getInterval().lowerBound());
  const gp_Dir startDirection(kernelVector(first->firstDeriv(first->getInterval().lowerBound())));
  for (int i = 0; i <= steps; ++i) {
    // Equal steps in length, not in parameter, spread the copies evenly even if the speed along
    // the curve varies.
    double at = whole * i / steps;
    size_t edge = 0;
    while (edge + 1 < edges.size() && at > edges[edge].second) at -= edges[edge++].second;
    const BodyCurve curve = curveOf(edges[edge].first);
    const double t = curve->paramAtLength(curve->getInterval().lowerBound(), at);
    const gp_Dir direction(kernelVector(curve->firstDeriv(t)));
    gp_Trsf turn, move;
    if (!direction.IsParallel(startDirection, 1e-9)) {
      // Turns straight from the direction at the start. Parallel directions are skipped because
      // their cross product gives no axis.
      turn.SetRotation(gp_Ax1(kernelPoint(start), startDirection.Crossed(direction)), startDirection.Angle(direction));
    }
    const double part = double(i) / steps;
    move.SetTranslation(kernelPoint(start), kernelPoint(curve->evalPoint(t)));
    // The taper is proportional to the length: for a path of 48 and a tangent of 0.25, the middle
    // copy is narrowed by 6 and the last by 12.
    const TopoDS_Shape outline = shrunk(profile, whole * part * std::tan(draft));
    // The turn is applied first, while the profile is still at the start, and then the move. Each
    // step overwrites made.end, so it finally holds the last copy.
    made.end = BRepBuilderAPI_Transform(outline, move * turn, true).Shape();
    if (i == 0) made.begin = made.end;
    loft.AddWire(TopoDS::Wire(made.end));
  }
  loft.Build();
  if (!loft.IsDone()) throw Standard_Failure("no sweep");
  made.sides = loft.Shape();
  return made;
}
