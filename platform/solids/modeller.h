// Bodies bounded by curved faces: made, combined, cut, measured. The work is done by a library of its own
// (platform/modeller), which is loaded on first use; no type of it shows here.
//
//   const BodyShape block = modeller().box(2, 3, 4);
//   const BodyShape drilled = modeller().combine(block, {modeller().frustum(6, 1, 1, 1)}, BodyOperation::kSubtract);
//   if (!drilled) …                                  // it can't be done; block is as it was
//
// Everything is in world coordinates. What takes long or may go wrong is tried in a process aside: it can neither hang
// the program nor take it down.
#pragma once
#include <functional>
#include <limits>
#include <memory>
#include <span>
#include <vector>

#include "core/color.h"
#include "geometry/curve3d.h"
#include "geometry/matrix.h"
#include "geometry/plane.h"

class BodyOutput;
class KeptFaces;
struct BodyLines;
struct ModelBody;
using BodyShape = std::shared_ptr<const ModelBody>;  // never changed: undo and copies share it; null: none
using BodyCurve = std::shared_ptr<const OdGeCurve3d>;
using BodyRecords = std::vector<std::vector<std::string>>;
using RecordReader = bool (*)(std::string_view stored, int& version, BodyRecords& records);

enum class BodyOperation { kUnite, kIntersect, kSubtract };

// What a face or an edge has of its own; the rest is that of the whole body.
struct PartLook {
  OdCmEntityColor color{uint32_t(OdCmEntityColor::kNone) << 24};
  uint64_t material = 0;  // its handle
  bool operator==(const PartLook&) const = default;
};

struct BodyParts {
  struct Edge {
    BodyCurve curve;
    PartLook look;
    std::vector<int> faces;  // usually two
    bool isSmooth = false;   // its faces go over into each other
  };
  struct Bound {
    int edge = 0;
    bool isReversed = false;
  };
  struct Face {
    std::vector<std::vector<Bound>> loops;  // the outline first; the face lies on their left, seen from outside
    bool isPlanar = false;
    OdGePlane plane;  // of a planar face; the normal points out of the body
    PartLook look;
  };
  std::vector<Edge> edges;
  std::vector<Face> faces;
  std::vector<OdGePoint3d> vertices;
  int solids = 0, sheets = 0;  // closed pieces, loose faces
};

struct BodyMeasures {
  double volume = 0, area = 0;
  OdGePoint3d centroid;
  double moments[3] = {}, products[3] = {};  // about the world's axes; xy, yz, zx
  double principalMoments[3] = {};           // about the centroid
  OdGeVector3d principalAxes[3];
};

struct BodyTriangles {  // of one face
  OdGePoint3dArray points;
  std::vector<int> faces;  // for each triangle a 3 and its corners, counter-clockwise from outside
  mutable std::shared_ptr<const KeptFaces> kept;  // once they were drawn
};

// How far the triangles within a ball may stray from their surface.
using DeviationAt = std::function<double(const OdGePoint3d& middle, double radius)>;
inline constexpr double outOfSight = std::numeric_limits<double>::infinity();

struct SweepForm {
  double draft = 0;  // narrows
  double scale = 1;  // at the end of the path
  double twist = 0;
  bool bank = false;     // leans with a path that isn't flat
  OdGeVector3d up = {};  // profiles stay upright on paths that wind upwards; zero: they always turn least
};

// How a loft leaves its first or last outline.
struct LoftEnd {
  OdGeVector3d way;  // square to the outline, toward the others
  double angle = 0;  // from the plane of the outline: 0 outwards, 90 degrees along the way
  double reach = 1;  // how long it keeps that direction
};

struct ProjectedEdge {
  BodyCurve curve;
  size_t body = 0;  // of those that were seen one by one
  bool isHidden = false, isSmooth = false, isOutline = false;
};

struct ProjectionForm {
  bool withHidden = true;
  bool isFlat = true;     // in the plane through the origin that faces the viewer; else where the edges lie in space
  bool oneByOne = false;  // each line with the body it belongs to
};

class Modeller {
 public:
  virtual ~Modeller() = default;

  // ---- Around the origin, with the axis along Z ----
  virtual BodyShape box(double x, double y, double z) = 0;
  virtual BodyShape wedge(double x, double y, double z) = 0;  // full height at -X
  virtual BodyShape frustum(double height, double xRadius, double yRadius, double topXRadius) = 0;
  virtual BodyShape sphere(double radius) = 0;
  virtual BodyShape torus(double major, double minor) = 0;  // a major radius below 0 makes a lemon
  virtual BodyShape pyramid(double height, int sides, double radius, double topRadius) = 0;  // a side's middle on +X

  // ---- Profiles ----
  virtual BodyShape wire(std::span<const BodyCurve> curves) = 0;  // in any order
  virtual BodyShape face(const OdGePlane& plane, const std::vector<std::vector<BodyCurve>>& loops) = 0;
  virtual BodyShape faceOf(const BodyShape& body, int face) = 0;

  // ---- From profiles: a face gives a solid, a wire a surface ----
  virtual BodyShape extrude(const BodyShape& profile, const OdGeVector3d& by, double draft) = 0;
  virtual BodyShape revolve(const BodyShape& profile, const OdGePoint3d& axisPoint, const OdGeVector3d& axis,
                            double startAngle, double angle) = 0;
  virtual BodyShape sweep(const BodyShape& profile, std::span<const BodyCurve> path, const SweepForm& form) = 0;
  virtual BodyShape loft(const std::vector<BodyShape>& profiles, bool isRuled, bool isClosed, bool isSolid) = 0;
  virtual BodyShape loftLeaving(const std::vector<BodyShape>& profiles, const LoftEnd& first, const LoftEnd& last,
                                bool isSolid) = 0;
  // Smooth, through outlines of as many curves each, in their order: the first lie beside one another, and so on.
  virtual BodyShape loftMatched(const std::vector<std::vector<BodyCurve>>& outlines, bool isSolid) = 0;
  virtual BodyShape loftAlong(const std::vector<BodyShape>& profiles, std::span<const BodyCurve> path,
                              bool isSolid) = 0;

  // ---- Together ----
  virtual BodyShape combine(const BodyShape& body, const std::vector<BodyShape>& tools, BodyOperation operation) = 0;
  // What the two of each pair have in common: null where that can't be told.
  using BodyPair = std::pair<BodyShape, BodyShape>;
  virtual std::vector<BodyShape> commonOfEach(std::span<const BodyPair> pairs) = 0;
  // The part on the side of the normal, and the other one. Null both: the plane misses the body.
  virtual bool slice(const BodyShape& body, const OdGePlane& plane, BodyShape& front, BodyShape& back) = 0;
  struct Halves {
    bool done = false;
    BodyShape front, back;
  };
  // Many at once take a fraction of the time.
  virtual std::vector<Halves> sliceEach(std::span<const BodyShape> bodies, const OdGePlane& plane) = 0;
  virtual std::vector<BodyShape> sectionEach(std::span<const BodyShape> bodies, const OdGePlane& plane) = 0;
  virtual bool sliceBy(const BodyShape& body, const BodyShape& surface, BodyShape& front, BodyShape& back) = 0;
  virtual BodyShape section(const BodyShape& body, const OdGePlane& plane) = 0;  // faces, or edges of a surface
  virtual BodyShape imprint(const BodyShape& body, const BodyShape& tool) = 0;
  virtual BodyShape sew(const std::vector<BodyShape>& faces) = 0;
  virtual BodyShape crossing(const BodyShape& surface, const BodyShape& other) = 0;  // edges; null where there are none
  // Smooth faces through square nets of points, row by row; those that share the points of a side are joined there.
  virtual BodyShape fromNets(const std::vector<OdGePoint3dArray>& nets) = 0;
  virtual BodyShape fromFacets(const OdGePoint3dArray& points, std::span<const int> faces, bool isMerged) = 0;

  // ---- Parts by their place in parts() ----
  virtual BodyShape fillet(const BodyShape& body, std::span<const int> edges, std::span<const double> radii) = 0;
  virtual BodyShape chamfer(const BodyShape& body, std::span<const int> edges, int baseFace, double baseDistance,
                            double otherDistance) = 0;
  virtual BodyShape offsetFaces(const BodyShape& body, std::span<const int> faces, double distance) = 0;
  virtual BodyShape moveFaces(const BodyShape& body, std::span<const int> faces, const OdGeMatrix3d& matrix) = 0;
  virtual BodyShape taperFaces(const BodyShape& body, std::span<const int> faces, const OdGePlane& neutral,
                               double angle) = 0;
  virtual BodyShape removeFaces(const BodyShape& body, std::span<const int> faces) = 0;
  virtual BodyShape shell(const BodyShape& body, std::span<const int> openFaces, double offset) = 0;
  virtual BodyShape thicken(const BodyShape& surface, double distance, bool bothSides) = 0;
  virtual BodyShape clean(const BodyShape& body) = 0;
  virtual std::vector<BodyShape> separate(const BodyShape& body) = 0;

  // ---- Looks of parts: whatever is made of a body keeps them ----
  virtual BodyShape withLooks(const BodyShape& body, std::span<const PartLook> faces,
                              std::span<const PartLook> edges) = 0;  // of all its parts

  // ---- What a body is ----
  virtual bool isValid(const BodyShape& body) = 0;
  virtual const BodyParts& parts(const BodyShape& body) = 0;
  // For each face; until it is asked for another count or finer triangles.
  virtual const std::vector<std::vector<BodyCurve>>& isolines(const BodyShape& body, int count) = 0;
  virtual OdGeExtents3d extents(const BodyShape& body) = 0;
  virtual BodyMeasures measure(const BodyShape& body) = 0;
  // For each face; until it is asked for finer ones. They stray from it by this part of the body's size at least.
  static constexpr double finestTriangles = 1.0 / 8192;
  virtual const std::vector<BodyTriangles>& triangles(const BodyShape& body, double deviation) = 0;
  virtual std::vector<BodyTriangles> trianglesInSight(const BodyShape& body, const DeviationAt& allowed) = 0;
  // What whoever draws the body keeps with it, until it gets other triangles.
  virtual std::vector<std::shared_ptr<const BodyLines>>& lines(const BodyShape& body) = 0;
  // What a viewer sees of the edges.
  virtual std::vector<ProjectedEdge> project(const std::vector<BodyShape>& bodies, const OdGeVector3d& towardViewer,
                                             const OdGeVector3d& up, const ProjectionForm& form) = 0;
  virtual BodyShape transformed(const BodyShape& body, const OdGeMatrix3d& matrix) = 0;  // null for a flat matrix

  // ---- In files: records as solids/body_output.h has them ----
  virtual std::vector<BodyShape> read(int version, const BodyRecords& records) = 0;
  // The first of each, null for an unsound one. Several processes share the work, also that of the reader.
  virtual std::vector<BodyShape> readEach(std::span<const std::string_view> stored, RecordReader reader) = 0;
  virtual bool write(const BodyShape& body, BodyOutput& out) = 0;
  virtual const std::string& error() const = 0;  // why the last call gave nothing
};

// Throws OdError where the library is missing.
Modeller& modeller();
