// The camera of a view (position, target, field, size in pixels), and the region of space that a window on the screen
// covers.
#pragma once
#include <functional>
#include <optional>
#include <span>

#include "database/id.h"
#include "geometry/matrix.h"
#include "graphics/face_style.h"

class OdGiDrawable;

// Perspective projection onto the target plane: x right, y up, z towards the viewer. Straight lines stay straight, and
// nearer points have a greater z.
struct Perspective {
  double distance = 0;  // of the eye from the target plane; 0: parallel projection
  OdGeVector2d eye;     // position of the eye relative to the centre of the plane

  OdGePoint3d operator*(const OdGePoint3d& point) const;
  OdGePoint3d inverse(const OdGePoint3d& seen) const;
};

class OdGsView {
 public:
  // The values are those in visual styles.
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
  // Sets the view as stored in viewport records: `direction` points towards the camera, `center` is in the view plane.
  void setView(const OdGePoint3d& target, const OdGeVector3d& direction, double twist, OdGePoint2d center,
               double height);
  // Perspective view from a point that needn't be opposite the centre of the view.
  void lookFrom(const OdGePoint3d& eye);
  void setSize(int width, int height);  // in pixels; keeps the field of view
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
  void zoom(double factor);                                // factors above 1 zoom in
  void zoomWindow(OdGePoint2d corner, OdGePoint2d other);  // in pixels from the lower left corner
  void dolly(const OdGeVector3d& eyeVector);
  void roll(double angle);
  void orbit(double xAngle, double yAngle);

  // World to view coordinates: x right, y up, z towards the viewer, origin at the target.
  OdGeMatrix3d viewingMatrix() const;
  // World to pixels, y upwards from the lower edge. For perspective views only correct in the target plane.
  OdGeMatrix3d worldToDeviceMatrix() const;
  // Screen position of a point, also in perspective views; z towards the viewer. nullopt for points behind the camera.
  std::optional<OdGePoint3d> project(const OdGePoint3d& point) const;
  // Pixels per drawing unit, horizontally and vertically.
  void getNumPixelsInUnitSquare(const OdGePoint3d& at, OdGePoint2d& pixels, bool usePerspective = true) const;
  double pixelSize() const;  // in drawing units

  void setMode(RenderMode mode);
  std::optional<FaceStyle> faces;                        // nullopt: wireframe
  OdDbObjectId viewportId() const { return viewport_; }  // for layers that are frozen or overridden in a viewport
  void setViewportId(OdDbObjectId id) { viewport_ = id; }
  std::optional<double> frontClip, backClip;  // distances of the clipping planes from the target, towards the viewer

  // Additional drawables. They aren't owned and must exist until they are erased.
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
  OdGeVector2d eye_;  // offset of the eye from position_
  OdDbObjectId viewport_;
  OdArray<const OdGiDrawable*> drawables_;
};

// The region of space covered by a window, pick box or fence on the screen: a prism along the line of sight, in
// perspective views a pyramid.
struct ViewPrism {
  OdGeMatrix3d toView;       // world to view plane
  OdGePoint2dArray polygon;  // in drawing units on that plane
  bool isFence = false;      // an open polyline: selects only what crosses it
  Perspective perspective;
  double farthest = -1e300, nearest = 1e300;  // depth range of the clipping planes, towards the viewer

  static ViewPrism all(const OdGsView& view, double marginPixels = 0);  // everything visible
  static ViewPrism window(const OdGsView& view, const OdGePoint3d& corner, const OdGePoint3d& other);
  // `pixels` is half the side length.
  static ViewPrism aperture(const OdGsView& view, const OdGePoint3d& center, double pixels);
  static ViewPrism over(const OdGsView& view, std::span<const OdGePoint3d> points, bool isFence = false);
  ViewPrism within(const OdGeMatrix3d& toWorld) const;  // in the coordinates of a block

  OdGePoint3d seen(const OdGePoint3d& world) const { return perspective * (toView * world); }
  OdGePoint3d worldOf(const OdGePoint3d& seen) const { return toView.inverse() * perspective.inverse(seen); }

  // Upper limit for the magnification of a sphere's content, compared to the target plane; 0 if it isn't visible.
  double magnification(const OdGePoint3d& middle, double radius) const;

  bool cutsDepth() const { return farthest > -1e300 || nearest < 1e300; }
  // Signed distance to the right of, or above, the plane through the eye and a side of the window.
  double beyond(double along, double depth, double eye, double side) const;
  using Show = std::function<void(std::span<const OdGePoint3d>)>;
  // The parts between the clipping planes.
  void forEachPiece(std::span<const OdGePoint3d> line, const Show& show) const;
  OdGePoint3dArray pieceOf(std::span<const OdGePoint3d> outline) const;
  OdGePoint3dArray pieceInSight(std::span<const OdGePoint3d> outline) const;  // clipped to the sides of the window, too
};
