// Changes which part of its surface a face uses, and divides long faces for operations that overlook details of them.
#include <BRepAdaptor_Surface.hxx>
#include <BRepBuilderAPI_Copy.hxx>
#include <BRepCheck_Analyzer.hxx>
#include <BRepLib.hxx>
#include <BRep_CurveOnClosedSurface.hxx>
#include <BRep_TEdge.hxx>
#include <BRep_Tool.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <ShapeBuild_ReShape.hxx>
#include <ShapeUpgrade_FaceDivide.hxx>
#include <ShapeUpgrade_ShapeDivide.hxx>
#include <ShapeUpgrade_SplitSurface.hxx>
#include <ShapeUpgrade_UnifySameDomain.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColStd_HSequenceOfReal.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_IndexedDataMapOfShapeListOfShape.hxx>
#include <TopTools_MapOfShape.hxx>

#include "modeller/shapes.h"

namespace {

// Cuts faces with many knots into parts before an operation and merges what is left of them
// afterwards. The link between the two steps is the surface object itself: withShortFaces() lets
// all parts of a face point to the same one, and withWholeFaces() recognises parts by comparing
// these handles. For that, surfaces are read without their location, since asking for a placed
// surface can return a new copy. Call withShortFaces() first, run the operation on its results,
// then pass these as `sources`. If the check of a result fails, both return the shape without
// their change.
Handle(Geom_Surface) surfaceOf(const TopoDS_Shape& face) {
  TopLoc_Location place;
  return BRep_Tool::Surface(TopoDS::Face(face), place);
}

// Replaces a face's surface by another one with the same parameters.
void setSurface(const TopoDS_Face& face, const Handle(Geom_Surface) & made) {
  TopLoc_Location place;
  const Handle(Geom_Surface) before = BRep_Tool::Surface(face, place);
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
    const auto known = Handle(BRep_TEdge)::DownCast(edge.Current().TShape());
    for (Handle(BRep_CurveRepresentation) & line : known->ChangeCurves()) {
      const auto old = Handle(BRep_CurveOnSurface)::DownCast(line);
      if (old.IsNull() || old->Surface() != before) continue;
      Handle(BRep_CurveOnSurface) now;
      // A seam has two parameter curves on the same surface, and both must be kept. The explorer
      // meets a seam twice, but the second time its entry already names the new surface and is
      // skipped.
      if (const auto seam = Handle(BRep_CurveOnClosedSurface)::DownCast(old); !seam.IsNull())
        now = new BRep_CurveOnClosedSurface(seam->PCurve(), seam->PCurve2(), made, old->Location(), GeomAbs_CN);
      else
        now = new BRep_CurveOnSurface(old->PCurve(), made, old->Location());
      // The new entry doesn't know the part of the curve that the edge uses, so the range is
      // carried over.
      now->SetRange(old->First(), old->Last());
      line = now;
    }
  }
  BRep_Builder().UpdateFace(face, made, place, BRep_Tool::Tolerance(face));
}

constexpr size_t mostKnots = 10;  // in one part of a face

// Divides surfaces between knots, since bodies are often cut at a knot.
class AfterKnots : public ShapeUpgrade_SplitSurface {
  void Compute(bool) override {
    const auto places = [](const std::vector<double>& knots) {
      const Handle(TColStd_HSequenceOfReal) all = new TColStd_HSequenceOfReal;
      // Splits at 40% of the interval after every tenth knot. With 25 knots at 0 to 24 that is at
      // 10.4 and 20.4, while 11 knots give no split.
      for (size_t i = mostKnots; i + 1 < knots.size(); i += mostKnots)
        all->Append(std::lerp(knots[i], knots[i + 1], 0.4));
      return all;
    };
    const auto [u, v] = knotsOf(GeomAdaptor_Surface(mySurface));
    SetUSplitValues(places(u));
    SetVSplitValues(places(v));
  }
};

}  // namespace

// Returns the borders between smooth pieces in u and v, including both ends, so a surface without
// inner breaks gives two values each.
std::array<std::vector<double>, 2> knotsOf(const Adaptor3d_Surface& surface) {
  TColStd_Array1OfReal u(1, surface.NbUIntervals(GeomAbs_CN) + 1), v(1, surface.NbVIntervals(GeomAbs_CN) + 1);
  surface.UIntervals(u, GeomAbs_CN);
  surface.VIntervals(v, GeomAbs_CN);
  return {std::vector(u.begin(), u.end()), std::vector(v.begin(), v.end())};
}

void takeWholeSurfaces(const TopoDS_Shape& body) {
  for (const TopoDS_Shape& face : pieces(body, TopAbs_FACE)) {
    const auto cut = Handle(Geom_RectangularTrimmedSurface)::DownCast(surfaceOf(face));
    // The parameter curves stay usable because a trimmed surface has the parameters of the one it
    // was cut from.
    if (!cut.IsNull()) setSurface(TopoDS::Face(face), cut->BasisSurface());
  }
}

TopoDS_Shape withShortFaces(const TopoDS_Shape& body) {
  const auto isLong = [](const TopoDS_Shape& face) {
    const auto [u, v] = knotsOf(BRepAdaptor_Surface(TopoDS::Face(face)));
    // Matches the split rule of AfterKnots: 12 values are the fewest that lead to a split.
    return std::max(u.size(), v.size()) > mostKnots + 1;
  };
  if (std::ranges::none_of(pieces(body, TopAbs_FACE), isLong)) return body;
  // setSurface() changes shapes in place, so the work is done on a copy and `body` can still be
  // returned untouched.
  const TopoDS_Shape copy = BRepBuilderAPI_Copy(body);
  ShapeUpgrade_ShapeDivide division(copy);
  const Handle(ShapeUpgrade_FaceDivide) tool = new ShapeUpgrade_FaceDivide;
  tool->SetSplitSurfaceTool(new AfterKnots);
  division.SetSplitFaceTool(tool);
  if (!division.Perform()) return body;
  for (const TopoDS_Shape& face : pieces(copy, TopAbs_FACE)) {
    const Handle(Geom_Surface) whole = surfaceOf(face);
    // Gives the parts back the one surface of the undivided face, as withWholeFaces() depends on
    // it.
    for (const TopoDS_Shape& part : pieces(division.GetContext()->Apply(face), TopAbs_FACE))
      if (!part.IsSame(face)) setSurface(TopoDS::Face(part), whole);
  }
  // Has to follow the surface changes, since it fits the edges' curves to the surfaces they now
  // lie on.
  BRepLib::SameParameter(division.Result(), 1e-7, true);
  // Parts that meet at the seam of a closed face would need two parameter curves for it.
  return BRepCheck_Analyzer(division.Result()).IsValid() ? division.Result() : body;
}

TopoDS_Shape withWholeFaces(BRepAlgoAPI_BuilderAlgo& operation, const std::vector<TopoDS_Shape>& sources) {
  TopTools_MapOfShape added;  // edges between parts: only these share a surface
  for (const TopoDS_Shape& source : sources) {
    TopTools_IndexedDataMapOfShapeListOfShape facesAt;
    TopExp::MapShapesAndAncestors(source, TopAbs_EDGE, TopAbs_FACE, facesAt);
    for (int i = 1; i <= facesAt.Extent(); ++i) {
      const TopTools_ListOfShape& faces = facesAt.FindFromIndex(i);
      // Skips borders of open shells, seams that meet the same face twice, and edges between
      // different surfaces.
      if (faces.Extent() < 2 || faces.First().IsSame(faces.Last()) ||
          surfaceOf(faces.First()) != surfaceOf(faces.Last()))
        continue;
      // Records the edge itself as well as its images, because Modified() lists nothing for an
      // edge the operation left alone.
      added.Add(facesAt.FindKey(i));
      for (const TopoDS_Shape& part : operation.Modified(facesAt.FindKey(i))) added.Add(part);
    }
  }
  if (added.IsEmpty()) return operation.Shape();
  ShapeUpgrade_UnifySameDomain whole(operation.Shape(), false);
  // Protects all other edges. Otherwise, faces that merely happen to lie on equal surfaces would
  // be merged as well.
  for (const TopoDS_Shape& edge : pieces(operation.Shape(), TopAbs_EDGE))
    if (!added.Contains(edge)) whole.KeepShape(edge);
  whole.Build();
  return BRepCheck_Analyzer(whole.Shape()).IsValid() ? whole.Shape() : operation.Shape();
}
