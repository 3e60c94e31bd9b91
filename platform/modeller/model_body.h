// Internal header of the library: the body class that is opaque to the rest of the program, and functions shared by
// several sources.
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
  // Without seams and poles, which are artefacts of the kernel. Created lazily.
  mutable std::vector<TopoDS_Edge> edges;
  mutable std::vector<TopoDS_Face> faces;
  mutable std::unique_ptr<BodyParts> parts;
  mutable std::optional<BodyMeasures> measures;
  mutable std::optional<OdGeExtents3d> box;
  mutable double facetDeviation = 0;             // deviation of the stored triangulation; 0: none yet
  mutable std::vector<BodyTriangles> triangles;  // created on request from that triangulation, possibly refined
  mutable double triangleDeviation = 0;
  mutable std::vector<std::vector<BodyCurve>> isolines;
  mutable int isolineCount = -1;  // -1: none yet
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
void addEdges(const OdGeCurve3d& curve, std::vector<TopoDS_Edge>& edges);  // a composite curve gives several edges
BodyCurve curveOf(const TopoDS_Edge& edge);                                // in the direction of the edge

// Merges adjacent arcs of the same circle or ellipse, which silhouettes and seams had divided.
void joinArcs(std::vector<ProjectedEdge>& edges);
void joinLines(std::vector<ProjectedEdge>& edges);  // the same for collinear segments

BodyMeasures measuresOf(const TopoDS_Shape& shape);
const OdGeExtents3d& boxOf(const ModelBody& body);

// The side faces of a smooth loft; for a solid also those at its ends. `edges` lists the edges to connect.
using LoftEdges = std::vector<std::vector<TopoDS_Edge>>;  // by outline; edges with the same index are connected
LoftEdges matchedEdges(const std::vector<TopoDS_Wire>& outlines);
std::vector<TopoDS_Shape> smoothLoft(const LoftEdges& edges, bool hasBentEnds, bool isSolid);
// The same for a loft that is closed to a ring (without ends), or that leaves its first and last outline in given
// directions.
std::vector<TopoDS_Shape> splineLoft(const std::vector<TopoDS_Wire>& outlines, const LoftEnd* first,
                                     const LoftEnd* last, bool isSolid);

// Visible and hidden lines of bodies from one direction. Bodies that fail are left out and reported in `error`.
std::vector<ProjectedEdge> projected(const std::vector<BodyShape>& bodies, const OdGeVector3d& towardViewer,
                                     const OdGeVector3d& up, const ProjectionForm& form, std::string& error);

// `others`: bodies from the same file without triangles. If `body` is one of them, all are triangulated together and
// the list is cleared, since the others are usually needed next.
const std::vector<BodyTriangles>& trianglesOf(const BodyShape& body,
                                              std::vector<std::weak_ptr<const ModelBody>>& others, double deviation);
// Refines the stored triangulation.
std::vector<BodyTriangles> dividedTriangles(const ModelBody& body, const DeviationAt& allowed);
const std::vector<std::vector<BodyCurve>>& isolinesOf(const ModelBody& body, int count);  // by face

// ---- Colours and materials of parts (part_appearance.cpp) ----
bool hasAppearance(const ModelBody& body);
std::shared_ptr<ModelBody> painted(const ModelBody& body, std::span<const PartAppearance> faces,
                                   std::span<const PartAppearance> edges);
// Copies looks from the source bodies to the parts that coincide with theirs.
BodyShape withInheritedAppearance(const BodyShape& made, std::span<const BodyShape> sources);
// Also for faces that were moved: a part that coincides with none takes the look of the nearest one.
BodyShape withMovedAppearance(const BodyShape& made, const BodyShape& source, std::span<const int> moved);
// A compound of a shape and the looks of its parts, for the transfer from a child process.
TopoDS_Shape packed(const TopoDS_Shape& shape, const std::vector<std::pair<TopoDS_Shape, PartAppearance>>& looks);
BodyShape unpacked(const TopoDS_Shape& packed);
// The kernel's own format as text, for bodies that can't be reproduced exactly from their records.
std::string exactForm(const TopoDS_Shape& packed);
TopoDS_Shape fromExactForm(std::string_view letters);  // throws
constexpr const char* exactFormRecord = "exact-tolvex-attrib";

std::vector<TopoDS_Shape> readBodies(int version, const BodyRecords& records);  // returns packed shapes; throws
void writeBody(const ModelBody& body, BodyOutput& out);
void writeRecords(const ModelBody& body, BodyOutput& out);  // without the exact form; throws

constexpr double longest = 30;  // default time limit of an operation in seconds
// Runs work in a child process, so that a crash or an endless loop does no harm. Throws if there is no result. Esc
// cancels it unless endsWithEsc is false: when a file is read, bodies would get lost.
TopoDS_Shape runInChildProcess(double seconds, const std::function<TopoDS_Shape()>& work, bool endsWithEsc = true);
// Runs many jobs in a few child processes, with a time limit for each job. Starting a process costs more than most
// jobs, so each gets at least `fewest`. Null for jobs without a result.
std::vector<TopoDS_Shape> runEachInChildProcess(double seconds, size_t count, size_t fewest,
                                                const std::function<TopoDS_Shape(size_t)>& work,
                                                bool endsWithEsc = true);
