// How somebody looks at a drawing: from where, how much of it, on how many pixels. And what a window on the screen
// covers.
#pragma once
#include <functional>
#include <optional>
#include <span>

#include "database/id.h"
#include "geometry/matrix.h"
#include "graphics/face_style.h"

class OdGiDrawable;

// How an eye brings what lies before it onto the plane of the target. x right, y up, z towards the viewer. Straight
// lines stay straight, and the nearer of two points has the greater z.
struct Perspective {
  double distance = 0;  // of the eye from the plane; 0: it looks from everywhere, in parallel
  OdGeVector2d eye;     // where it stands above the plane

  OdGePoint3d operator*(const OdGePoint3d& point) const;
  OdGePoint3d inverse(const OdGePoint3d& seen) const;
};

class OdGsView {
 public:
  // Values: those of the visual styles.
  enum RenderMode {
    k2DOptimized = 0,
    kWireframe = 1,
    kHiddenLine = 2,
    kFlatShaded = 3,
    kGouraudShaded = 4,
    kFlatShadedWithWireframe = 5,
    kGouraudShadedWithWireframe = 6
  };

  OdGsView() = default;
  void setView(const OdGePoint3d& position, const OdGePoint3d& target, const OdGeVector3d& up, double fieldWidth,
               double fieldHeight, bool perspective = false);
  // The view of a viewport record: direction towards the eye, center in the plane of the screen.
  void setView(const OdGePoint3d& target, const OdGeVector3d& direction, double twist, OdGePoint2d center,
               double height);
  // In perspective, from a point that need not stand above the middle.
  void lookFrom(const OdGePoint3d& eye);
  void setSize(int width, int height);  // pixels; the field of view is kept
  int width() const { return width_; }
  int height() const { return height_; }

  const OdGePoint3d& position() const { return position_; }
  const OdGePoint3d& target() const { return target_; }
  OdGeVector3d upVector() const { return up_; }
  double fieldWidth() const { return fieldWidth_; }
  double fieldHeight() const { return fieldHeight_; }
  bool isPerspective() const { return perspective_; }
  Perspective perspective() const;

  void zoomExtents(const OdGePoint3d& min, const OdGePoint3d& max, double margin = 1.05);
  void zoom(double factor);                                // above 1 the view shows less
  void zoomWindow(OdGePoint2d corner, OdGePoint2d other);  // pixels from the lower left corner
  void dolly(const OdGeVector3d& eyeVector);
  void roll(double angle);
  void orbit(double xAngle, double yAngle);

  // World to eye: x right, y up, z towards the viewer, the target at the origin.
  OdGeMatrix3d viewingMatrix() const;
  // World to pixels, y upwards from the lower edge. A view in perspective: right in the plane of the target.
  OdGeMatrix3d worldToDeviceMatrix() const;
  // The point on the screen, in perspective too; z towards the viewer. Nothing for a point behind the eye.
  std::optional<OdGePoint3d> project(const OdGePoint3d& point) const;
  // Pixels per drawing unit, across and up.
  void getNumPixelsInUnitSquare(const OdGePoint3d& at, OdGePoint2d& pixels, bool usePerspective = true) const;
  double pixelSize() const;  // drawing units

  void setMode(RenderMode mode);
  std::optional<FaceStyle> faces;                        // none: wires
  OdDbObjectId viewportId() const { return viewport_; }  // for the layers that are frozen or look different there
  void setViewportId(OdDbObjectId id) { viewport_ = id; }
  std::optional<double> frontClip, backClip;  // distances from the target towards the viewer

  // What it shows beside a drawing: not owned, alive until erased.
  void add(const OdGiDrawable* drawable) { drawables_.push_back(drawable); }
  bool erase(const OdGiDrawable* drawable) { return drawables_.remove(drawable); }
  void eraseAll() { drawables_.clear(); }
  const OdArray<const OdGiDrawable*>& drawables() const { return drawables_; }

 private:
  OdGePoint3d position_{0, 0, 1}, target_;
  OdGeVector3d up_{0, 1, 0};
  double fieldWidth_ = 1, fieldHeight_ = 1;
  int width_ = 1024, height_ = 768;
  bool perspective_ = false;
  OdGeVector2d eye_;  // beside the position
  OdDbObjectId viewport_;
  OdArray<const OdGiDrawable*> drawables_;
};

// What a window, a pick box or a fence on the screen covers: a prism over a polygon along the line of sight, or a
// pyramid up to the eye.
struct ViewPrism {
  OdGeMatrix3d toView;       // world to the plane of the screen
  OdGePoint2dArray polygon;  // drawing units in that plane
  bool isFence = false;      // an open line: only what crosses it counts
  Perspective perspective;
  double farthest = -1e300, nearest = 1e300;  // towards the viewer: nothing shows beyond

  static ViewPrism all(const OdGsView& view, double marginPixels = 0);  // everything in sight
  static ViewPrism window(const OdGsView& view, const OdGePoint3d& corner, const OdGePoint3d& other);
  static ViewPrism aperture(const OdGsView& view, const OdGePoint3d& center, double pixels);  // half the side
  static ViewPrism over(const OdGsView& view, std::span<const OdGePoint3d> points, bool isFence = false);
  ViewPrism within(const OdGeMatrix3d& toWorld) const;  // the same for a block

  OdGePoint3d seen(const OdGePoint3d& world) const { return perspective * (toView * world); }
  OdGePoint3d worldOf(const OdGePoint3d& seen) const { return toView.inverse() * perspective.inverse(seen); }

  // How much larger than in the plane of the target what lies in a ball shows at most; 0: it is out of sight.
  double magnification(const OdGePoint3d& middle, double radius) const;

  bool cutsDepth() const { return farthest > -1e300 || nearest < 1e300; }
  // How far something lies to the right of the plane through the eye and a side of the window, or above it.
  double beyond(double along, double depth, double eye, double side) const;
  using Show = std::function<void(std::span<const OdGePoint3d>)>;
  void forEachPiece(std::span<const OdGePoint3d> line, const Show& show) const;  // that lies between the depths
  OdGePoint3dArray pieceOf(std::span<const OdGePoint3d> outline) const;
  OdGePoint3dArray pieceInSight(std::span<const OdGePoint3d> outline) const;  // and also between the sides
};
