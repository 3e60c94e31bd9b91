// Solid modelling: creates, combines, cuts and measures bodies with curved faces. The work is done by a separate
// library (platform/modeller), which is loaded on first use; this header doesn't expose its types.
//
//   const BodyShape block = modeller().box(2, 3, 4);
//   const BodyShape drilled = modeller().combine(block, {modeller().frustum(6, 1, 1, 1)}, BodyOperation::kSubtract);
//   if (!drilled) …                                  // failed; block is unchanged
//
// All coordinates are world coordinates. Operations that may take long or crash run in a child process, so they can
// neither block the program nor end it.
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
class ShellCache;
struct BodyLines;
struct ModelBody;
using BodyShape = std::shared_ptr<const ModelBody>;  // immutable, so undo and copies share it; null: none
using BodyCurve = std::shared_ptr<const OdGeCurve3d>;
using BodyRecords = std::vector<std::vector<std::string>>;
using RecordReader = bool (*)(std::string_view stored, int& version, BodyRecords& records);

enum class BodyOperation { kUnite, kIntersect, kSubtract };

// Colour and material of a single face or edge, if they differ from those of the body.
struct PartAppearance {
  OdCmEntityColor color{uint32_t(OdCmEntityColor::kNone) << 24};
  uint64_t material = 0;  // handle
  bool operator==(const PartAppearance&) const = default;
};

struct BodyParts {
  struct Edge {
    BodyCurve curve;
    PartAppearance look;
    std::vector<int> faces;  // usually two
    bool isSmooth = false;   // its faces are tangent to each other
  };
  struct Bound {
    int edge = 0;
    bool isReversed = false;
  };
  struct Face {
    std::vector<std::vector<Bound>> loops;  // the outline first; seen from outside, the face is on their left
    bool isPlanar = false;
    OdGePlane plane;  // of a planar face; its normal points out of the body
    PartAppearance look;
  };
  std::vector<Edge> edges;
  std::vector<Face> faces;
  std::vector<OdGePoint3d> vertices;
  int solids = 0, sheets = 0;  // number of closed solids and of loose faces
};

struct BodyMeasures {
  double volume = 0, area = 0;
  OdGePoint3d centroid;
  double moments[3] = {}, products[3] = {};  // about the world axes; products xy, yz, zx
  double principalMoments[3] = {};           // relative to the centroid
  OdGeVector3d principalAxes[3];
};

struct BodyTriangles {  // of one face
  OdGePoint3dArray points;
  std::vector<int> faces;  // for each triangle a 3, then its corners, counter-clockwise seen from outside
  mutable std::shared_ptr<const ShellCache> kept;  // cache of the drawing code
};

// Returns the allowed deviation of triangles from their surface within a ball.
using DeviationAt = std::function<double(const OdGePoint3d& middle, double radius)>;
inline constexpr double outOfSight = std::numeric_limits<double>::infinity();

struct SweepForm {
  double draft = 0;  // angle by which the profile narrows
  double scale = 1;  // at the end of the path
  double twist = 0;
  bool bank = false;     // the profile leans into the bends of a non-planar path
  OdGeVector3d up = {};  // keeps profiles upright on rising paths; if zero, they rotate as little as possible
};

// Direction in which a loft leaves its first or last outline.
struct LoftEnd {
  OdGeVector3d normal;  // perpendicular to the outline, towards the other outlines
  double angle = 0;     // from the plane of the outline: 0 is outwards, 90 degrees along `normal`
  double reach = 1;     // how long it keeps that direction
};

struct ProjectedEdge {
  BodyCurve curve;
  size_t body = 0;  // index of the source, if oneByOne was set
  bool isHidden = false, isSmooth = false, isOutline = false;
};

struct ProjectionForm {
  bool withHidden = true;
  // Project onto the plane through the origin that faces the viewer; otherwise keep the curves in space.
  bool isFlat = true;
  bool oneByOne = false;  // return for each line the body that it belongs to
};

class Modeller {
 public:
  virtual ~Modeller() = default;

  // ---- Primitives, centred at the origin, with their axis along Z ----
  virtual BodyShape box(double x, double y, double z) = 0;
  virtual BodyShape wedge(double x, double y, double z) = 0;  // has its full height at -X
  virtual BodyShape frustum(double height, double xRadius, double yRadius, double topXRadius) = 0;
  virtual BodyShape sphere(double radius) = 0;
  virtual BodyShape torus(double major, double minor) = 0;  // a negative major radius makes a lemon shape
  // +X points to the middle of a side.
  virtual BodyShape pyramid(double height, int sides, double radius, double topRadius) = 0;

  // ---- Profiles ----
  virtual BodyShape wire(std::span<const BodyCurve> curves) = 0;  // in any order
  virtual BodyShape face(const OdGePlane& plane, const std::vector<std::vector<BodyCurve>>& loops) = 0;
  virtual BodyShape faceOf(const BodyShape& body, int face) = 0;

  // ---- Bodies from profiles: a face makes a solid, a wire a surface ----
  virtual BodyShape extrude(const BodyShape& profile, const OdGeVector3d& by, double draft) = 0;
  virtual BodyShape revolve(const BodyShape& profile, const OdGePoint3d& axisPoint, const OdGeVector3d& axis,
                            double startAngle, double angle) = 0;
  virtual BodyShape sweep(const BodyShape& profile, std::span<const BodyCurve> path, const SweepForm& form) = 0;
  virtual BodyShape loft(const std::vector<BodyShape>& profiles, bool isRuled, bool isClosed, bool isSolid) = 0;
  virtual BodyShape loftWithEndDirections(const std::vector<BodyShape>& profiles, const LoftEnd& first,
                                          const LoftEnd& last, bool isSolid) = 0;
  // Smooth loft through outlines with equal numbers of curves. Connects curves with the same index.
  virtual BodyShape loftMatched(const std::vector<std::vector<BodyCurve>>& outlines, bool isSolid) = 0;
  virtual BodyShape loftAlong(const std::vector<BodyShape>& profiles, std::span<const BodyCurve> path,
                              bool isSolid) = 0;

  // ---- Combining and cutting ----
  virtual BodyShape combine(const BodyShape& body, const std::vector<BodyShape>& tools, BodyOperation operation) = 0;
  // The intersection of each pair; null if it can't be determined.
  using BodyPair = std::pair<BodyShape, BodyShape>;
  virtual std::vector<BodyShape> commonOfEach(std::span<const BodyPair> pairs) = 0;
  // `front` is the part on the side of the normal. Both are null if the plane misses the body.
  virtual bool slice(const BodyShape& body, const OdGePlane& plane, BodyShape& front, BodyShape& back) = 0;
  struct Halves {
    bool done = false;
    BodyShape front, back;
  };
  // Much faster than calling slice() or section() for each body.
  virtual std::vector<Halves> sliceEach(std::span<const BodyShape> bodies, const OdGePlane& plane) = 0;
  virtual std::vector<BodyShape> sectionEach(std::span<const BodyShape> bodies, const OdGePlane& plane) = 0;
  virtual bool sliceBy(const BodyShape& body, const BodyShape& surface, BodyShape& front, BodyShape& back) = 0;
  virtual BodyShape section(const BodyShape& body, const OdGePlane& plane) = 0;  // faces; for a surface, edges
  virtual BodyShape imprint(const BodyShape& body, const BodyShape& tool) = 0;
  virtual BodyShape sew(const std::vector<BodyShape>& faces) = 0;
  // Intersection curves; null if there are none.
  virtual BodyShape crossing(const BodyShape& surface, const BodyShape& other) = 0;
  // Smooth faces through square grids of points, stored row by row. Faces with the same points on a side are joined
  // there.
  virtual BodyShape fromNets(const std::vector<OdGePoint3dArray>& nets) = 0;
  virtual BodyShape fromFacets(const OdGePoint3dArray& points, std::span<const int> faces, bool isMerged) = 0;

  // ---- Editing: faces and edges are indices into parts() ----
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

  // ---- Colours and materials of faces and edges; operations preserve them ----
  virtual BodyShape withLooks(const BodyShape& body, std::span<const PartAppearance> faces,
                              std::span<const PartAppearance> edges) = 0;  // for all parts

  // ---- Properties ----
  virtual bool isValid(const BodyShape& body) = 0;
  virtual const BodyParts& parts(const BodyShape& body) = 0;
  // By face. The reference is valid until other isolines or finer triangles are requested.
  virtual const std::vector<std::vector<BodyCurve>>& isolines(const BodyShape& body, int count) = 0;
  virtual OdGeExtents3d extents(const BodyShape& body) = 0;
  virtual BodyMeasures measure(const BodyShape& body) = 0;
  // By face. The reference is valid until finer triangles are requested. `deviation` can't be less than this fraction
  // of the body's size.
  static constexpr double finestTriangles = 1.0 / 8192;
  virtual const std::vector<BodyTriangles>& triangles(const BodyShape& body, double deviation) = 0;
  virtual std::vector<BodyTriangles> trianglesInSight(const BodyShape& body, const DeviationAt& allowed) = 0;
  // Cache for the code that draws the body. Cleared when the body gets new triangles.
  virtual std::vector<std::shared_ptr<const BodyLines>>& lines(const BodyShape& body) = 0;
  // Projects edges and silhouettes, and determines which are hidden.
  virtual std::vector<ProjectedEdge> project(const std::vector<BodyShape>& bodies, const OdGeVector3d& towardViewer,
                                             const OdGeVector3d& up, const ProjectionForm& form) = 0;
  // Null if the matrix is singular.
  virtual BodyShape transformed(const BodyShape& body, const OdGeMatrix3d& matrix) = 0;

  // ---- Reading and writing records, see solids/body_output.h ----
  virtual std::vector<BodyShape> read(int version, const BodyRecords& records) = 0;
  // Returns the first body of each text, null if it is invalid. Runs in parallel in child processes, including the
  // reader.
  virtual std::vector<BodyShape> readEach(std::span<const std::string_view> stored, RecordReader reader) = 0;
  virtual bool write(const BodyShape& body, BodyOutput& out) = 0;
  virtual const std::string& error() const = 0;  // why the last call failed
};

// Throws OdError if the library is missing.
Modeller& modeller();
