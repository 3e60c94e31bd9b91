// What an entity's subWorldDraw talks to:
//
//   bool OdDbLine::subWorldDraw(OdGiWorldDraw* draw) const {
//     OdGePoint3d ends[] = {start_, end_};
//     draw->geometry().polyline(ends, &normal_);
//     return true;
//   }
//
// Points are those of the space that the drawable lives in. Curves are given as what they are: whoever listens breaks
// them down as finely as its view needs.
#pragma once
#include <memory>
#include <optional>
#include <span>

#include "geometry/matrix.h"
#include "graphics/drawable.h"
#include "graphics/pixels.h"
#include "graphics/traits.h"

class OdDbDatabase;
class OdDbPolyline;
class OdGeEllipArc3d;
class OdGeNurbCurve3d;
class OdGiContext;
class OdGiTextStyle;
class OdGsView;
struct ViewPrism;

enum OdGiRegenType { kOdGiStandardDisplay = 2, kOdGiForExplode = 4, kOdGiForExtents = 7 };
enum OdGiDeviationType {
  kOdGiMaxDevForCircle,
  kOdGiMaxDevForCurve,
  kOdGiMaxDevForBoundary,
  kOdGiMaxDevForIsoline,
  kOdGiMaxDevForFacet
};
enum OdGiArcType { kOdGiArcSimple, kOdGiArcSector, kOdGiArcChord };  // open, filled to the centre, filled to the chord

// A planar polyline with arcs and widths. Segment i carries the marker i + 1.
struct OdGiPolyline {
  struct Vertex {
    OdGePoint2d point;
    double bulge = 0, startWidth = 0, endWidth = 0;
  };
  std::vector<Vertex> vertices;
  bool closed = false, lineTypeGeneration = false;
  OdGeVector3d normal = OdGeVector3d::kZAxis;
  double elevation = 0;
  const OdDbPolyline* source = nullptr;  // the entity that draws itself whole, if it is one
};

// Faces of a shell, each with its own values where these are given.
struct OdGiFaceData {
  std::vector<OdCmEntityColor> colors;
  std::vector<int> markers;
};
// Edges in the order in which the face list names them.
struct OdGiEdgeData {
  std::vector<uint8_t> visible;
  std::vector<int> markers;
};

struct OdGiGradient {
  OdString name = L"LINEAR";
  double angle = 0, shift = 0;
  std::vector<std::pair<double, OdCmEntityColor>> colors;  // position 0…1
};

// An area with holes.
struct OdGiArea {
  std::vector<OdGePoint3dArray> loops;
  bool isNonZero = false;  // loops that run the same way don't make holes; else the even-odd rule
  std::optional<OdGiGradient> gradient;
  bool inBackgroundColor = false;  // masks and wipeouts
};

// What lies outside is not drawn: a prism over a polygon (two points: a rectangle) in its own coordinates.
struct OdGiClipBoundary {
  OdGePoint2dArray points;
  OdGeMatrix3d toClipSpace;  // from the space of the drawable
  bool inverted = false;     // what lies inside is not drawn
  std::optional<double> front, back;
};

class OdGiGeometry {
 public:
  virtual ~OdGiGeometry() = default;
  using Points = std::span<const OdGePoint3d>;

  // The normal is the direction of the thickness.
  virtual void polyline(Points points, const OdGeVector3d* normal = nullptr) = 0;
  virtual void polygon(Points points, const OdGeVector3d* normal = nullptr) = 0;
  // numSegments 0 = from there to the end.
  virtual void pline(const OdGiPolyline& polyline, int fromSegment = 0, int numSegments = 0) = 0;
  virtual void circle(const OdGePoint3d& center, double radius, const OdGeVector3d& normal) = 0;
  virtual void circularArc(const OdGePoint3d& center, double radius, const OdGeVector3d& normal,
                           const OdGeVector3d& startVector, double sweepAngle, OdGiArcType type = kOdGiArcSimple) = 0;
  virtual void ellipArc(const OdGeEllipArc3d& arc, const OdGeVector3d* normal = nullptr) = 0;
  virtual void nurbs(const OdGeNurbCurve3d& curve) = 0;
  // Each face: a count, then as many indices. A negative count is a hole in the face before it.
  virtual void shell(Points vertices, std::span<const int> faces, const OdGiEdgeData* edges = nullptr,
                     const OdGiFaceData* faceData = nullptr) = 0;
  virtual void mesh(int rows, int columns, Points points) = 0;  // row by row
  virtual void area(const OdGiArea& area) = 0;
  // Pixels over the parallelogram (origin = lower left corner); transparent where their alpha says so.
  virtual void image(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v,
                     const std::shared_ptr<const Pixels>& pixels) = 0;
  // raw: control codes are letters like all others. The style gives height, width and slant.
  virtual void text(const OdGePoint3d& position, const OdGeVector3d& normal, const OdGeVector3d& direction,
                    std::wstring_view text, bool raw, const OdGiTextStyle& style) = 0;
  virtual void text(const OdGePoint3d& position, const OdGeVector3d& normal, const OdGeVector3d& direction,
                    double height, double width, double oblique, std::wstring_view text) = 0;
  virtual void ray(const OdGePoint3d& from, const OdGePoint3d& through) = 0;
  virtual void xline(const OdGePoint3d& a, const OdGePoint3d& b) = 0;
  // A nested object: with its own attributes, under the current transform.
  virtual void draw(const OdGiDrawable* drawable) = 0;

  virtual void pushModelTransform(const OdGeMatrix3d& toParent) = 0;
  virtual void popModelTransform() = 0;
  virtual const OdGeMatrix3d& getModelToWorldTransform() const = 0;
  virtual void pushClipBoundary(const OdGiClipBoundary& boundary) = 0;
  virtual void popClipBoundary() = 0;
};
using OdGiWorldGeometry = OdGiGeometry;
using OdGiViewportGeometry = OdGiGeometry;

class OdGiWorldDraw {
 public:
  virtual ~OdGiWorldDraw() = default;
  virtual OdGiGeometry& geometry() = 0;
  virtual OdGiSubEntityTraits& subEntityTraits() = 0;
  virtual OdGiContext* context() const { return nullptr; }
  virtual OdGiRegenType regenType() const { return kOdGiStandardDisplay; }
  virtual bool regenAbort() const { return false; }
  // What lies outside this part of the world may be left out. Null: everything counts.
  virtual const ViewPrism* region() const { return nullptr; }
  // How far a chord may stray from its curve: one pixel of the view.
  virtual double deviation(OdGiDeviationType type, const OdGePoint3d& at) const = 0;
  bool isDragging() const { return dragging; }

  bool dragging = false;
};

// For drawables that look different in each view.
class OdGiViewportDraw : public OdGiWorldDraw {
 public:
  virtual const OdGsView& viewport() const = 0;
};
