// Conversion of curves between the platform and the modelling kernel, and the list of a body's faces, edges and
// vertices.
#include <BRepAdaptor_Curve.hxx>
#include <BRepBuilderAPI_MakeEdge.hxx>
#include <BRepTools.hxx>
#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <Precision.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_IndexedMapOfShape.hxx>

#include "geometry/arc3d.h"
#include "geometry/composite3d.h"
#include "geometry/ellipse3d.h"
#include "geometry/linear3d.h"
#include "geometry/nurbs3d.h"
#include "modeller/model_body.h"

// The Y axis follows from the normal and u in a right-handed frame, so v isn't needed.
gp_Pln kernelPlane(const OdGePlane& plane) {
  OdGePoint3d origin;
  OdGeVector3d u, v;
  plane.get(origin, u, v);
  return gp_Pln(gp_Ax3(kernelPoint(origin), gp_Dir(kernelVector(plane.normal())), gp_Dir(kernelVector(u))));
}

// The kernel wants each knot value once, with its multiplicity, where the platform repeats it: 0 0
// 0 0 1 1 1 1 becomes the values 0 and 1 with 4 and 4. Both kernel arrays count from 1.
static Handle(Geom_BSplineCurve) splineOf(const OdGeNurbsData& data) {
  if (!data.isValid()) throw Standard_Failure("no curve");
  std::vector<std::pair<double, int>> knots;
  for (double knot : data.knots) {
    // Knots that differ by no more than rounding count as one, since the kernel requires distinct,
    // increasing values.
    if (knots.empty() || knot - knots.back().first > 1e-12) knots.push_back({knot, 0});
    ++knots.back().second;
  }
  TColStd_Array1OfReal values(1, int(knots.size()));
  TColStd_Array1OfInteger times(1, int(knots.size()));
  for (size_t i = 0; i < knots.size(); ++i) {
    values(int(i) + 1) = knots[i].first;
    // The kernel accepts no multiplicity above degree + 1.
    times(int(i) + 1) = std::min(knots[i].second, data.degree + 1);
  }
  const int count = data.points.length();
  TColgp_Array1OfPnt points(1, count);
  TColStd_Array1OfReal weights(1, count);
  for (int i = 0; i < count; ++i) {
    points(i + 1) = kernelPoint(data.points[i]);
    weights(i + 1) = data.isRational() ? data.weights[i] : 1;
  }
  return new Geom_BSplineCurve(points, weights, values, times, data.degree);
}

// Segments, arcs and most ellipses keep their exact kind, which the kernel handles better than
// splines; other curves are converted to splines.
TopoDS_Edge edgeOf(const OdGeCurve3d& curve) {
  using Make = BRepBuilderAPI_MakeEdge;
  if (curve.type() == OdGeType::lineSeg) {
    const OdGeInterval range = curve.getInterval();
    return Make(kernelPoint(curve.evalPoint(range.lowerBound())), kernelPoint(curve.evalPoint(range.upperBound())));
  }
  if (curve.type() == OdGeType::circArc) {
    const auto& arc = static_cast<const OdGeCircArc3d&>(curve);
    // The reference vector becomes the X direction, from which the kernel measures angles, so the
    // start and end angles can be used unchanged.
    const gp_Ax2 frame(kernelPoint(arc.center()), gp_Dir(kernelVector(arc.normal())),
                       gp_Dir(kernelVector(arc.refVec())));
    return Make(gp_Circ(frame, arc.radius()), arc.startAng(), arc.endAng());
  }
  if (curve.type() == OdGeType::ellipArc) {
    const auto& arc = static_cast<const OdGeEllipArc3d&>(curve);
    // The kernel refuses an ellipse whose major radius is the smaller one, so such an arc goes on
    // to the spline below.
    if (arc.majorRadius() >= arc.minorRadius()) {
      const gp_Ax2 frame(kernelPoint(arc.center()), gp_Dir(kernelVector(arc.normal())),
                         gp_Dir(kernelVector(arc.majorAxis())));
      const OdGeInterval range = arc.getInterval();
      return Make(gp_Elips(frame, arc.majorRadius(), arc.minorRadius()), range.lowerBound(), range.upperBound());
    }
  }
  return Make(splineOf(OdGeNurbCurve3d::fromCurve(curve).data()));
}

// Composite curves may be nested, so their pieces are taken apart recursively, in order.
void addEdges(const OdGeCurve3d& curve, std::vector<TopoDS_Edge>& edges) {
  if (curve.type() == OdGeType::compositeCurve) {
    const auto& chain = static_cast<const OdGeCompositeCurve3d&>(curve);
    for (int i = 0; i < chain.numPieces(); ++i) addEdges(chain.piece(i), edges);
  } else if (curve.length() > Precision::Confusion()) {  // a shorter curve would have the same vertex at both ends
    edges.push_back(edgeOf(curve));
  }
}

// The result runs in the direction of the edge, including its orientation. Lines, circles and
// ellipses are recognised by kind; anything else becomes a spline, or a segment if it turns out to
// be straight.
BodyCurve curveOf(const TopoDS_Edge& edge) {
  double from = 0, until = 0;
  Handle(Geom_Curve) shape = BRep_Tool::Curve(edge, from, until);
  if (shape.IsNull()) throw Standard_Failure("an edge without a curve");
  // The trimming would hide the kind of the curve beneath; the edge's own range still limits it.
  if (auto trimmed = Handle(Geom_TrimmedCurve)::DownCast(shape)) shape = trimmed->BasisCurve();
  OdGeCurve3dPtr curve;
  if (shape->IsKind(STANDARD_TYPE(Geom_Line))) {
    curve = std::make_unique<OdGeLineSeg3d>(pointOf(shape->Value(from)), pointOf(shape->Value(until)));
  } else if (auto circle = Handle(Geom_Circle)::DownCast(shape)) {
    const gp_Ax2& frame = circle->Position();
    curve = std::make_unique<OdGeCircArc3d>(pointOf(frame.Location()), vectorOf(frame.Direction().XYZ()),
                                            vectorOf(frame.XDirection().XYZ()), circle->Radius(), from, until);
  } else if (auto ellipse = Handle(Geom_Ellipse)::DownCast(shape)) {
    const gp_Ax2& frame = ellipse->Position();
    curve = std::make_unique<OdGeEllipArc3d>(pointOf(frame.Location()), vectorOf(frame.XDirection().XYZ()),
                                             vectorOf(frame.YDirection().XYZ()), ellipse->MajorRadius(),
                                             ellipse->MinorRadius(), from, until);
  } else {
    // Trimmed first, so that the spline covers only the part used by the edge.
    const Handle(Geom_BSplineCurve) spline =
        GeomConvert::CurveToBSplineCurve(new Geom_TrimmedCurve(shape, from, until));
    OdGeNurbsData data;
    data.degree = spline->Degree();
    for (int i = 1; i <= spline->NbKnots(); ++i) {
      // The reverse of splineOf(): a knot of multiplicity 4 is written four times.
      for (int n = 0; n < spline->Multiplicity(i); ++n) data.knots.push_back(spline->Knot(i));
    }
    for (int i = 1; i <= spline->NbPoles(); ++i) {
      data.points.append(pointOf(spline->Pole(i)));
      if (spline->IsRational()) data.weights.append(spline->Weight(i));
    }
    const OdGePoint3d from = data.points.front(), to = data.points.back();
    const OdGeVector3d along = to - from;
    // Both products below are scaled by the length of the chord, so the tolerance grows with its
    // square. For a chord of 10, size is 100 and near 1e-7, which allows a pole to lie 1e-8 off
    // the line.
    const double size = along.dotProduct(along), near = 1e-9 * size;
    // An arc seen edge-on may extend beyond its ends and turn back.
    const bool isStraight = !along.isZeroLength() && std::ranges::all_of(data.points, [&](const OdGePoint3d& p) {
      const double at = (p - from).dotProduct(along);
      return (p - from).crossProduct(along).length() <= near && at >= -near && at <= size + near;
    });
    if (isStraight)
      curve = std::make_unique<OdGeLineSeg3d>(from, to);
    else
      curve = std::make_unique<OdGeNurbCurve3d>(std::move(data));
  }
  if (edge.Orientation() == TopAbs_REVERSED) curve->reverseParam();
  return curve;
}

static bool isPlane(const TopoDS_Face& face, OdGePlane& plane) {
  Handle(Geom_Surface) surface = BRep_Tool::Surface(face);
  if (auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface)) surface = trimmed->BasisSurface();
  const auto flat = Handle(Geom_Plane)::DownCast(surface);
  if (flat.IsNull()) return false;
  const gp_Ax3& frame = flat->Position();
  // The plane's normal should follow the face, not the surface. A reversed face turns it, and so
  // does a left-handed frame, whose direction is opposite to the surface normal; the two together
  // cancel out.
  const double side = (face.Orientation() == TopAbs_REVERSED) == frame.Direct() ? -1 : 1;
  plane.set(pointOf(frame.Location()), vectorOf(frame.Direction().XYZ()) * side);
  return true;
}

// A face uses a seam edge twice. The kernel's own flag isn't enough: it may stay set after the face was cut along the
// seam.
bool isSeam(const TopoDS_Edge& edge, const TopoDS_Face& face) {
  if (!BRep_Tool::IsClosed(edge, face)) return false;
  int passes = 0;
  // IsSame() ignores orientation, so the forward and the reversed use of the edge both count.
  for (TopExp_Explorer e(face, TopAbs_EDGE); e.More(); e.Next()) passes += e.Current().IsSame(edge);
  return passes > 1;
}

// Worked out at the first call and kept in the body, so the kept parts must be dropped if the
// shape changes. Edges and faces are numbered from 0, and the same number finds the kernel's shape
// in body.edges or body.faces.
const BodyParts& partsOf(const ModelBody& body) {
  if (body.parts) return *body.parts;
  auto parts = std::make_unique<BodyParts>();
  TopTools_IndexedMapOfShape faces, vertices;
  TopTools_IndexedDataMapOfShapeListOfShape edges;
  TopExp::MapShapes(body.shape, TopAbs_FACE, faces);
  TopExp::MapShapes(body.shape, TopAbs_VERTEX, vertices);
  TopExp::MapShapesAndUniqueAncestors(body.shape, TopAbs_EDGE, TopAbs_FACE, edges);
  // Translates the kernel's edge numbers, which start at 1, into places in the list; -1 stays for
  // edges that are left out.
  std::vector<int> placeOfEdge(size_t(edges.Extent()) + 1, -1);
  // A call that ended in an exception may have left some entries behind.
  body.edges.clear();
  body.faces.clear();
  for (int i = 1; i <= edges.Extent(); ++i) {
    // The curve is stored for the forward edge; each loop notes for itself whether it passes the
    // edge in reverse.
    const TopoDS_Edge edge = TopoDS::Edge(edges.FindKey(i).Oriented(TopAbs_FORWARD));
    // Such an edge, like the one at the pole of a sphere, has no curve in space, and curveOf()
    // would throw.
    if (BRep_Tool::Degenerated(edge)) continue;
    BodyParts::Edge part;
    bool isSeam = false;
    for (const TopoDS_Shape& around : edges(i)) {
      isSeam |= ::isSeam(edge, TopoDS::Face(around));
      part.faces.push_back(faces.FindIndex(around) - 1);
    }
    // A seam only closes the surface on itself, as along the side of a cylinder, and doesn't bound
    // the face.
    if (isSeam) continue;
    part.curve = curveOf(edge);
    // Smoothness is a relation between two faces, so a free edge or one shared by more faces keeps
    // the default.
    if (part.faces.size() == 2) {
      const auto one = TopoDS::Face(faces(part.faces[0] + 1)), other = TopoDS::Face(faces(part.faces[1] + 1));
      part.isSmooth =
          BRep_Tool::HasContinuity(edge, one, other) && BRep_Tool::Continuity(edge, one, other) != GeomAbs_C0;
    }
    placeOfEdge[size_t(i)] = int(parts->edges.size());
    parts->edges.push_back(std::move(part));
    body.edges.push_back(edge);
  }
  // Goes in the order of the map, so the face numbers stored with the edges above fit this list.
  for (int i = 1; i <= faces.Extent(); ++i) {
    const TopoDS_Face face = TopoDS::Face(faces(i));
    BodyParts::Face part;
    part.isPlanar = isPlane(face, part.plane);
    const TopoDS_Wire outer = BRepTools::OuterWire(face);
    for (TopExp_Explorer wires(face, TopAbs_WIRE); wires.More(); wires.Next()) {
      const TopoDS_Wire wire = TopoDS::Wire(wires.Current());
      std::vector<BodyParts::Bound> loop;
      // Includes the edges that are left out of the loop, because the check of the direction needs
      // true neighbours.
      std::vector<TopoDS_Edge> walked;
      for (BRepTools_WireExplorer walk(wire, face); walk.More(); walk.Next()) {
        walked.push_back(walk.Current());
        const int place = placeOfEdge[size_t(edges.FindIndex(walk.Current()))];
        if (place >= 0) loop.push_back({place, walk.Current().Orientation() == TopAbs_REVERSED});
      }
      // Nothing remains of a wire made only of seams and degenerate edges, so a full sphere has a
      // face without loops.
      if (loop.empty()) continue;
      // The explorer goes against the direction of the edges on some faces that are turned round.
      if (walked.size() > 1 && !TopExp::LastVertex(walked[0], true).IsSame(TopExp::FirstVertex(walked[1], true)))
        std::reverse(loop.begin(), loop.end());
      // The outer loop goes to the front, whatever the order of the wires; holes follow in the
      // order found.
      part.loops.insert(wire.IsSame(outer) ? part.loops.begin() : part.loops.end(), std::move(loop));
    }
    parts->faces.push_back(std::move(part));
    body.faces.push_back(face);
  }
  for (int i = 1; i <= vertices.Extent(); ++i)
    parts->vertices.push_back(pointOf(BRep_Tool::Pnt(TopoDS::Vertex(vertices(i)))));
  for (TopExp_Explorer e(body.shape, TopAbs_SOLID); e.More(); e.Next()) ++parts->solids;
  // Counts only the faces that belong to no solid.
  for (TopExp_Explorer e(body.shape, TopAbs_FACE, TopAbs_SOLID); e.More(); e.Next()) ++parts->sheets;
  // Stored last, so that after an exception the next call starts again instead of returning half a
  // list.
  body.parts = std::move(parts);
  return *body.parts;
}
