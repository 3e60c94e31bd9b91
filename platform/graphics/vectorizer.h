// Base class of everything that processes graphics: converts the primitives that drawables draw into lines, filled
// areas and images in world coordinates. Rendering, extents, hit tests and recordings override what happens with these.
#pragma once
#include <functional>

#include "graphics/context.h"
#include "graphics/draw.h"

struct TextShape;

// Tangent directions at the ends of a wide line that starts or ends with an arc: arcs are cut perpendicular to the
// curve, not to the first chord. Zero for lines.
struct WideLineEnds {
  OdGeVector3d start, end;
};

class OdGiBaseVectorizer : public OdGiViewportDraw, public OdGiGeometry {
 public:
  explicit OdGiBaseVectorizer(const OdGsView& view, const OdGiContext* context = nullptr);

  // Draws a drawable with its own attributes. Also called for nested drawables.
  void draw(const OdGiDrawable* drawable) override;
  // Stops drawing when nested blocks contain more parts than could be drawn in a reasonable time.
  bool regenAbort() const override { return !path_.empty() && nested_ > mostNested(); }
  // From the outermost drawable to the current one.
  const std::vector<const OdGiDrawable*>& path() const { return path_; }
  // Transform from current coordinates to those of a drawable in path().
  OdGeMatrix3d placeWithin(size_t inPath) const;

  OdGiGeometry& geometry() override { return *this; }
  OdGiSubEntityTraits& subEntityTraits() override { return traits_; }
  const OdGiSubEntityTraits& traits() const { return traits_; }
  OdGiContext* context() const override { return const_cast<OdGiContext*>(context_); }
  const OdGsView& viewport() const override { return view_; }
  double deviation(OdGiDeviationType type, const OdGePoint3d& at) const override;
  void setDeviation(double worldUnits) { deviation_ = worldUnits; }

  void polyline(Points points, const OdGeVector3d* normal = nullptr) override;
  void polygon(Points points, const OdGeVector3d* normal = nullptr) override;
  void pline(const OdGiPolyline& polyline, int fromSegment = 0, int numSegments = 0) override;
  void circle(const OdGePoint3d& center, double radius, const OdGeVector3d& normal) override;
  void circularArc(const OdGePoint3d& center, double radius, const OdGeVector3d& normal,
                   const OdGeVector3d& startVector, double sweepAngle, OdGiArcType type = kOdGiArcSimple) override;
  void ellipArc(const OdGeEllipArc3d& arc, const OdGeVector3d* normal = nullptr) override;
  void nurbs(const OdGeNurbCurve3d& curve) override;
  void shell(Points vertices, std::span<const int> faces, const OdGiEdgeData* edges = nullptr,
             const OdGiFaceData* faceData = nullptr) override;
  void mesh(int rows, int columns, Points points) override;
  void area(const OdGiArea& area) override;
  void image(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v,
             const std::shared_ptr<const Pixels>& pixels) override;
  void text(const OdGePoint3d& position, const OdGeVector3d& normal, const OdGeVector3d& direction,
            std::wstring_view text, bool raw, const OdGiTextStyle& style) override;
  void text(const OdGePoint3d& position, const OdGeVector3d& normal, const OdGeVector3d& direction, double height,
            double width, double oblique, std::wstring_view text) override;
  void ray(const OdGePoint3d& from, const OdGePoint3d& through) override;
  void xline(const OdGePoint3d& a, const OdGePoint3d& b) override;

  void pushModelTransform(const OdGeMatrix3d& toParent) override;
  void popModelTransform() override;
  const OdGeMatrix3d& getModelToWorldTransform() const override { return transforms_.back(); }
  void pushClipBoundary(const OdGiClipBoundary& boundary) override;
  void popClipBoundary() override;

 protected:
  // A line through points in world coordinates. Lines of text and hatches ignore the linetype.
  virtual void lineOut(Points points, bool takesLineType) = 0;
  // A wide line. halfWidths contains two values per segment (start and end); the width is in the plane of the normal.
  virtual void wideLineOut(Points points, std::span<const double> halfWidths, const OdGeVector3d& normal,
                           const WideLineEnds& ends = {});
  struct Fill {
    bool isNonZero = false;  // winding rule; otherwise even-odd
    bool inBackgroundColor = false;
    const OdGiGradient* gradient = nullptr;
    bool isInk = false;  // part of text or a wide line
  };
  virtual void fillOut(std::span<const OdGePoint3dArray> loops, const Fill& fill) = 0;
  // Text that could be written with its font. If this returns false, its outlines are filled instead. `placed`
  // transforms text coordinates to world coordinates.
  virtual bool lettersOut(const TextShape&, const OdGiTextStyle&, const OdGeMatrix3d& /*placed*/) { return false; }
  // Called after the graphics of a line of text. `placed` transforms text coordinates to world coordinates.
  virtual void textOut(const TextShape&, const OdGeMatrix3d& /*placed*/) {}
  virtual void imageOut(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v,
                        const std::shared_ptr<const Pixels>& pixels);
  // Faces as in OdGiGeometry::shell(). By default draws only their edges.
  virtual void facesOut(Points vertices, std::span<const int> faces, const OdGiEdgeData* edges,
                        const OdGiFaceData* faceData);
  virtual int mostNested() const { return 20000000; }
  // Whether polylines are drawn segment by segment, each with its own marker.
  virtual bool wantsSegments() const { return false; }

  // The resolved properties of the next primitive, after "by layer" and "by block".
  struct Look {
    OdCmEntityColor color;
    uint8_t alpha = 255;
    OdDbObjectId lineType;
    OdDb::LineWeight lineWeight = OdDb::kLnWt025;
    OdDbObjectId plotStyle;  // null: default
  };
  Look look() const;

  struct Clip {
    OdGeMatrix3d worldToClip;
    OdGePoint2dArray polygon;
    bool inverted;
    std::optional<double> front, back;
  };
  const std::vector<Clip>& clips() const { return clips_; }
  // Whether no clip boundary hides a point in world coordinates.
  bool isShown(const OdGePoint3d& point, const Clip* besides = nullptr) const;
  // Calls `show` for each part of a line that the clip boundaries leave visible.
  void forEachShownPart(Points line, const std::function<void(Points)>& show, const Clip* besides = nullptr) const;
  Points toWorld(Points points);  // valid until the next call
  OdGePoint3d toWorld(const OdGePoint3d& p) const { return transforms_.back() * p; }

 private:
  // Properties that a nested drawable inherits from the enclosing one.
  struct Surrounding {
    Look look;
    OdDbObjectId layer;
  };
  // Which points get a vertical line if there is a thickness. For curves only the ends and sharp corners.
  enum class Corners { kAll, kSharp };
  void thickLine(Points points, const OdGeVector3d* normal, Corners corners, std::span<const size_t> others = {},
                 bool isClosedBody = false);
  void thickWideLine(Points points, std::span<const double> halfWidths, const OdGeVector3d& normal,
                     const WideLineEnds& ends);
  void unbounded(const OdGePoint3d& base, const OdGeVector3d& direction, bool isRay);

  const OdGsView& view_;
  const OdGiContext* context_;
  OdGiSubEntityTraits traits_;
  std::optional<Surrounding> around_;
  std::vector<const OdGiDrawable*> path_;
  std::vector<size_t> spaces_;  // for each drawable in path_: its index in transforms_
  int nested_ = 0;              // number of nested drawables drawn so far
  std::vector<OdGeMatrix3d> transforms_{OdGeMatrix3d()};
  bool isIdentity_ = true, isHidden_ = false;
  std::vector<Clip> clips_;
  OdGePoint3dArray world_;
  double deviation_;
};

// The outline of a wide line: one polygon per segment, all with the same orientation. Their union is the line.
std::vector<OdGePoint3dArray> outlineOf(std::span<const OdGePoint3d> points, std::span<const double> halfWidths,
                                        const OdGeVector3d& normal, const WideLineEnds& ends = {});
