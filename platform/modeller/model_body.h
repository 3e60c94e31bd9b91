// Between the files of this library only.
#pragma once
#include <optional>

#include <BRep_Builder.hxx>
#include <Standard_Failure.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Edge.hxx>
#include <TopoDS_Face.hxx>
#include <TopoDS_Shape.hxx>
#include <TopoDS_Wire.hxx>
#include <gp_Pln.hxx>

#include "solids/modeller.h"

struct ModelBody {
  explicit ModelBody(TopoDS_Shape made) : shape(std::move(made)) {}

  TopoDS_Shape shape;
  // Seams and poles are the kernel's own: they are no edges here. Made when first asked for.
  mutable std::vector<TopoDS_Edge> edges;
  mutable std::vector<TopoDS_Face> faces;
  mutable std::unique_ptr<BodyParts> parts;
  mutable std::optional<BodyMeasures> measures;
  mutable std::optional<OdGeExtents3d> box;
  mutable double facetDeviation = 0;             // of the facets that its faces have; 0: none yet
  mutable std::vector<BodyTriangles> triangles;  // these facets or finer ones, once somebody asked for them
  mutable double triangleDeviation = 0;
  mutable std::vector<std::vector<BodyCurve>> isolines;
  mutable int isolineCount = -1;  // none yet
  mutable std::vector<std::shared_ptr<const BodyLines>> lines;
};

const BodyParts& partsOf(const ModelBody& body);
bool isSeam(const TopoDS_Edge& edge, const TopoDS_Face& face);

inline gp_Pnt kernelPoint(const OdGePoint3d& p) { return {p.x, p.y, p.z}; }
inline gp_Vec kernelVector(const OdGeVector3d& v) { return {v.x, v.y, v.z}; }
inline OdGePoint3d pointOf(const gp_Pnt& p) { return {p.X(), p.Y(), p.Z()}; }
inline OdGeVector3d vectorOf(const gp_XYZ& v) { return {v.X(), v.Y(), v.Z()}; }
gp_Pln kernelPlane(const OdGePlane& plane);

TopoDS_Edge edgeOf(const OdGeCurve3d& curve);
void addEdges(const OdGeCurve3d& curve, std::vector<TopoDS_Edge>& edges);  // a chain gives several
BodyCurve curveOf(const TopoDS_Edge& edge);                                // in the edge's own direction

// Arcs of one circle or ellipse that meet come together: outlines and seams divided them.
void joinArcs(std::vector<ProjectedEdge>& edges);
void joinLines(std::vector<ProjectedEdge>& edges);  // likewise those that go on straight

BodyMeasures measuresOf(const TopoDS_Shape& shape);
const OdGeExtents3d& boxOf(const ModelBody& body);

// The faces of a smooth loft, for a solid with those at its ends. It follows the edges that lie behind one another.
using LoftEdges = std::vector<std::vector<TopoDS_Edge>>;  // of each outline, in their order
LoftEdges matchedEdges(const std::vector<TopoDS_Wire>& outlines);
std::vector<TopoDS_Shape> smoothLoft(const LoftEdges& edges, bool hasBentEnds, bool isSolid);
// The same, but it closes in a ring, or leaves its ends as these say.
std::vector<TopoDS_Shape> splineLoft(const std::vector<TopoDS_Wire>& outlines, const LoftEnd* first,
                                     const LoftEnd* last, bool isSolid);

// Lines that bodies show from one side. What can't be done is left out, and told in `error`.
std::vector<ProjectedEdge> projected(const std::vector<BodyShape>& bodies, const OdGeVector3d& towardViewer,
                                     const OdGeVector3d& up, const ProjectionForm& form, std::string& error);

// Who looks at one body that was read looks at the others next: they get their triangles with it, and leave this list.
const std::vector<BodyTriangles>& trianglesOf(const BodyShape& body,
                                              std::vector<std::weak_ptr<const ModelBody>>& others, double deviation);
std::vector<BodyTriangles> dividedTriangles(const ModelBody& body, const DeviationAt& allowed);  // of its facets
const std::vector<std::vector<BodyCurve>>& isolinesOf(const ModelBody& body, int count);         // for each face

// looks.cpp
bool isPainted(const ModelBody& body);
std::shared_ptr<ModelBody> painted(const ModelBody& body, std::span<const PartLook> faces,
                                   std::span<const PartLook> edges);
// Parts that lie on painted ones of the bodies a shape was made of look like these.
BodyShape inherited(const BodyShape& made, std::span<const BodyShape> sources);
// Also those of faces that left their place: what lies on nothing takes the look of the nearest.
BodyShape inheritedWhenMoved(const BodyShape& made, const BodyShape& source, std::span<const int> moved);
// A shape together with the looks of its parts, to pass from a process aside.
TopoDS_Shape packed(const TopoDS_Shape& shape, const std::vector<std::pair<TopoDS_Shape, PartLook>>& looks);
BodyShape unpacked(const TopoDS_Shape& packed);
// The kernel's own form as letters, for bodies that their records don't tell wholly.
std::string exactForm(const TopoDS_Shape& packed);
TopoDS_Shape fromExactForm(std::string_view letters);  // throws
constexpr const char* exactFormRecord = "exact-tolvex-attrib";

std::vector<TopoDS_Shape> readBodies(int version, const BodyRecords& records);  // packed; throws
void writeBody(const ModelBody& body, BodyOutput& out);
void writeRecords(const ModelBody& body, BodyOutput& out);  // without the exact form; throws

constexpr double longest = 30;  // seconds that an operation may take
// Runs in a process aside, so that a crash or an endless loop does no harm. Throws when it gave nothing. Esc ends it,
// but not what reads a file: that would lose bodies.
TopoDS_Shape tryAside(double seconds, const std::function<TopoDS_Shape()>& work, bool endsWithEsc = true);
// Many, by a few processes for all: to start one costs more than most works, so each gets at least `fewest`. They take
// some seconds each at most. Null for what gave nothing.
std::vector<TopoDS_Shape> tryEachAside(double seconds, size_t count, size_t fewest,
                                       const std::function<TopoDS_Shape(size_t)>& work, bool endsWithEsc = true);
