// Pixels with a depth each: what lies nearer hides what lies behind it.
#pragma once
#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "geometry/point.h"
#include "graphics/hairline.h"
#include "graphics/pixels.h"

uint32_t mixed(uint32_t rgb, uint32_t other, double partOfOther);
uint32_t over(uint32_t pixel, uint32_t argb);  // the second isn't multiplied by its alpha
double brightness(uint32_t rgb);               // from 0 to 1

// A face with four corners that lie in no plane, by more than the leeway in depth, stands for two triangles on either
// side of the diagonal that is seen within it.
std::optional<std::array<OdGePoint3dArray, 2>> halvesOfTwisted(std::span<const OdGePoint3dArray> loops, double leeway);

class DepthCanvas {
 public:
  explicit DepthCanvas(Pixels& target);
  void keepTo(std::span<const OdGePoint2d> outline);  // nothing is drawn outside, from here on
  // Only what this says yes to is drawn; null: everything. Points as below.
  using Clip = std::shared_ptr<const std::function<bool(const OdGePoint3d&)>>;
  Clip clip, outline;  // and the same for the outline above, which only lines along it need to ask
  // Points in pixels, y downwards, z towards the viewer. Flat faces with holes: the even-odd rule over all loops. Where
  // it isn't opaque it hides nothing, and waits for what lies behind it. Lines on a face show whichever came first.
  void face(std::span<const OdGePoint3dArray> loops, uint32_t argb);
  // Covers the lines in its plane that were drawn before. Non-zero: only loops that run the other way make holes.
  void area(std::span<const OdGePoint3dArray> loops, uint32_t argb, bool isNonZero);
  using Color = std::function<uint32_t(double x, double y)>;  // of a pixel, by its middle
  void face(std::span<const OdGePoint3dArray> loops, bool isOpaque, Color argb);
  void picture(const OdGePoint3dArray& outline, bool isOpaque, Color argb);  // likewise; outlines run around faces only
  using Shades = std::array<uint32_t, 3>;                                    // at the corners: they run on inside
  void triangle(const std::array<OdGePoint3d, 3>& corners, const Shades& argb);
  // For each a 3 and the indices of its corners. Their shades are asked for, by where that 3 stands, once a part of
  // them shows. Opaque ones of closed bodies have others in front of them where they turn away.
  enum Backs { kShowBacks, kHideClockwise, kHideAnticlockwise };
  void triangles(std::span<const OdGePoint3d> points, std::span<const int> faces, bool isOpaque,
                 const std::function<Shades(size_t)>& argb, Backs backs);
  // Edges lie on their faces: lifted so many pixels towards the viewer they win there.
  void line(std::span<const OdGePoint3d> points, uint32_t argb, int width = 1, double lift = usualLift);
  static constexpr double usualLift = 1.5, onTop = 1e30;
  // By hand: more than once, never quite in place, and beyond the ends. In pixels.
  void sketch(std::span<const OdGePoint3d> points, uint32_t argb, int overhang, int jitter);

  std::optional<double> depthAt(int x, int y) const;  // of the nearest face; none: there is none
  bool isOpen(int x, int y) const;                    // to be drawn to

  int grain = 1;             // what is one pixel wide or long; thin upright and level lines fill whole ones
  size_t object = 0;         // whose faces and lines come next; asked for where two objects meet
  bool darkOnFaces = false;  // the lines that come next are black there, as long as faces are outlined
  OdGeVector2d slope;        // of their plane, where that is known: so much nearer it comes with each pixel

  // What needs all faces is drawn by finish().
  struct Lines {
    std::optional<uint32_t> argb;  // else as they are
    int dashes = 1;                // 1 a whole line, 2 to 11 in the order of the linetypes of visual styles
  };
  void linesLast() { linesLast_ = true; }    // over faces that aren't opaque, or in front of those that are
  void showHidden(const Lines& how);         // what faces hide of lines
  void showIntersections(const Lines& how);  // where faces of two objects run through one another
  void leaveGaps(int pixels);                // before an object that hides a line
  void outlineFaces(int width, uint32_t argb);
  void finish();
  bool finishSome();  // a part of it; false: it is finished

 private:
  struct Line {
    OdGePoint3d from, to;
    uint32_t argb;
    double lift;
    int width;
    double start = 0;  // so far along the whole line
    size_t object = 0;
    bool darkOnFaces = false;
    Clip clip = nullptr;
  };
  void paint(size_t at, uint32_t argb);
  void markLine(int x, int y, const OdGePoint3d& p);
  uint32_t colorAt(int x, int y, uint32_t argb, bool darkOnFaces) const;
  void draw(const Line& line);
  double slantAt(int x, int y) const;
  void drawThin(const OdGePoint3d& a, const OdGePoint3d& b, uint32_t argb, double lift);
  bool partOver(const OdGePoint3d& a, const OdGeVector3d& way, double& from, double& to) const;
  bool isOutside(const OdGePoint3d& p, int x, int y) const;
  void drawOutline();
  void drawIntersections();
  bool isByOther(const Line& line, int x, int y, double z) const;
  enum Kind { kFace, kArea, kPicture };
  struct Face {
    std::vector<OdGePoint3dArray> loops;
    bool isNonZero;
    Kind kind;
    Color color;
    size_t object;
    Clip clip;
  };
  struct Glass {
    std::array<OdGePoint3d, 3> corners;
    PixelBox box;
    Shades argb;
    size_t object;
    Clip clip;
  };
  struct Waiting {
    double depth;
    uint32_t index;
    bool isTriangle;
  };
  struct Plane {
    OdGePoint3d origin;
    OdGeVector3d normal;
    size_t object;
    double depthAt(double x, double y) const {
      return origin.z - (normal.x * (x - origin.x) + normal.y * (y - origin.y)) / normal.z;
    }
  };
  // Opaque faces at once, others when all is there.
  template <class Shade>
  void show(std::span<const OdGePoint3dArray> loops, bool isNonZero, Kind kind, bool isOpaque, Shade color);
  template <class Shade>
  void fill(std::span<const OdGePoint3dArray> loops, bool isNonZero, Kind kind, bool isOpaque, const Shade& color);
  template <class Shade>
  void fillRow(const Plane& plane, int row, double from, double to, Kind kind, bool isOpaque, const Shade& color);
  template <class Shade>
  void fillTriangle(const OdGePoint3d* a, const OdGePoint3d* b, const OdGePoint3d* c, const PixelBox& box,
                    bool isOpaque, const Shade& color);
  bool takes(size_t at, double z, double lift, bool isOpaque);
  struct Side {
    int first, end;  // the rows that it crosses
    const OdGePoint3d *from, *to;
  };
  std::vector<Side> sides_, crossed_;  // of the face at hand, and those of its row
  std::vector<std::pair<double, int>> crossings_;
  std::vector<Face> waiting_;
  static constexpr size_t pile = 4096;
  std::vector<std::vector<Glass>> glass_;  // in piles: there may be a great many
  std::vector<Waiting> order_;             // of both
  size_t finished_ = 0;                    // of these, and then of the lines
  void drawWaiting(const Waiting& next);
  std::vector<uint8_t> isLine_;  // whether the nearest thing at a pixel is a line

  Pixels& pixels_;
  std::vector<double> depths_;
  bool linesLast_ = false, isFinishing_ = false;
  std::optional<Lines> hidden_, intersections_;
  std::vector<Line> lines_;
  int gap_ = 0, outlineWidth_ = 0;
  uint32_t outlineArgb_ = 0;
  std::vector<uint8_t> hasFace_;

  void keepPlanes();
  std::vector<Plane> planes_;
  std::vector<int> planeAt_;  // by pixel, of the nearest face; -1: none. Empty: nobody asks
};
