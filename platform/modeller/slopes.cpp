// Extrudes planar profiles with sloped sides. If a side vanishes on the way, as at a narrow leg or above a rounded
// corner, no loft can connect the lower outline with the upper one. Instead, each side is cut from a straight
// extrusion, or added to it.
#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakePolygon.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepPrimAPI_MakeRevol.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>

#include "modeller/shapes.h"

namespace {

TopoDS_Shape flat(const std::vector<gp_Pnt>& corners) {
  BRepBuilderAPI_MakePolygon outline;
  for (const gp_Pnt& corner : corners) outline.Add(corner);
  outline.Close();
  return BRepBuilderAPI_MakeFace(outline.Wire(), true).Face();
}

struct Side {
  BRepAdaptor_Curve curve;
  gp_Pnt start, end;
  gp_Vec startDirection, endDirection;
  bool isStraight() const { return curve.GetType() == GeomAbs_Line; }
};

std::vector<Side> sidesOf(const TopoDS_Wire& wire, const TopoDS_Face& face) {
  std::vector<Side> all;
  for (BRepTools_WireExplorer edge(wire, face); edge.More(); edge.Next()) {
    Side side{BRepAdaptor_Curve(edge.Current()), {}, {}, {}, {}};
    if (!side.isStraight() && side.curve.GetType() != GeomAbs_Circle)
      throw Standard_Failure("the taper leaves nothing");
    side.curve.D1(side.curve.FirstParameter(), side.start, side.startDirection);
    side.curve.D1(side.curve.LastParameter(), side.end, side.endDirection);
    if (edge.Current().Orientation() == TopAbs_REVERSED) {
      std::swap(side.start, side.end);
      std::swap(side.startDirection, side.endDirection);
      side.startDirection.Reverse();
      side.endDirection.Reverse();
    }
    side.startDirection.Normalize();
    side.endDirection.Normalize();
    all.push_back(side);
  }
  return all;
}

}  // namespace

TopoDS_Shape withSlopes(const TopoDS_Shape& profile, const gp_Vec& by, double draft) {
  const TopoDS_Face face = TopoDS::Face(profile.Oriented(TopAbs_FORWARD));
  if (planeOf(face).IsNull()) throw Standard_Failure("it isn't flat");
  const gp_Vec normal = outwards(face);
  if (normal.Crossed(by).Magnitude() > 1e-9 * by.Magnitude()) throw Standard_Failure("it leans");
  const double width = by.Magnitude() * std::tan(std::abs(draft));
  const double toMaterial = draft > 0 ? 1 : -1;
  TopTools_ListOfShape slopes;
  for (const TopoDS_Shape& wire : pieces(face, TopAbs_WIRE)) {
    const std::vector<Side> sides = sidesOf(TopoDS::Wire(wire), face);
    const auto across = [&](const gp_Vec& direction) { return normal.Crossed(direction) * toMaterial; };
    // Space between two sides belongs to the nearer one; behind a corner from which both turn away, it belongs to both.
    const auto corner = [&](const Side& before, const Side& after, const gp_Vec& own) {
      const gp_Vec one = across(before.endDirection), other = across(after.startDirection);
      if (one.Crossed(other).Dot(normal) * toMaterial > -1e-7) return own;
      if (!before.isStraight() || !after.isStraight() || one.Dot(other) < -0.999)
        throw Standard_Failure("a corner beside an arc");
      return (one + other) / (1 + one.Dot(other));
    };
    for (size_t i = 0; i < sides.size(); ++i) {
      const Side& side = sides[i];
      const Side &before = sides[(i + sides.size() - 1) % sides.size()], &after = sides[(i + 1) % sides.size()];
      const gp_Vec startsAcross = across(side.startDirection), endsAcross = across(side.endDirection);
      const gp_Vec first = corner(before, side, startsAcross), last = corner(side, after, endsAcross);
      const gp_Pnt high = side.start.Translated(by);
      if (side.isStraight()) {
        const gp_Pnt endHigh = side.end.Translated(by), in = high.Translated(first * width),
                     endIn = endHigh.Translated(last * width);
        slopes.Append(sewn({flat({side.start, high, in}), flat({side.end, endHigh, endIn}),
                            flat({side.start, side.end, endHigh, high}), flat({side.start, side.end, endIn, in}),
                            flat({high, endHigh, endIn, in})},
                           true));
        continue;
      }
      const gp_Circ circle = side.curve.Circle();
      const gp_Pnt center = circle.Location();
      const gp_Vec out = gp_Vec(center, side.start).Normalized();
      const bool shrinks = out.Dot(startsAcross)<0, turnsLeft = normal.Crossed(out).Dot(side.startDirection)> 0;
      std::vector<gp_Pnt> cut{side.start, high};
      if (!shrinks || width < circle.Radius() * (1 - 1e-9)) {
        cut.push_back(high.Translated(startsAcross * width));
      } else {
        cut.push_back(center.Translated(by));
        if (width > circle.Radius() * (1 + 1e-9)) cut.push_back(center.Translated(by * (circle.Radius() / width)));
      }
      const gp_Ax1 axis(center, turnsLeft ? normal : -normal);
      const double turn = side.curve.LastParameter() - side.curve.FirstParameter();
      slopes.Append(turn > 2 * M_PI - 1e-9 ? BRepPrimAPI_MakeRevol(flat(cut), axis).Shape()
                                           : BRepPrimAPI_MakeRevol(flat(cut), axis, turn).Shape());
    }
  }
  const TopoDS_Shape upright = BRepPrimAPI_MakePrism(face, by).Shape();
  if (draft < 0) return merged(runBoolean<BRepAlgoAPI_Fuse>(upright, slopes));
  const TopoDS_Shape made = merged(runBoolean<BRepAlgoAPI_Cut>(upright, slopes));
  const double floor = planeOf(face)->Location().XYZ().Dot(by.XYZ());
  const auto isAtTop = [&](const TopoDS_Shape& vertex) {
    return BRep_Tool::Pnt(TopoDS::Vertex(vertex)).XYZ().Dot(by.XYZ()) - floor > (1 - 1e-6) * by.SquareMagnitude();
  };
  if (std::ranges::none_of(pieces(made, TopAbs_VERTEX), isAtTop)) throw Standard_Failure("the taper leaves nothing");
  return made;
}
