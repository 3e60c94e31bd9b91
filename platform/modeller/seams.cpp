// Moves seams and poles. The kernel needs seams on round faces and poles on spheres, and may fail where these cross the
// edges of other bodies.
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_Transform.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepPrimAPI_MakeSphere.hxx>
#include <BRepTools.hxx>
#include <BRepTools_ReShape.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Curve.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <TopoDS_Iterator.hxx>
#include <TopoDS_Shell.hxx>
#include <gp_Lin.hxx>
#include <gp_Sphere.hxx>

#include "modeller/shapes.h"

// Changes where the parametrisation of round faces starts and ends while the solid itself keeps
// its form. awayFromSeams re-bases single cylinder and cone faces in place, so that the seam line
// falls outside them. withMovedSeams first looks for one axis shared by the whole body and rotates
// about it; failing that, withTurnedPoles rebuilds the sphere faces one by one, closes them into
// shells and checks the result. The last function rebuilds a plain ball on a frame the caller
// chooses. Where a step does not apply or fails its checks, the input comes back unchanged.
TopoDS_Shape awayFromSeams(const TopoDS_Shape& shape) {
  const BRep_Builder build;
  BRepTools_ReShape change;
  for (const TopoDS_Shape& one : pieces(shape, TopAbs_FACE)) {
    const TopoDS_Face face = TopoDS::Face(one.Oriented(TopAbs_FORWARD));
    TopLoc_Location place;
    const auto old = Handle(Geom_ElementarySurface)::DownCast(BRep_Tool::Surface(face, place));
    if (old.IsNull() ||
        (!old->IsKind(STANDARD_TYPE(Geom_CylindricalSurface)) && !old->IsKind(STANDARD_TYPE(Geom_ConicalSurface))))
      continue;
    double from, until, low, high;
    BRepTools::UVBounds(face, from, until, low, high);
    const auto isSeam = [&](const TopoDS_Shape& edge) { return BRep_Tool::IsClosed(TopoDS::Edge(edge), face); };
    // An edge that is closed on the face is a seam, so the face goes all the way round and no turn
    // could free it.
    if (std::ranges::any_of(pieces(face, TopAbs_EDGE), isSeam)) continue;
    // Puts the middle of the face at pi, as far as possible from the seam at 0. A face from -0.5
    // to 0.5 has its middle at 0, so turn is -pi and the new range is pi - 0.5 to pi + 0.5.
    const double turn = (from + until) / 2 - M_PI;
    const gp_Ax3 frame = old->Position();
    gp_Ax3 turned(frame.Location(), frame.Direction(),
                  gp_Vec(frame.XDirection()) * std::cos(turn) + gp_Vec(frame.YDirection()) * std::sin(turn));
    // The constructor gives a right-handed frame. A left-handed one must be mirrored again, or u
    // would run the other way and the shifted curves would not fit.
    if (!frame.Direct()) turned.YReverse();
    const auto surface = Handle(Geom_ElementarySurface)::DownCast(old->Copy());
    surface->SetPosition(turned);
    TopoDS_Face made;
    build.MakeFace(made, surface, place, BRep_Tool::Tolerance(face));
    for (TopoDS_Iterator wire(face); wire.More(); wire.Next()) build.Add(made, wire.Value());
    for (const TopoDS_Shape& bound : pieces(face, TopAbs_EDGE)) {
      const TopoDS_Edge edge = TopoDS::Edge(bound);
      // This overwrites from and until, which is harmless because turn is already computed.
      const Handle(Geom2d_Curve) line = BRep_Tool::CurveOnSurface(edge, face, from, until);
      if (line.IsNull()) return shape;
      const auto moved = Handle(Geom2d_Curve)::DownCast(line->Copy());
      moved->Translate(gp_Vec2d(-turn, 0));
      // The new face reuses the old wires, so its edges need a curve on the new surface too. It is
      // stored under the same surface and location as the face, or the face would not find it.
      build.UpdateEdge(edge, moved, surface, place, BRep_Tool::Tolerance(edge));
    }
    change.Replace(face, made);
  }
  return change.Apply(shape);
}

namespace {

// The same part of a sphere, with its poles on another axis.
TopoDS_Shape withPoles(const TopoDS_Shape& one, const gp_Dir& axis) {
  const TopoDS_Face face = TopoDS::Face(one);
  const auto ball = Handle(Geom_SphericalSurface)::DownCast(BRep_Tool::Surface(face));
  // Other faces pass through, so the caller can hand over all faces of a shell.
  if (ball.IsNull()) return face;
  const gp_Ax3 frame(ball->Position().Location(), axis);
  const TopoDS_Face whole = BRepBuilderAPI_MakeFace(new Geom_SphericalSurface(frame, ball->Radius()), 1e-7);
  TopTools_ListOfShape outline;
  // Only real borders may cut the new sphere. The old seam and the degenerated edges at the old
  // poles would split it needlessly.
  for (const TopoDS_Shape& edge : pieces(face, TopAbs_EDGE))
    if (!BRep_Tool::Degenerated(TopoDS::Edge(edge)) && !BRep_Tool::IsClosed(TopoDS::Edge(edge), face))
      outline.Append(edge);
  // Without borders the face was the full sphere.
  if (outline.IsEmpty()) return whole;
  BRepTopAdaptor_FClass2d onFace(face, 1e-7);
  // The borders divide the sphere into cells both inside and outside the old face. One sample
  // point per cell decides, looked up in the old face's own u and v.
  const auto isPart = [&](const TopoDS_Shape& cell) {
    const std::vector<gp_Pnt> points = spreadOver(cell);
    if (points.empty()) return false;
    const GeomAPI_ProjectPointOnSurf foot(points[points.size() / 2], ball);
    double u, v;
    foot.LowerDistanceParameters(u, v);
    return onFace.Perform(gp_Pnt2d(u, v)) == TopAbs_IN;
  };
  std::vector<TopoDS_Shape> parts;
  BRepAlgoAPI_Splitter splitter;
  std::ranges::copy_if(pieces(runBoolean(splitter, whole, outline), TopAbs_FACE), std::back_inserter(parts), isPart);
  return makeCompound(parts);
}

TopoDS_Shape closedShell(const std::vector<TopoDS_Shape>& faces) {
  if (faces.size() > 1) return pieces(sewn(faces, true), TopAbs_SHELL).at(0);
  TopoDS_Shell shell;  // the only face is a full sphere
  BRep_Builder().MakeShell(shell);
  BRep_Builder().Add(shell, faces.at(0));
  shell.Closed(true);
  return shell;
}

// Moves the poles of all spheres. Returns the body unchanged if that fails.
TopoDS_Shape withTurnedPoles(const TopoDS_Shape& body, double angle) {
  const auto isBall = [](const TopoDS_Shape& face) {
    return BRepAdaptor_Surface(TopoDS::Face(face), false).GetType() == GeomAbs_Sphere;
  };
  if (pieces(body, TopAbs_SOLID).empty() || std::ranges::none_of(pieces(body, TopAbs_FACE), isBall)) return body;
  // The fixed height of 0.6 keeps the axis oblique, and different angles within one turn give
  // different poles. Angle 0 gives about (0.86, 0, 0.51) after normalising.
  const gp_Dir axis(std::cos(angle), std::sin(angle), 0.6);
  std::vector<TopoDS_Shape> solids;
  try {
    for (const TopoDS_Shape& solid : pieces(body, TopAbs_SOLID)) {
      solids.push_back(solid.EmptyCopied().Oriented(TopAbs_FORWARD));
      for (const TopoDS_Shape& shell : pieces(solid, TopAbs_SHELL)) {
        std::vector<TopoDS_Shape> faces;
        for (const TopoDS_Shape& face : pieces(shell, TopAbs_FACE)) faces.push_back(withPoles(face, axis));
        const TopoDS_Shape made = closedShell(faces);
        // Rebuilt faces do not keep the old orientation. The sign of the volume tells an outer
        // shell from a void, and the new shell is reversed if its sign differs.
        const bool isVoid = volumeOf(shell) < 0;
        BRep_Builder().Add(solids.back(), isVoid == (volumeOf(made) < 0) ? made : made.Reversed());
      }
    }
    const TopoDS_Shape made = makeCompound(solids);
    const double volume = volumeOf(body);
    // A wrongly chosen or lost cell shows up as a changed volume. For a volume of 1000 the limit
    // is 0.01; a negative volume never passes.
    if (BRepCheck_Analyzer(made).IsValid() && std::abs(volumeOf(made) - volume) <= 1e-5 * volume) return made;
  } catch (const Standard_Failure&) {
  }
  return body;
}

}  // namespace

// Moves the seams of a solid of revolution by rotating it about its axis. In other bodies, moves the poles of spheres
// only.
TopoDS_Shape withMovedSeams(const TopoDS_Shape& body, double angle) {
  constexpr double near = 1e-9;
  std::optional<gp_Ax1> axis;
  std::vector<gp_Pnt> centers;
  // The first axis seen becomes the reference, and later ones must lie on the same line. Opposite
  // directions count as parallel.
  const auto isCommon = [&](const gp_Ax1& other) {
    if (!axis) axis = other;
    return axis->Direction().IsParallel(other.Direction(), near) && gp_Lin(*axis).Distance(other.Location()) < near;
  };
  for (const TopoDS_Shape& face : pieces(body, TopAbs_FACE)) {
    const BRepAdaptor_Surface surface(TopoDS::Face(face), false);
    switch (surface.GetType()) {
      case GeomAbs_Plane:
        break;
      case GeomAbs_Sphere:
        // The axis may not be known yet, so the centers are checked after the loop.
        centers.push_back(surface.Sphere().Location());
        break;
      case GeomAbs_Cylinder:
        if (!isCommon(surface.Cylinder().Axis())) return withTurnedPoles(body, angle);
        break;
      case GeomAbs_Cone:
        if (!isCommon(surface.Cone().Axis())) return withTurnedPoles(body, angle);
        break;
      case GeomAbs_Torus:
        if (!isCommon(surface.Torus().Axis())) return withTurnedPoles(body, angle);
        break;
      default:
        return withTurnedPoles(body, angle);
    }
    for (const TopoDS_Shape& one : pieces(face, TopAbs_EDGE)) {
      const TopoDS_Edge edge = TopoDS::Edge(one);
      if (BRep_Tool::Degenerated(edge) || BRep_Tool::IsClosed(edge, TopoDS::Face(face))) continue;
      const BRepAdaptor_Curve curve(edge);
      // Borders must be full circles about the axis, or the rotation would move them. This also
      // rules out planes that are not square to it: a box fails here at its first straight edge.
      if (curve.GetType() != GeomAbs_Circle ||
          std::abs(curve.LastParameter() - curve.FirstParameter() - 2 * M_PI) > near ||
          !isCommon(curve.Circle().Axis()))
        return withTurnedPoles(body, angle);
    }
  }
  if (!axis && !centers.empty()) axis = gp_Ax1(centers[0], gp_Dir(2, 3, 6));  // a sphere: any axis will do
  // A sphere keeps its place only if its center lies on the axis. A body without faces ends here
  // too, with no axis.
  if (!axis ||
      !std::ranges::all_of(centers, [&](const gp_Pnt& center) { return gp_Lin(*axis).Distance(center) < near; }))
    return withTurnedPoles(body, angle);
  gp_Trsf turn;
  turn.SetRotation(*axis, angle);
  return BRepBuilderAPI_Transform(body, turn, true).Shape();
}

BodyShape withPoles(const BodyShape& body, const std::function<gp_Ax2(const gp_Sphere&)>& frame) {
  const std::vector<TopoDS_Shape> faces = pieces(shapeOf(body), TopAbs_FACE);
  // A solid with a single spherical face is a whole ball. Cut or hollow ones have more faces and
  // are returned as they are.
  if (faces.size() != 1 || pieces(shapeOf(body), TopAbs_SOLID).size() != 1) return body;
  const BRepAdaptor_Surface skin(TopoDS::Face(faces[0]));
  if (skin.GetType() != GeomAbs_Sphere) return body;
  // The new ball is centered on the origin of the returned frame, so the callback must keep the
  // sphere's location if the body is to stay in place. The poles lie along the frame's main
  // direction.
  return std::make_shared<ModelBody>(BRepPrimAPI_MakeSphere(frame(skin.Sphere()), skin.Sphere().Radius()).Shape());
}
