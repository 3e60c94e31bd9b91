#include <BRepAdaptor_Curve.hxx>
#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepMesh_BoundaryParamsRangeSplitter.hxx>
#include <BRepMesh_ConeRangeSplitter.hxx>
#include <BRepMesh_Context.hxx>
#include <BRepMesh_CylinderRangeSplitter.hxx>
#include <BRepMesh_DelaunayBaseMeshAlgo.hxx>
#include <BRepMesh_DelaunayNodeInsertionMeshAlgo.hxx>
#include <BRepMesh_FaceDiscret.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepMesh_MeshAlgoFactory.hxx>
#include <BRepMesh_ModelPreProcessor.hxx>
#include <BRepMesh_NURBSRangeSplitter.hxx>
#include <BRepMesh_SphereRangeSplitter.hxx>
#include <BRepMesh_TorusRangeSplitter.hxx>
#include <BRepTools.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <Geom2d_Curve.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <IMeshData_Curve.hxx>
#include <IMeshData_Edge.hxx>
#include <IMeshData_Model.hxx>
#include <IMeshData_PCurve.hxx>
#include <IMeshTools_Parameters.hxx>
#include <Poly_PolygonOnTriangulation.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp_Explorer.hxx>

#include <array>
#include <atomic>
#include <thread>

#include "core/child_process.h"
#include "geometry/trapezoids.h"
#include "modeller/shapes.h"

namespace {

double sizeOf(const ModelBody& body) {
  const OdGeExtents3d& box = boxOf(body);
  const double size = box.isValid() ? box.minPoint.distanceTo(box.maxPoint) : 0;
  return size > 0 ? size : 1;
}

double stepped(double deviation) {  // rounds, so that not every zoom step needs new triangles
  return std::exp2(2 * std::floor(std::log2(deviation) / 2));
}

// Removes isolated vertices from faces. These remain where another body touched a face in one point, and make the
// kernel's triangulation fail.
void removeLonePoints(const TopoDS_Shape& body) {
  for (TopoDS_Shape& face : pieces(body, TopAbs_FACE)) {
    for (const TopoDS_Shape& point : pieces(face, TopAbs_VERTEX, TopAbs_EDGE)) {
      face.Free(true);
      BRep_Builder().Remove(face, point);
      face.Free(false);
    }
  }
}

// It also fails if outlines touch, because rounding makes them intersect. Triangulates such a planar face here, with
// the same points on its edges as the adjacent faces.
void fill(const TopoDS_Face& face, double deviation) {
  std::vector<OdGePoint2dArray> outlines;
  for (const TopoDS_Shape& wire : pieces(face, TopAbs_WIRE)) {
    OdGePoint2dArray& outline = outlines.emplace_back();
    for (BRepTools_WireExplorer edges(TopoDS::Wire(wire), face); edges.More(); edges.Next()) {
      double from, until;
      const Handle(Geom2d_Curve) pcurve = BRep_Tool::CurveOnSurface(edges.Current(), face, from, until);
      Handle(Poly_PolygonOnTriangulation) corners;
      Handle(Poly_Triangulation) neighbour;
      TopLoc_Location place;
      BRep_Tool::PolygonOnTriangulation(edges.Current(), corners, neighbour, place);
      if (pcurve.IsNull() || corners.IsNull()) return;
      const int count = corners->NbNodes();
      const bool isBack = edges.Current().Orientation() == TopAbs_REVERSED;
      for (int i = 1; i < count; ++i) {
        const gp_Pnt2d corner = pcurve->Value(corners->Parameter(isBack ? count + 1 - i : i));
        outline.append({corner.X(), corner.Y()});
      }
    }
  }
  const std::vector<Trapezoid> parts = trapezoidsOf(outlines);
  if (parts.empty()) return;
  const Handle(Poly_Triangulation) mesh = new Poly_Triangulation(4 * int(parts.size()), 2 * int(parts.size()), false);
  mesh->Deflection(deviation);
  TopLoc_Location place;
  const Handle(Geom_Surface) plane = BRep_Tool::Surface(face, place);
  int node = 0, triangle = 0;
  for (const Trapezoid& part : parts) {
    mesh->SetNode(++node, plane->Value(part.lowLeft, part.low));
    mesh->SetNode(++node, plane->Value(part.lowRight, part.low));
    mesh->SetNode(++node, plane->Value(part.highRight, part.high));
    mesh->SetNode(++node, plane->Value(part.highLeft, part.high));
    mesh->SetTriangle(++triangle, {node - 3, node - 2, node - 1});
    mesh->SetTriangle(++triangle, {node - 3, node - 1, node});
  }
  BRep_Builder().UpdateFace(face, mesh);
}

// Arranges the points inside a conical face in rows, each at half the distance from the apex of the previous one. The
// kernel would space them by the smallest radius: hundreds of thousands on a needle.
class ConeRows final : public BRepMesh_ConeRangeSplitter {
 public:
  Handle(IMeshData::ListOfPnt2d) GenerateSurfaceNodes(const IMeshTools_Parameters& wanted) const override {
    const Handle(IMeshData::ListOfPnt2d) corners = new IMeshData::ListOfPnt2d();
    const gp_Cone cone = GetSurface()->Cone();
    const double apex = -cone.RefRadius() / std::sin(cone.SemiAngle());
    const auto [from, until] = GetRangeU();
    std::pair<int, int> counts;
    const double step = GetSplitSteps(wanted, counts).first;
    double near = GetRangeV().first - apex, far = GetRangeV().second - apex;
    if (std::abs(near) > std::abs(far)) std::swap(near, far);
    for (double row = far / 2; std::abs(row) > std::max(1.5 * std::abs(near), std::abs(far) / 2000); row /= 2) {
      for (double at = from + step; at < until - step / 2; at += step) corners->Append(gp_Pnt2d(at, apex + row));
    }
    return corners;
  }
};
// The kernel would also divide the seam of a cone that finely, unless it already has an inner point.
class DividedSeams final : public BRepMesh_ModelPreProcessor {
  bool performInternal(const Handle(IMeshData_Model) & model, const IMeshTools_Parameters& wanted,
                       const Message_ProgressRange& range) override {
    for (int i = 0; i < model->EdgesNb(); ++i) {
      const IMeshData::IEdgeHandle edge = model->GetEdge(i);
      const IMeshData::ICurveHandle& curve = edge->GetCurve();
      if (edge->PCurvesNb() != 2 || edge->GetPCurve(0)->GetFace() != edge->GetPCurve(1)->GetFace() ||
          edge->GetPCurve(0)->GetFace()->GetSurface()->GetType() != GeomAbs_Cone || curve->ParametersNb() != 2)
        continue;
      const double middle = (curve->GetParameter(0) + curve->GetParameter(1)) / 2;
      curve->InsertPoint(1, BRepAdaptor_Curve(edge->GetEdge()).Value(middle), middle);
      for (int side : {0, 1}) {
        const IMeshData::IPCurveHandle& pcurve = edge->GetPCurve(side);
        const gp_Pnt2d at = (pcurve->GetPoint(0).XY() + pcurve->GetPoint(1).XY()) / 2;
        pcurve->InsertPoint(1, at, middle);
      }
    }
    return BRepMesh_ModelPreProcessor::performInternal(model, wanted, range);
  }
};
// The kernel registers each triangle in all grid cells that its circumcircle covers. For some surfaces it would choose
// so many cells that long triangles take minutes. The default number is sufficient.
template <class Corners>
class FewCells final : public BRepMesh_DelaunayNodeInsertionMeshAlgo<Corners, BRepMesh_DelaunayBaseMeshAlgo> {
  std::pair<int, int> getCellsCount(int) override { return {-1, -1}; }
};
class MeshingAlgorithms final : public BRepMesh_MeshAlgoFactory {
  Handle(IMeshTools_MeshAlgo) GetAlgo(GeomAbs_SurfaceType type, const IMeshTools_Parameters& wanted) const override {
    switch (type) {
      case GeomAbs_Plane:
        return BRepMesh_MeshAlgoFactory::GetAlgo(type, wanted);
      case GeomAbs_Sphere:
        return new FewCells<BRepMesh_SphereRangeSplitter>();
      case GeomAbs_Cylinder:
        return new FewCells<BRepMesh_CylinderRangeSplitter>();
      case GeomAbs_Cone:
        return new FewCells<ConeRows>();
      case GeomAbs_Torus:
        return new FewCells<BRepMesh_TorusRangeSplitter>();
      case GeomAbs_SurfaceOfRevolution:
        return new FewCells<BRepMesh_BoundaryParamsRangeSplitter>();
      default:
        return new FewCells<BRepMesh_NURBSRangeSplitter>();
    }
  }
};

// Triangulates the faces. The triangles are stored in the shape; a finer triangulation replaces a coarser one. The
// kernel is very slow if the triangles are very fine or a surface bends sharply. So it only follows the outlines of the
// faces, and the triangles are refined later.
void meshed(const ModelBody& body, double deviation) {
  constexpr double usual = 1.0 / 300, finest = 1.0 / 2048;
  const double size = sizeOf(body);
  deviation = std::max(stepped(deviation > 0 ? deviation : size * usual), size * finest);
  if (body.facetDeviation > 0 && body.facetDeviation <= deviation) return;  // the existing ones are fine enough
  body.facetDeviation = deviation;
  body.triangles.clear();
  body.isolineCount = -1;
  body.lines.clear();
  if (BRep_Tool::MaxTolerance(body.shape, TopAbs_EDGE) > size) return;  // invalid: its edges are far from its faces
  try {
    removeLonePoints(body.shape);
    IMeshTools_Parameters wanted;
    wanted.Deflection = deviation;
    wanted.Angle = 0.35;
    wanted.ControlSurfaceDeflection = false;
    wanted.MinSize = deviation / 100;  // otherwise the ends of thin pipes get only two points
    const Handle(BRepMesh_Context) context = new BRepMesh_Context();
    context->SetFaceDiscret(new BRepMesh_FaceDiscret(new MeshingAlgorithms()));
    context->SetPreProcessor(new DividedSeams());
    BRepMesh_IncrementalMesh mesher;
    mesher.SetShape(body.shape);
    mesher.ChangeParameters() = wanted;
    mesher.Perform(context);
    for (const TopoDS_Shape& one : pieces(body.shape, TopAbs_FACE)) {
      const TopoDS_Face& face = TopoDS::Face(one);
      TopLoc_Location place;
      if (BRep_Tool::Triangulation(face, place).IsNull() && BRepAdaptor_Surface(face, false).GetType() == GeomAbs_Plane)
        fill(face, deviation);
    }
  } catch (const Standard_Failure&) {  // the remaining faces aren't drawn
  }
}

// Whether a face covers the complete rectangle of its parameters.
bool fillsItsRange(const TopoDS_Face& face) {
  double low[2], high[2];
  BRepTools::UVBounds(face, low[0], high[0], low[1], high[1]);
  const double near[] = {1e-6 * (high[0] - low[0]), 1e-6 * (high[1] - low[1])};
  for (TopExp_Explorer edges(face, TopAbs_EDGE); edges.More(); edges.Next()) {
    double from, until;
    const Handle(Geom2d_Curve) line = BRep_Tool::CurveOnSurface(TopoDS::Edge(edges.Current()), face, from, until);
    if (line.IsNull()) return false;
    const gp_Pnt2d a = line->Value(from), b = line->Value((from + until) / 2), c = line->Value(until);
    const auto runsAlong = [&](int axis, double side) {
      return std::ranges::all_of(std::array{a, b, c}, [&](const gp_Pnt2d& p) {
        return std::abs((axis ? p.Y() : p.X()) - side) <= near[axis];
      });
    };
    if (!runsAlong(0, low[0]) && !runsAlong(0, high[0]) && !runsAlong(1, low[1]) && !runsAlong(1, high[1]))
      return false;
  }
  return true;
}

// Whether a face is straight along u or v. Tests points, since files may store such surfaces as splines.
bool isStraight(const BRepAdaptor_Surface& face, int axis) {
  const auto at = [&](double along, double across) {
    return face.Value(std::lerp(face.FirstUParameter(), face.LastUParameter(), axis ? across : along),
                      std::lerp(face.FirstVParameter(), face.LastVParameter(), axis ? along : across));
  };
  for (double across : {0.1, 0.5, 0.9}) {
    const gp_Vec chord(at(0.1, across), at(0.9, across));
    for (double along : {0.3, 0.5, 0.7}) {
      const gp_Vec part(at(0.1, across), at(along, across));
      if (chord.Crossed(part).Magnitude() > 1e-6 * chord.SquareMagnitude()) return false;
    }
  }
  return true;
}

// Adds curves of constant u and v, trimmed to the face with the help of its triangles.
void addIsolines(const TopoDS_Face& face, int count, std::vector<BodyCurve>& lines) {
  TopLoc_Location place;
  const Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(face, place);
  Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  // Surfaces from files are trimmed to their range.
  if (const auto cut = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface)) surface = cut->BasisSurface();
  const bool isWhole = fillsItsRange(face);
  if (surface.IsNull() || (!isWhole && (mesh.IsNull() || !mesh->HasUVNodes()))) return;
  double low[2], high[2];
  BRepTools::UVBounds(face, low[0], high[0], low[1], high[1]);
  const BRepAdaptor_Surface shape(face);
  const bool straight[] = {isStraight(shape, 0), isStraight(shape, 1)};
  for (int axis = 0; axis < 2; ++axis) {
    // A surface that is straight in one direction has isolines only in that direction.
    if (straight[axis] && !straight[1 - axis]) continue;
    for (int i = 0; i < count; ++i) {
      const bool isClosed = axis == 0 ? shape.IsUClosed() : shape.IsVClosed();
      const double at = low[axis] + (high[axis] - low[axis]) * (isClosed ? i : i + 1) / (isClosed ? count : count + 1);
      std::vector<std::pair<double, double>> spans;
      if (isWhole) spans.push_back({low[1 - axis], high[1 - axis]});
      for (int t = 1; !isWhole && t <= mesh->NbTriangles(); ++t) {
        int corner[3];
        mesh->Triangle(t).Get(corner[0], corner[1], corner[2]);
        double from = 1e300, until = -1e300;
        for (int side = 0; side < 3; ++side) {
          const gp_Pnt2d a = mesh->UVNode(corner[side]), b = mesh->UVNode(corner[(side + 1) % 3]);
          const double da = (axis ? a.Y() : a.X()) - at, db = (axis ? b.Y() : b.X()) - at;
          if (da * db > 0 || da == db) continue;
          const double v = (axis ? a.X() : a.Y()) + ((axis ? b.X() : b.Y()) - (axis ? a.X() : a.Y())) * da / (da - db);
          from = std::min(from, v);
          until = std::max(until, v);
        }
        if (until > from) spans.push_back({from, until});
      }
      std::sort(spans.begin(), spans.end());
      const double gap = 1e-7 * (high[1 - axis] - low[1 - axis]);
      for (size_t s = 0; s < spans.size();) {
        auto [from, until] = spans[s++];
        while (s < spans.size() && spans[s].first <= until + gap) until = std::max(until, spans[s++].second);
        if (until - from < 10 * gap) continue;
        try {
          const Handle(Geom_Curve) curve = axis ? surface->VIso(at) : surface->UIso(at);
          BRepBuilderAPI_MakeEdge edge(curve, from, until);
          if (edge.IsDone()) lines.push_back(curveOf(edge.Edge()));
        } catch (const Standard_Failure&) {  // shorter than its parameters suggest
        }
      }
    }
  }
}

}

// Bodies from one file are usually drawn together, so this triangulates all of them in parallel. They share no parts,
// which makes that safe.
static void meshWithOthers(const BodyShape& body, std::vector<std::weak_ptr<const ModelBody>>& others,
                           double deviation) {
  if (std::ranges::none_of(others, [&](const auto& one) { return one.lock() == body; })) return;
  std::vector<BodyShape> bodies;
  for (const auto& one : others)
    if (auto shape = one.lock()) bodies.push_back(std::move(shape));
  others.clear();
  std::atomic<size_t> next = 0;
  const auto work = [&] {
    for (size_t i; (i = next++) < bodies.size();) {
      try {
        meshed(*bodies[i], deviation);
      } catch (const Standard_Failure&) {  // reported when the body is drawn
      }
    }
  };
  std::vector<std::jthread> helpers;
  const size_t most = isChildProcess() ? 1 : std::clamp(std::thread::hardware_concurrency(), 1u, 8u);
  for (size_t i = 1; i < std::min(most, bodies.size() / 8); ++i) helpers.emplace_back(work);
  work();
}

const std::vector<BodyTriangles>& trianglesOf(const BodyShape& body,
                                              std::vector<std::weak_ptr<const ModelBody>>& others, double deviation) {
  partsOf(*body);
  meshWithOthers(body, others, deviation);
  meshed(*body, deviation);
  std::vector<BodyTriangles>& all = body->triangles;
  const double wanted =
      std::max(stepped(deviation > 0 ? deviation : body->facetDeviation), sizeOf(*body) * Modeller::finestTriangles);
  if (!all.empty() && body->triangleDeviation <= wanted) return all;
  const double allowed = body->triangleDeviation = std::min(wanted, body->facetDeviation);
  return all = dividedTriangles(*body, [allowed](const OdGePoint3d&, double) { return allowed; });
}

const std::vector<std::vector<BodyCurve>>& isolinesOf(const ModelBody& body, int count) {
  std::vector<std::vector<BodyCurve>>& lines = body.isolines;
  if (count == body.isolineCount) return lines;
  const BodyParts& all = partsOf(body);
  lines.assign(all.faces.size(), {});
  if (count > 0) {
    bool isCut = false;
    for (size_t i = 0; i < all.faces.size(); ++i) isCut |= !all.faces[i].isPlanar && !fillsItsRange(body.faces[i]);
    if (isCut) meshed(body, 0);
    for (size_t i = 0; i < all.faces.size(); ++i) {
      if (!all.faces[i].isPlanar) addIsolines(body.faces[i], count, lines[i]);
    }
  }
  body.isolineCount = count;
  return lines;
}
