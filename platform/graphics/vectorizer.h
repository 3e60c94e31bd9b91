// Breaks down what drawables draw into lines, filled areas and pictures in world coordinates. Display, extents, picks
// and recordings derive from it and override what they do with these.
#pragma once
#include <functional>

#include "graphics/context.h"
#include "graphics/draw.h"

struct TextShape;

// How a wide line runs at its ends when these are arcs, which are cut square to the curve and not to its chord; else
// zero.
struct WideLineEnds {
  OdGeVector3d start, end;
};

class OdGiBaseVectorizer : public OdGiViewportDraw, public OdGiGeometry {
 public:
  explicit OdGiBaseVectorizer(const OdGsView& view, const OdGiContext* context = nullptr);

  // A drawable with its own attributes; nested ones come here too.
  void draw(const OdGiDrawable* drawable) override;
  // Blocks in blocks may multiply to more than anybody waits for: the rest of such a drawable is left out.
  bool regenAbort() const override { return !path_.empty() && nested_ > mostNested(); }
  // From the outermost drawable to the one that is being drawn.
  const std::vector<const OdGiDrawable*>& path() const { return path_; }
  // From the space of what is being drawn to the one in which a drawable of the path lies.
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
  // A line through world points. Lines of letters and hatches take no linetype.
  virtual void lineOut(Points points, bool takesLineType) = 0;
  // A line with a width of its own, half of it on either side in the plane of the normal: two values for each segment.
  virtual void wideLineOut(Points points, std::span<const double> halfWidths, const OdGeVector3d& normal,
                           const WideLineEnds& ends = {});
  struct Fill {
    bool isNonZero = false;  // else the even-odd rule
    bool inBackgroundColor = false;
    const OdGiGradient* gradient = nullptr;
    bool isInk = false;  // of letters and wide lines
  };
  virtual void fillOut(std::span<const OdGePoint3dArray> loops, const Fill& fill) = 0;
  // A text that can be written as such. False: its outlines are filled. `placed` leads from the text to the world.
  virtual bool lettersOut(const TextShape&, const OdGiTextStyle&, const OdGeMatrix3d& /*placed*/) { return false; }
  // After what a line of text draws: `placed` leads from the text to the world.
  virtual void textOut(const TextShape&, const OdGeMatrix3d& /*placed*/) {}
  virtual void imageOut(const OdGePoint3d& origin, const OdGeVector3d& u, const OdGeVector3d& v,
                        const std::shared_ptr<const Pixels>& pixels);
  // Faces by the indices of their corners; draws their edges.
  virtual void facesOut(Points vertices, std::span<const int> faces, const OdGiEdgeData* edges,
                        const OdGiFaceData* faceData);
  virtual int mostNested() const { return 20000000; }
  virtual bool wantsSegments() const { return false; }  // polylines come segment by segment, each with its marker

  // The look of the next primitive, with what comes from layers and block references put in.
  struct Look {
    OdCmEntityColor color;
    uint8_t alpha = 255;
    OdDbObjectId lineType;
    OdDb::LineWeight lineWeight = OdDb::kLnWt025;
    OdDbObjectId plotStyle;  // null: the usual one
  };
  Look look() const;

  struct Clip {
    OdGeMatrix3d worldToClip;
    OdGePoint2dArray polygon;
    bool inverted;
    std::optional<double> front, back;
  };
  const std::vector<Clip>& clips() const { return clips_; }
  bool isShown(const OdGePoint3d& point, const Clip* besides = nullptr) const;  // no clip hides it; in the world
  // The parts of a line that clips leave.
  void forEachShownPart(Points line, const std::function<void(Points)>& show, const Clip* besides = nullptr) const;
  Points toWorld(Points points);  // valid until the next call
  OdGePoint3d toWorld(const OdGePoint3d& p) const { return transforms_.back() * p; }

 private:
  // What a nested drawable takes from the one around it.
  struct Surrounding {
    Look look;
    OdDbObjectId layer;
  };
  // Which points have an upright line above them. Curves: their ends, and where they bend sharply.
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
  std::vector<size_t> spaces_;  // of the path: their places among the transforms
  int nested_ = 0;              // what is drawn within others, and the places for it
  std::vector<OdGeMatrix3d> transforms_{OdGeMatrix3d()};
  bool isIdentity_ = true, isHidden_ = false;
  std::vector<Clip> clips_;
  OdGePoint3dArray world_;
  double deviation_;
};

// The outline of a wide line as one polygon for each segment, all turning the same way: their union is the line.
std::vector<OdGePoint3dArray> outlineOf(std::span<const OdGePoint3d> points, std::span<const double> halfWidths,
                                        const OdGeVector3d& normal, const WideLineEnds& ends = {});
