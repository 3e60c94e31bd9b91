// Hollow bodies with walls inside or outside. The kernel offsets each face and extends the results until they meet. If
// a pin, a rib or the space beside a hole is too thin to be hollow, the offset faces pass each other, and what they
// enclose becomes void or solid by chance. So each result is checked by distances from the original faces. If it is
// wrong, the wall is assembled from cells instead.
#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepBndLib.hxx>
#include <BRepBuilderAPI_MakeFace.hxx>
#include <BRepBuilderAPI_MakeVertex.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepClass3d_SolidClassifier.hxx>
#include <BRepExtrema_DistShapeShape.hxx>
#include <BRepExtrema_ExtPF.hxx>
#include <BRepGProp.hxx>
#include <BRepGProp_Face.hxx>
#include <BRepLProp_SLProps.hxx>
#include <BRepOffset.hxx>
#include <BRepOffsetAPI_MakeThickSolid.hxx>
#include <BRepOffset_MakeOffset.hxx>
#include <BRepPrimAPI_MakeBox.hxx>
#include <BRepPrimAPI_MakePrism.hxx>
#include <BRepTools.hxx>
#include <BRepTopAdaptor_FClass2d.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <ElSLib.hxx>
#include <GProp_GProps.hxx>
#include <Geom2d_Curve.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_ElementarySurface.hxx>
#include <Precision.hxx>
#include <TopExp.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>

#include "modeller/shapes.h"

namespace {

// The kernel sometimes treats a completely enclosed body as if it were outside. In that case, inserts its shell as a
// cavity.
TopoDS_Shape hollowed(const TopoDS_Shape& body, const TopoDS_Shape& inner) {
  const TopoDS_Shape cut = runBoolean<BRepAlgoAPI_Cut>(body, list(inner));
  const std::vector<TopoDS_Shape> solids = pieces(body, TopAbs_SOLID), skins = pieces(inner, TopAbs_SHELL);
  if (solids.size() != 1 || skins.size() != 1 || volumeOf(cut) < volumeOf(body) - volumeOf(inner) / 2) return cut;
  TopoDS_Shape whole = solids[0].EmptyCopied();
  for (const TopoDS_Shape& shell : pieces(solids[0], TopAbs_SHELL)) BRep_Builder().Add(whole, shell);
  BRep_Builder().Add(whole, skins[0].Reversed());
  return whole;
}

struct SkinPoint {
  gp_Pnt at;
  gp_Vec out;
};
std::vector<SkinPoint> pointsOn(const TopoDS_Shape& shape, int steps) {
  const TopoDS_Face face = TopoDS::Face(shape);
  const BRepGProp_Face surface(face);
  BRepTopAdaptor_FClass2d onFace(face, 1e-7);
  double u1, u2, v1, v2;
  BRepTools::UVBounds(face, u1, u2, v1, v2);
  std::vector<SkinPoint> all;
  for (; all.empty() && steps < 40; steps *= 3) {
    for (int i = 0; i < steps * steps; ++i) {
      const auto part = [&](int step) {
        return (1 - std::cos(M_PI * (step + 0.49) / steps)) / 2;
      };  // denser at the ends
      const gp_Pnt2d at(u1 + (u2 - u1) * part(i % steps), v1 + (v2 - v1) * part(i / steps));
      if (onFace.Perform(at) != TopAbs_IN) continue;
      SkinPoint point;
      surface.Normal(at.X(), at.Y(), point.at, point.out);
      if (point.out.Magnitude() < 1e-12) continue;
      point.out.Normalize();
      all.push_back(point);
    }
  }
  return all;
}

gp_Vec normalAt(const TopoDS_Shape& face, const gp_Pnt& point) {
  if (!planeOf(face).IsNull()) return outwards(face);
  const GeomAPI_ProjectPointOnSurf foot(point, BRep_Tool::Surface(TopoDS::Face(face)));
  if (!foot.NbPoints()) return {};
  double u, v;
  foot.LowerDistanceParameters(u, v);
  gp_Pnt there;
  gp_Vec normal;
  BRepGProp_Face(TopoDS::Face(face)).Normal(u, v, there, normal);
  return normal.Magnitude() > 1e-12 ? normal.Normalized() : gp_Vec();
}

bool isCone(const TopoDS_Shape& face) {
  return BRep_Tool::Surface(TopoDS::Face(face))->IsKind(STANDARD_TYPE(Geom_ConicalSurface));
}

// The nearest point on a face.
struct Foot {
  double distance = 1e300;
  gp_Pnt at;
  TopoDS_Shape support;  // the face, or an edge or vertex of it
  gp_Pnt2d place;        // surface parameters
};
Foot footOf(const BRepExtrema_DistShapeShape& shortest, const TopoDS_Face& face) {
  if (!shortest.IsDone() || !shortest.NbSolution()) return {};
  Foot foot{shortest.Value(), shortest.PointOnShape2(1), shortest.SupportOnShape2(1), {}};
  double u = 0, v = 0;
  if (foot.support.ShapeType() == TopAbs_FACE) {
    shortest.ParOnFaceS2(1, u, v);
    foot.place.SetCoord(u, v);
  } else if (foot.support.ShapeType() == TopAbs_VERTEX) {
    foot.place = BRep_Tool::Parameters(TopoDS::Vertex(foot.support), face);
  } else {
    double from, until;
    shortest.ParOnEdgeS2(1, u);
    foot.place = BRep_Tool::CurveOnSurface(TopoDS::Edge(foot.support), face, from, until)->Value(u);
  }
  return foot;
}
Foot footOn(const TopoDS_Shape& shape, const gp_Pnt& point) {
  const TopoDS_Face face = TopoDS::Face(shape);
  const TopoDS_Vertex there = BRepBuilderAPI_MakeVertex(point);
  if (BRep_Tool::Surface(face)->IsKind(STANDARD_TYPE(Geom_ElementarySurface)))
    return footOf(BRepExtrema_DistShapeShape(there, face), face);
  // For spline surfaces the kernel first computes sample points. Keep these for later calls: this runs in a child
  // process, which frees them when it ends.
  struct Known {
    BRepExtrema_ExtPF within;
    TopoDS_Compound outline;
  };
  static NCollection_DataMap<TopoDS_Shape, std::shared_ptr<Known>, TopTools_ShapeMapHasher> all;
  if (!all.IsBound(face)) {
    const auto known = std::make_shared<Known>();
    known->within.Initialize(face, Extrema_ExtFlag_MIN);
    BRep_Builder().MakeCompound(known->outline);
    for (const TopoDS_Shape& edge : pieces(face, TopAbs_EDGE)) {
      const bool isPoint = BRep_Tool::Degenerated(TopoDS::Edge(edge));
      BRep_Builder().Add(known->outline, isPoint ? pieces(edge, TopAbs_VERTEX).at(0) : edge);
    }
    all.Bind(face, known);
  }
  Known& known = *all(face);
  Foot foot = footOf(BRepExtrema_DistShapeShape(there, known.outline), face);
  known.within.Perform(there, face);
  for (int i = 1; known.within.IsDone() && i <= known.within.NbExt(); ++i) {
    const double distance = std::sqrt(known.within.SquareDistance(i));
    if (distance > foot.distance - 1e-7) continue;
    double u, v;
    known.within.Parameter(i, u, v);
    foot = {distance, known.within.Point(i), face, gp_Pnt2d(u, v)};
  }
  return foot;
}

// Signed distance of a point from the surface of a face, also beyond its edges.
double heightOver(const TopoDS_Shape& face, const gp_Pnt& point) {
  if (const auto plane = planeOf(face); !plane.IsNull()) return gp_Vec(plane->Location(), point).Dot(outwards(face));
  const Handle(Geom_Surface) surface = BRep_Tool::Surface(TopoDS::Face(face));
  if (const auto cone = Handle(Geom_ConicalSurface)::DownCast(surface)) {  // extend it beyond its apex
    const gp_Ax3 frame = cone->Position();
    const gp_Vec offset(frame.Location(), point);
    const double along = offset.Dot(frame.Direction()), away = offset.Crossed(frame.Direction()).Magnitude();
    const double height =
        (away - cone->RefRadius()) * std::cos(cone->SemiAngle()) - along * std::sin(cone->SemiAngle());
    return frame.Direct() == (face.Orientation() == TopAbs_REVERSED) ? -height : height;
  }
  double u, v;
  double distance = 0;  // extend spline surfaces linearly beyond their borders
  if (surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface))) {
    const GeomAPI_ProjectPointOnSurf foot(point, surface);
    if (!foot.NbPoints()) return 1e300;
    foot.LowerDistanceParameters(u, v);
    distance = foot.LowerDistance();
  } else {
    const Foot foot = footOn(face, point);
    if (foot.support.IsNull()) return 1e300;
    foot.place.Coord(u, v);
    if (foot.support.ShapeType() == TopAbs_FACE) distance = foot.distance;
  }
  gp_Pnt there;
  gp_Vec normal;
  BRepGProp_Face(TopoDS::Face(face)).Normal(u, v, there, normal);
  const double height = normal.Dot(gp_Vec(there, point));
  if (distance > 0) return height < 0 ? -distance : distance;
  return normal.Magnitude() > 1e-12 ? height / normal.Magnitude() : 1e300;
}

class Inside {
 public:
  explicit Inside(const TopoDS_Shape& body) {
    for (const TopoDS_Shape& solid : pieces(body, TopAbs_SOLID))
      solids_.push_back(std::make_unique<BRepClass3d_SolidClassifier>(solid));
  }
  bool holds(const gp_Pnt& point) const {
    return std::ranges::any_of(solids_, [&](const auto& solid) {
      solid->Perform(point, 1e-7);
      return solid->State() == TopAbs_IN;
    });
  }

 private:
  std::vector<std::unique_ptr<BRepClass3d_SolidClassifier>> solids_;
};

// Whether a face is tangent to an open one. The far side of its wall can't be extended there, so the wall ends in a
// step.
bool isStep(const TopoDS_Shape& edge, const TopoDS_Shape& face, const TopoDS_Shape& openFace) {
  return !BRep_Tool::Degenerated(TopoDS::Edge(edge)) && !planeOf(openFace).IsNull() && isSmooth(edge, face, openFace);
}

// The space that the walls of the closed faces fill. At edges it extends to where the far sides of the adjacent walls
// meet.
class WallSpace {
 public:
  WallSpace(const TopoDS_Shape& body, const std::vector<TopoDS_Shape>& openFaces, double offset)
      : side_(offset < 0 ? -1 : 1), open_(openFaces) {
    TopTools_IndexedDataMapOfShapeListOfShape facesAt;
    TopExp::MapShapesAndAncestors(body, TopAbs_EDGE, TopAbs_FACE, facesAt);
    TopExp::MapShapesAndAncestors(body, TopAbs_VERTEX, TopAbs_FACE, facesAt);
    for (const TopoDS_Shape& face : pieces(body, TopAbs_FACE)) {
      if (isOneOf(face, openFaces)) continue;
      Part& part = parts_.emplace_back(face);
      BRepBndLib::Add(face, part.box, false);  // ignore triangles: their box is too small for curved faces
      for (const TopoDS_Shape& edge : pieces(face, TopAbs_EDGE)) {
        for (const TopoDS_Shape& other : facesAt.FindFromKey(edge)) {
          if (!isOneOf(other, openFaces)) continue;
          if (isStep(edge, face, other)) {
            part.borders.push_back(edge);
            for (const TopoDS_Shape& corner : pieces(edge, TopAbs_VERTEX)) part.borders.push_back(corner);
            part.stepsTo.push_back(other);
            steps_.emplace_back(edge, outwardsAt(edge, other));
            continue;
          }
          double least = 1e300, most = -1e300;
          for (const SkinPoint& point : pointsOn(face, 4)) {
            const double height = heightOver(other, point.at);
            least = std::min(least, height);
            most = std::max(most, height);
          }
          if (least <= 0 && most >= 0) continue;
          part.ends.emplace_back(other, least > 0 ? 1 : -1);
          const double turn = outwardsAt(edge, face).Crossed(outwardsAt(edge, other)).Magnitude();
          Joint& rim =
              joints_.emplace_back(Joint{edge, true, std::min(longestMitre, 1.05 / turn), {parts_.size() - 1}});
          BRepBndLib::Add(edge, rim.box, false);
        }
      }
    }
    for (Joint& rim : joints_) rim.ends = parts_[rim.parts[0]].ends;
    const auto partsAt = [&](const TopoDS_Shape& place) {
      std::vector<size_t> all;
      for (size_t i = 0; i < parts_.size(); ++i)
        if (isOneOf(parts_[i].face, {facesAt.FindFromKey(place).begin(), facesAt.FindFromKey(place).end()}))
          all.push_back(i);
      return all;
    };
    BRepClass3d_SolidClassifier inside(body);
    TopTools_IndexedDataMapOfShapeListOfShape edgesAt;
    TopExp::MapShapesAndAncestors(body, TopAbs_VERTEX, TopAbs_EDGE, edgesAt);
    const auto isBulging = [&](const TopoDS_Shape& edge) {  // its faces turn away from the wall
      const TopTools_ListOfShape& faces = facesAt.FindFromKey(edge);
      if (BRep_Tool::Degenerated(TopoDS::Edge(edge)) || faces.Extent() != 2) return true;
      const BRepAdaptor_Curve curve(TopoDS::Edge(edge));
      const gp_Vec turn = outwardsAt(edge, faces.First()) - outwardsAt(edge, faces.Last());
      if (turn.Magnitude() < 1e-4) return true;
      const gp_Pnt middle = curve.Value((curve.FirstParameter() + curve.LastParameter()) / 2);
      inside.Perform(middle.Translated(turn.Normalized() * (1e-3 * std::abs(offset))), 1e-7);
      return (inside.State() == TopAbs_IN) == (offset < 0);
    };
    for (int i = 1; i <= facesAt.Extent(); ++i) {
      const TopoDS_Shape& key = facesAt.FindKey(i);
      const bool isEdge = key.ShapeType() == TopAbs_EDGE;
      if (isEdge && BRep_Tool::Degenerated(TopoDS::Edge(key))) continue;
      const std::vector<size_t> parts = partsAt(key);
      if (parts.empty() || (parts.size() == 1 && (isEdge || !isCone(parts_[parts[0]].face)))) continue;
      const bool isOpen = std::ranges::any_of(facesAt.FindFromIndex(i),
                                              [&](const TopoDS_Shape& face) { return isOneOf(face, openFaces); });
      if (!isEdge && parts.size() == 2 && !isOpen) continue;  // an edge through the vertex is sufficient
      const bool bulges = isEdge ? isBulging(key) : std::ranges::all_of(edgesAt.FindFromKey(key), isBulging);
      if (isEdge) {
        if (isSmooth(key, parts_[parts[0]].face, parts_[parts[1]].face)) continue;
        for (const size_t part : parts) parts_[part].borders.push_back(key);
      }
      if (!bulges) continue;
      const auto endsThere = [&](size_t part) { return isOneOf(key, parts_[part].borders); };
      if (!isEdge && std::ranges::all_of(parts, endsThere)) continue;
      Joint joint{key, false, longestMitre, parts};
      if (isEdge) {
        const gp_Vec both = outwardsAt(key, parts_[joint.parts[0]].face) + outwardsAt(key, parts_[joint.parts[1]].face);
        joint.reach = std::min(joint.reach, 1.05 * 2 / std::max(both.Magnitude(), 1e-3));
        for (const TopoDS_Shape& corner : pieces(key, TopAbs_VERTEX)) {
          if (!std::ranges::all_of(edgesAt.FindFromKey(corner), isBulging)) continue;
          for (const size_t part : partsAt(corner))
            if (!planeOf(parts_[part].face).IsNull()) joint.beside.push_back(part);
        }
      }
      if (!isEdge) {
        for (const TopoDS_Shape& edge : edgesAt.FindFromKey(key)) {
          if (BRep_Tool::Degenerated(TopoDS::Edge(edge))) continue;
          const BRepAdaptor_Curve curve(TopoDS::Edge(edge));
          const double at = BRep_Tool::Parameter(TopoDS::Vertex(key), TopoDS::Edge(edge));
          gp_Pnt point;
          gp_Vec along;
          curve.D1(at, point, along);
          if (at > (curve.FirstParameter() + curve.LastParameter()) / 2) along.Reverse();
          if (along.Magnitude() > 1e-12) joint.edges.push_back(along.Normalized());
        }
      }
      BRepBndLib::Add(key, joint.box, false);
      for (const size_t part : parts) {
        for (const auto& end : parts_[part].ends) {
          const auto stepsThere = [&](size_t other) { return isOneOf(end.first, parts_[other].stepsTo); };
          if (std::ranges::none_of(parts, stepsThere)) joint.ends.push_back(end);
        }
      }
      joints_.push_back(std::move(joint));
    }
  }

  bool holds(const gp_Pnt& point, double thickness) const {
    const TopoDS_Shape there = BRepBuilderAPI_MakeVertex(point).Shape();
    const auto isNear = [&](Bnd_Box box, double distance) {
      box.Enlarge(distance);
      return !box.IsOut(point);
    };
    const auto isCutOff = [&](const std::vector<End>& ends) {
      return std::ranges::any_of(ends, [&](const End& end) { return heightOver(end.first, point) * end.second < 0; });
    };
    for (const Part& part : parts_) {
      if (!isNear(part.box, thickness) || isCutOff(part.ends)) continue;
      const Foot foot = footOn(part.face, point);
      if (foot.distance >= thickness) continue;
      const gp_Vec away(foot.at, point);
      const bool isBeyondBorder = isOneOf(foot.support, part.borders) &&
                                  away.Crossed(normalAt(part.face, foot.at)).Magnitude() > 1e-6 * thickness;
      if (!isBeyondBorder) return true;
    }
    // At a convex edge, the far sides are extended until they meet. At an open face, the far side of a leaning wall is
    // extended to that face.
    for (const Joint& joint : joints_) {
      if (!isNear(joint.box, joint.reach * thickness)) continue;
      const auto isWithin = [&](size_t place) {
        const double height = heightOver(parts_[place].face, point) * side_;
        return height < thickness && (!joint.isRim || height > 0);
      };
      if (!std::ranges::all_of(joint.parts, isWithin) || isCutOff(joint.ends)) continue;
      const BRepExtrema_DistShapeShape shortest(there, joint.shape);
      if (!shortest.IsDone() || shortest.Value() > joint.reach * thickness) continue;
      const auto isFarRound = [&](size_t place) {  // the surface of a fillet continues around its axis
        const TopoDS_Shape& face = parts_[place].face;
        const Handle(Geom_Surface) surface = BRep_Tool::Surface(TopoDS::Face(face));
        if (!surface->IsKind(STANDARD_TYPE(Geom_ElementarySurface)) || !planeOf(face).IsNull()) return false;
        return normalAt(face, point).Dot(normalAt(face, shortest.PointOnShape2(1))) < 0;
      };
      if (std::ranges::any_of(joint.parts, isFarRound)) continue;
      // A curved edge may come round to the back of the face that cuts it off.
      const auto isBeyond = [&](size_t place) {
        const auto depth = [&](const gp_Pnt& p) { return heightOver(parts_[place].face, p) * side_; };
        return depth(point) >= thickness && depth(shortest.PointOnShape2(1)) < 1e-4 * thickness;
      };
      if (std::ranges::any_of(joint.beside, isBeyond)) continue;
      const gp_Vec away(shortest.PointOnShape2(1), point);
      const auto isBeyondIt = [&] {  // nothing else that meets there is nearer
        if (joint.shape.ShapeType() == TopAbs_VERTEX)
          return std::ranges::all_of(joint.edges,
                                     [&](const gp_Vec& edge) { return away.Dot(edge) < 1e-6 * thickness; });
        const gp_Vec one = normalAt(parts_[joint.parts[0]].face, shortest.PointOnShape2(1)) * side_,
                     other = normalAt(parts_[joint.parts[1]].face, shortest.PointOnShape2(1)) * side_;
        const bool isPastEnd =
            shortest.SupportTypeShape2(1) != BRepExtrema_IsOnEdge && !BRep_Tool::IsClosed(joint.shape);
        const gp_Vec along = one.Crossed(other);  // zero if both sides are tangent to an open face
        const double past = along.Magnitude() > 1e-3 ? std::abs(away.Dot(along)) : away.Crossed(one).Magnitude();
        if (isPastEnd && past > 1e-6 * thickness) return false;
        const double common = one.Dot(other), both[] = {away.Dot(one), away.Dot(other)};
        return both[0] - common * both[1] > -1e-6 * thickness && both[1] - common * both[0] > -1e-6 * thickness;
      };
      const auto isBesideEdge = [&] {
        return BRep_Tool::IsClosed(joint.shape) || shortest.SupportTypeShape2(1) == BRepExtrema_IsOnEdge;
      };
      if (joint.isRim ? isBesideEdge() : isBeyondIt()) return true;
    }
    return false;
  }

  std::vector<TopoDS_Shape> steps(double offset) const {
    std::vector<TopoDS_Shape> all;
    for (const auto& [edge, direction] : steps_) all.push_back(BRepPrimAPI_MakePrism(edge, direction * offset).Shape());
    return all;
  }

  // Whether the wall ends at an open face here.
  bool isRim(const gp_Pnt& point) const {
    const auto isOnStep = [&](const std::pair<TopoDS_Shape, gp_Vec>& step) {
      const BRepExtrema_DistShapeShape shortest(BRepBuilderAPI_MakeVertex(point).Shape(), step.first);
      return shortest.IsDone() && gp_Vec(shortest.PointOnShape2(1), point).Crossed(step.second).Magnitude() < 1e-5;
    };
    return std::ranges::any_of(open_,
                               [&](const TopoDS_Shape& face) { return std::abs(heightOver(face, point)) < 1e-5; }) ||
           std::ranges::any_of(steps_, isOnStep);
  }

  // Throws unless `made` has exactly this wall.
  void requireFilledBy(const TopoDS_Shape& made, const TopoDS_Shape& body, double thickness) const {
    constexpr double leeway = 1e-3;
    const double least = thickness * (1 - leeway), most = thickness * (1 + leeway);
    const std::vector<TopoDS_Shape> skin = pieces(body, TopAbs_FACE), walls = pieces(made, TopAbs_FACE);
    const auto steps = [](size_t faces) { return faces < 15 ? 4 : faces < 40 ? 3 : faces < 150 ? 2 : 1; };
    std::vector<Part> skinParts;
    for (const TopoDS_Shape& face : skin) BRepBndLib::Add(face, skinParts.emplace_back(face).box, false);
    const auto isOnSkin = [&](const gp_Pnt& point) {
      return std::ranges::any_of(skinParts, [&](const Part& part) {
        return !part.box.IsOut(point) && footOn(part.face, point).distance < 1e-5;
      });
    };
    for (const TopoDS_Shape& face : walls) {
      for (const SkinPoint& point : pointsOn(face, steps(walls.size()))) {
        if (isRim(point.at) || isOnSkin(point.at)) continue;
        if (holds(point.at, least)) throw Standard_Failure("the wall is too thin");
        if (!holds(point.at, most)) throw Standard_Failure("the wall is too thick");
      }
    }
    const Inside inBody(body), inMade(made);
    for (const Part& part : parts_) {
      for (const SkinPoint& point : pointsOn(part.face, steps(skin.size()))) {
        for (const double depth : {0.5, 1 + 2 * leeway}) {
          const gp_Pnt within = point.at.Translated(point.out * (side_ * depth * thickness));
          const bool isWall = holds(within, least);
          if (isWall != holds(within, most)) continue;  // too close to the surface to decide
          const bool isFilled = isWall && inBody.holds(within) == (side_ < 0);
          if (isFilled == inMade.holds(within) || isRim(within) || isOnSkin(within)) continue;
          throw Standard_Failure(isFilled ? "a gap in the wall" : "it isn't hollow");
        }
      }
    }
  }

 private:
  using End = std::pair<TopoDS_Shape, int>;  // an open face, and the side of it on which the wall is
  struct Part {
    TopoDS_Shape face;
    Bnd_Box box;
    std::vector<End> ends;              // adjacent open faces
    std::vector<TopoDS_Shape> stepsTo;  // open faces that are tangent to it
    std::vector<TopoDS_Shape> borders;  // edges and vertices beyond which other parts define the wall, or there is none
  };
  struct Joint {
    TopoDS_Shape shape;  // a convex edge or vertex
    bool isRim;          // or an edge at an open face
    double reach;        // distance to the corner of the far sides, in multiples of the thickness
    std::vector<size_t> parts;
    std::vector<gp_Vec> edges = {};   // directions of the edges that begin at a vertex
    std::vector<size_t> beside = {};  // parts that cut off the corners at its ends
    Bnd_Box box = {};
    std::vector<End> ends = {};
  };
  static constexpr double longestMitre = 20;
  const int side_;  // 1 if the wall is outside the body, else -1
  const std::vector<TopoDS_Shape> open_;
  std::vector<Part> parts_;
  std::vector<Joint> joints_;
  std::vector<std::pair<TopoDS_Shape, gp_Vec>> steps_;  // edges, and the direction in which their wall rises
};

}  // namespace

TopoDS_Shape offsetSurface(const TopoDS_Shape& face, double offset, double reach) {
  double u1, u2, v1, v2;
  BRepTools::UVBounds(TopoDS::Face(face), u1, u2, v1, v2);
  Handle(Geom_Surface) surface = BRep_Tool::Surface(TopoDS::Face(face));
  // Choose a reference circle that doesn't vanish.
  if (const auto cone = Handle(Geom_ConicalSurface)::DownCast(surface)) {
    const double slope = std::tan(cone->SemiAngle()), up = slope > 0 ? 1 : -1;
    const double tip = -cone->RefRadius() / std::sin(cone->SemiAngle());
    if (((v1 + v2) / 2 - tip) * up < 0) throw Standard_Failure("a cone beyond its tip");
    const double distance = up * (reach + std::abs(offset / std::sin(cone->SemiAngle())));
    gp_Ax3 frame = cone->Position();
    frame.Translate(gp_Vec(frame.Direction()) * distance);
    surface = new Geom_ConicalSurface(frame, cone->SemiAngle(), cone->RefRadius() + distance * slope);
    v1 = 0;
    v2 = up;
    if (v2 < v1) std::swap(v1, v2);
  }
  BRepOffset_Status status = BRepOffset_Good;
  // The kernel offsets cones away from their axis, even if their normals point towards it.
  const auto cone = Handle(Geom_ConicalSurface)::DownCast(surface);
  const bool isInwards = !cone.IsNull() && !cone->Position().Direct();
  const double distance = (face.Orientation() == TopAbs_REVERSED) != isInwards ? -offset : offset;
  const Handle(Geom_Surface) moved = BRepOffset::Surface(surface, distance, status);
  if (status != BRepOffset_Good || moved.IsNull()) return {};
  if (moved->IsKind(STANDARD_TYPE(Geom_ElementarySurface)))
    return extended(BRepBuilderAPI_MakeFace(moved, u1, u2, v1, v2, 1e-7).Face(), reach);
  double low, high;  // other surfaces can only be extended along straight lines
  moved->Bounds(u1, u2, low, high);
  v1 = Precision::IsInfinite(low) ? v1 - reach : low;
  v2 = Precision::IsInfinite(high) ? v2 + reach : high;
  return BRepBuilderAPI_MakeFace(moved, u1, u2, v1, v2, 1e-7).Face();
}

namespace {

// Divides space into cells along the far sides of all walls, and unites those that belong to a wall.
TopoDS_Shape wallsOfCells(const TopoDS_Shape& body, const std::vector<TopoDS_Shape>& openFaces, const WallSpace& space,
                          double offset) {
  const double thickness = std::abs(offset);
  Bnd_Box box;
  BRepBndLib::AddOptimal(body, box, false, false);
  constexpr double room = 4;
  box.Enlarge(room * thickness);
  const double reach = 2 * std::sqrt(box.SquareExtent());
  TopTools_ListOfShape cuts;
  const std::vector<TopoDS_Shape> faces = pieces(body, TopAbs_FACE);
  std::vector<gp_Pln> planes;
  for (const TopoDS_Shape& face : faces) {
    const TopoDS_Shape far = isOneOf(face, openFaces) ? extended(face, reach) : offsetSurface(face, offset, reach);
    if (far.IsNull()) continue;
    if (const auto plane = planeOf(far); !plane.IsNull()) {
      const auto isSame = [&](const gp_Pln& known) {
        return known.Axis().Direction().IsParallel(plane->Axis().Direction(), 1e-9) &&
               known.Distance(plane->Location()) < 1e-7;
      };
      if (std::ranges::any_of(planes, isSame)) continue;
      planes.push_back(plane->Pln());
    }
    cuts.Append(far);
  }
  for (const TopoDS_Shape& step : space.steps(offset)) cuts.Append(step);
  const TopoDS_Shape around =
      offset < 0
          ? body
          : runBoolean<BRepAlgoAPI_Cut>(BRepPrimAPI_MakeBox(box.CornerMin(), box.CornerMax()).Shape(), list(body));
  std::vector<TopoDS_Shape> walls, rest;
  for (const TopoDS_Shape& cell : pieces(runBoolean<BRepAlgoAPI_Splitter>(around, cuts), TopAbs_SOLID)) {
    const bool isWall = std::ranges::any_of(pieces(cell, TopAbs_FACE), [&](const TopoDS_Shape& face) {
      return std::ranges::any_of(pointsOn(face, 1), [&](const SkinPoint& point) {
        return space.holds(point.at.Translated(point.out * (-1e-3 * thickness)), thickness);
      });
    });
    (isWall ? walls : rest).push_back(cell);
  }
  if (walls.empty() || rest.empty()) throw Standard_Failure("there is no room for a wall");
  const std::vector<TopoDS_Shape>& parts = offset < 0 ? rest : walls;
  TopTools_ListOfShape others;
  for (size_t i = 1; i < parts.size(); ++i) others.Append(parts[i]);
  const auto joined = [&] {
    BRepAlgoAPI_Fuse fuse;  // cells only share faces, so nothing intersects
    const TopoDS_Shape made = runBoolean(fuse, parts[0], others);
    return merged(BRepCheck_Analyzer(made).IsValid() ? made : runBoolean<BRepAlgoAPI_Fuse>(parts[0], others));
  };
  const TopoDS_Shape whole = others.IsEmpty() ? parts[0] : joined();
  return offset < 0 ? merged(hollowed(body, whole)) : whole;
}

// Throws if the kernel has left parts of the body solid.
TopoDS_Shape withThinWalls(const TopoDS_Shape& made, const TopoDS_Shape& body,
                           const std::vector<TopoDS_Shape>& openFaces, double thickness) {
  double most = 0;
  for (const TopoDS_Shape& face : pieces(body, TopAbs_FACE)) {
    GProp_GProps area, outline;
    BRepGProp::SurfaceProperties(face, area);
    BRepGProp::LinearProperties(face, outline);
    most += outline.Mass() * thickness * thickness;
    if (!isOneOf(face, openFaces)) most += area.Mass() * std::abs(thickness);
  }
  if (volumeOf(made) > 1.1 * most) throw Standard_Failure("it isn't hollow");
  return made;
}

bool hasSteps(const TopoDS_Shape& body, const std::vector<TopoDS_Shape>& openFaces) {
  TopTools_IndexedDataMapOfShapeListOfShape facesAt;
  TopExp::MapShapesAndAncestors(body, TopAbs_EDGE, TopAbs_FACE, facesAt);
  return std::ranges::any_of(openFaces, [&](const TopoDS_Shape& open) {
    return std::ranges::any_of(pieces(open, TopAbs_EDGE), [&](const TopoDS_Shape& edge) {
      return std::ranges::any_of(facesAt.FindFromKey(edge), [&](const TopoDS_Shape& face) {
        return !isOneOf(face, openFaces) && isStep(edge, face, open);
      });
    });
  });
}

// Offsets all faces, then restores the planes of the open ones.
TopoDS_Shape wallsWithSteps(const TopoDS_Shape& body, const std::vector<TopoDS_Shape>& openFaces, double offset,
                            GeomAbs_JoinType join) {
  BRepOffset_MakeOffset far;
  far.Initialize(body, offset, 1e-7, BRepOffset_Skin, false, false, join);
  TopoDS_Shape skin = solidOf(far);
  for (const TopoDS_Shape& open : openFaces) {
    if (planeOf(open).IsNull()) throw Standard_Failure("an open face that isn't flat");
    const gp_Vec out = outwards(open);
    const std::vector<SkinPoint> points = pointsOn(open, 3);
    const auto isBehind = [&](const TopoDS_Shape& face) {
      const Handle(Geom_Plane) plane = planeOf(face);
      if (plane.IsNull() || outwards(face).Dot(out) < 1 - 1e-9) return false;
      BRepTopAdaptor_FClass2d onFace(TopoDS::Face(face), 1e-7);
      return std::ranges::any_of(points, [&](const SkinPoint& point) {
        const gp_Pnt there = point.at.Translated(out * offset);
        double u, v;
        ElSLib::Parameters(plane->Pln(), there, u, v);
        return plane->Pln().Distance(there) < 1e-6 && onFace.Perform(gp_Pnt2d(u, v)) == TopAbs_IN;
      });
    };
    const std::vector<TopoDS_Shape> faces = pieces(skin, TopAbs_FACE);
    const auto found = std::ranges::find_if(faces, isBehind);
    if (found == faces.end()) throw Standard_Failure("nothing lies behind the open face");
    const TopTools_ListOfShape passed = list(sweptSpace(skin, *found, -offset));
    skin = offset < 0 ? runBoolean<BRepAlgoAPI_Fuse>(skin, passed) : runBoolean<BRepAlgoAPI_Cut>(skin, passed);
  }
  return merged(offset < 0 ? hollowed(body, skin) : hollowed(skin, body));
}

// `join` is how the kernel connects far sides. Some curved ones only meet with GeomAbs_Arc, which adds arcs around
// convex edges.
TopoDS_Shape wallsOf(const TopoDS_Shape& body, const std::vector<TopoDS_Shape>& openFaces, double offset,
                     GeomAbs_JoinType join) {
  if (join == GeomAbs_Arc || hasSteps(body, openFaces)) return wallsWithSteps(body, openFaces, offset, join);
  if (openFaces.empty()) {  // no opening: cut out the inner body
    BRepOffset_MakeOffset inner;
    inner.Initialize(body, offset, 1e-7, BRepOffset_Skin, false, false, GeomAbs_Intersection);
    const TopoDS_Shape skin = solidOf(inner);
    return withThinWalls(offset < 0 ? hollowed(body, skin) : hollowed(skin, body), body, openFaces, offset);
  }
  TopTools_ListOfShape open;
  for (const TopoDS_Shape& face : openFaces) open.Append(face);
  BRepOffsetAPI_MakeThickSolid thick;
  thick.MakeThickSolidByJoin(body, open, offset, 1e-5, BRepOffset_Skin, false, false, GeomAbs_Intersection);
  if (!thick.IsDone()) throw Standard_Failure("no shell");
  return withThinWalls(thick.Shape(), body, openFaces, offset);
}

// Fillets that vanish if all faces are offset by this distance: those of convex edges inwards (negative), those of
// concave edges outwards.
std::vector<TopoDS_Shape> roundingsWithin(const TopoDS_Shape& body, double distance) {
  TopTools_IndexedDataMapOfShapeListOfShape facesAt;
  TopExp::MapShapesAndAncestors(body, TopAbs_EDGE, TopAbs_FACE, facesAt);
  const auto vanishes = [&](const TopoDS_Shape& face) {
    const BRepAdaptor_Surface surface(TopoDS::Face(face));
    BRepLProp_SLProps middle(surface, (surface.FirstUParameter() + surface.LastUParameter()) / 2,
                             (surface.FirstVParameter() + surface.LastVParameter()) / 2, 2, 1e-9);
    if (!middle.IsCurvatureDefined()) return false;
    const double sign = face.Orientation() == TopAbs_REVERSED ? -1 : 1;  // positive if curved towards the normal
    return std::max(sign * middle.MaxCurvature() * distance, sign * middle.MinCurvature() * distance) > 1 - 1e-6;
  };
  const auto goesOnSmoothly = [&](const TopoDS_Shape& face) {
    return std::ranges::any_of(pieces(face, TopAbs_EDGE), [&](const TopoDS_Shape& edge) {
      if (BRep_Tool::Degenerated(TopoDS::Edge(edge))) return false;
      return std::ranges::any_of(facesAt.FindFromKey(edge), [&](const TopoDS_Shape& other) {
        return !other.IsSame(face) && isSmooth(edge, face, other);
      });
    });
  };
  std::vector<TopoDS_Shape> all;
  for (const TopoDS_Shape& face : pieces(body, TopAbs_FACE))
    if (planeOf(face).IsNull() && vanishes(face) && goesOnSmoothly(face)) all.push_back(face);
  return all;
}

// If a fillet's radius isn't larger than the wall thickness, the far side of the wall has a sharp edge there. So
// creates the wall without such fillets, then applies them to the body's own side.
TopoDS_Shape wallsWithSharpEdges(const TopoDS_Shape& body, const std::vector<TopoDS_Shape>& openFaces, double offset,
                                 GeomAbs_JoinType join) {
  const std::vector<TopoDS_Shape> roundings = roundingsWithin(body, offset);
  if (roundings.empty()) throw Standard_Failure("no such roundings");
  const TopoDS_Shape sharp = withoutFaces(body, roundings);
  std::vector<TopoDS_Shape> open;
  for (const TopoDS_Shape& face : openFaces) {
    if (isOneOf(face, roundings)) throw Standard_Failure("an open rounding");
    open.push_back(findSameFace(sharp, face));
  }
  const TopoDS_Shape walls = wallsOf(sharp, open, offset, join);
  WallSpace(sharp, open, offset).requireFilledBy(walls, sharp, std::abs(offset));
  const TopoDS_Shape made = offset > 0 ? runBoolean<BRepAlgoAPI_Cut>(walls, list(body))
                                       : hollowed(body, runBoolean<BRepAlgoAPI_Cut>(sharp, list(walls)));
  const double size = volumeOf(body), byRoundings = size - volumeOf(sharp);  // the volumes must differ by exactly this
  if (std::abs(volumeOf(made) - volumeOf(walls) + (offset > 0 ? byRoundings : -byRoundings)) > 1e-5 * size)
    throw Standard_Failure("a rounding breaks through");
  return merged(made);
}

// Both skins of the wall are known and only meet in the planes of open faces, so they are joined directly. A boolean
// operation would take long to search for intersections of their sides.
TopoDS_Shape wallsOfLoft(const TopoDS_Shape& body, const std::vector<TopoDS_Shape>& openFaces, double offset) {
  const TopoDS_Shape cavity = loftCavity(body, openFaces, offset);
  const TopoDS_Shape &outer = offset < 0 ? body : cavity, &inner = offset < 0 ? cavity : body;
  const auto endAt = [](const TopoDS_Shape& skin, const TopoDS_Shape& open) {
    for (const TopoDS_Shape& face : pieces(skin, TopAbs_FACE)) {
      const auto plane = planeOf(face);
      if (!plane.IsNull() && outwards(face).Dot(outwards(open)) > 0.5 &&
          std::abs(heightOver(open, plane->Location())) < 1e-6)
        return face;
    }
    throw Standard_Failure("an open face that isn't an end");
  };
  BRep_Builder builder;
  TopoDS_Shell skin, hollow;
  builder.MakeShell(skin);
  std::vector<TopoDS_Shape> ends;
  for (const TopoDS_Shape& open : openFaces) {
    const TopoDS_Shape around = endAt(outer, open), hole = endAt(inner, open);
    TopoDS_Shape rim = around.EmptyCopied();
    for (const TopoDS_Shape& outline : pieces(around, TopAbs_WIRE)) builder.Add(rim, outline);
    for (const TopoDS_Shape& outline : pieces(hole, TopAbs_WIRE)) builder.Add(rim, outline.Reversed());
    builder.Add(skin, rim);
    ends.push_back(around);
    ends.push_back(hole);
  }
  if (openFaces.empty()) {
    builder.MakeShell(hollow);
  } else {
    hollow = skin;  // the rims connect both skins
  }
  for (const TopoDS_Shape& face : pieces(outer, TopAbs_FACE))
    if (!isOneOf(face, ends)) builder.Add(skin, face);
  for (const TopoDS_Shape& face : pieces(inner, TopAbs_FACE))
    if (!isOneOf(face, ends)) builder.Add(hollow, face.Reversed());
  TopoDS_Solid made;
  builder.MakeSolid(made);
  skin.Closed(true);
  builder.Add(made, skin);
  if (openFaces.empty()) {
    hollow.Closed(true);
    builder.Add(made, hollow);
  }
  return made;
}

}  // namespace

TopoDS_Shape shelled(const TopoDS_Shape& body, const std::vector<TopoDS_Shape>& openFaces, double offset) {
  const WallSpace space(body, openFaces, offset);
  const struct {
    std::function<TopoDS_Shape()> make;
    bool isChecked = false;
    double patience = 10;  // seconds; the kernel succeeds quickly or never
  } attempts[] = {{[&] { return wallsOfLoft(body, openFaces, offset); }},
                  {[&] { return wallsWithSharpEdges(body, openFaces, offset, GeomAbs_Intersection); }, true},
                  {[&] { return wallsOf(body, openFaces, offset, GeomAbs_Intersection); }},
                  {[&] { return wallsWithSharpEdges(body, openFaces, offset, GeomAbs_Arc); }, true},
                  {[&] { return wallsOf(body, openFaces, offset, GeomAbs_Arc); }},
                  {[&] { return wallsOfCells(body, openFaces, space, offset); }, false, longest}};
  std::string reason;
  for (const auto& attempt : attempts) {
    try {
      // The kernel may crash if offset faces pass each other.
      const TopoDS_Shape made = runInChildProcess(attempt.patience, attempt.make);
      if (!BRepCheck_Analyzer(made).IsValid()) throw Standard_Failure("invalid result");
      if (!attempt.isChecked) space.requireFilledBy(made, body, std::abs(offset));
      return withExactEdges(made);
    } catch (const Standard_Failure& failure) {
      reason = failure.GetMessageString();
    }
  }
  throw Standard_Failure(reason.c_str());
}
