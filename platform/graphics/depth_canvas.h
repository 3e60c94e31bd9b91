// A software rasteriser with a depth buffer, for views with hidden surfaces.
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
uint32_t over(uint32_t pixel, uint32_t argb);  // alpha blending; argb isn't premultiplied
double brightness(uint32_t rgb);               // 0 to 1

// Divides a face whose four corners aren't coplanar (by more than the depth tolerance `leeway`) into two triangles
// along the diagonal that is inside it in the view.
std::optional<std::array<OdGePoint3dArray, 2>> halvesOfTwisted(std::span<const OdGePoint3dArray> loops, double leeway);

class DepthCanvas {
 public:
  explicit DepthCanvas(Pixels& target);
  void clipTo(std::span<const OdGePoint2d> outline);  // permanent clip
  // Draws only points for which this returns true; null draws everything. Coordinates are as below.
  using Clip = std::shared_ptr<const std::function<bool(const OdGePoint3d&)>>;
  Clip clip, outline;  // `outline` is the permanent clip as a function; only lines along it need to check it
  // Coordinates are pixels with y downwards and z towards the viewer. Draws a flat face with holes by the even-odd
  // rule. Translucent faces hide nothing and are drawn last, by finish(). A line and a face in the same plane: the one
  // drawn first wins.
  void face(std::span<const OdGePoint3dArray> loops, uint32_t argb);
  // Also covers coplanar lines that were drawn before. isNonZero: only loops of opposite direction are holes.
  void area(std::span<const OdGePoint3dArray> loops, uint32_t argb, bool isNonZero);
  using Color = std::function<uint32_t(double x, double y)>;  // of a pixel, by its centre
  void face(std::span<const OdGePoint3dArray> loops, bool isOpaque, Color argb);
  // Like face(), but outlineFaces() ignores it.
  void picture(const OdGePoint3dArray& outline, bool isOpaque, Color argb);
  // Colours at the corners of a triangle, interpolated between them.
  using Shades = std::array<uint32_t, 3>;
  void triangle(const std::array<OdGePoint3d, 3>& corners, const Shades& argb);
  // `faces` contains, for each triangle, a 3 and three point indices. `argb` is called with the position of that 3,
  // only for visible triangles. Backs: whether to skip back faces, which are hidden anyway if the body is closed and
  // opaque.
  enum Backs { kShowBacks, kHideClockwise, kHideAnticlockwise };
  void triangles(std::span<const OdGePoint3d> points, std::span<const int> faces, bool isOpaque,
                 const std::function<Shades(size_t)>& argb, Backs backs);
  // `lift` moves the line towards the viewer, in pixels, so that edges win over their own faces.
  void line(std::span<const OdGePoint3d> points, uint32_t argb, int width = 1, double lift = usualLift);
  static constexpr double usualLift = 1.5, onTop = 1e30;
  // Draws a polyline as if sketched by hand: several strokes that deviate by `jitter` and extend beyond the ends by
  // `overhang`, both in pixels.
  void sketch(std::span<const OdGePoint3d> points, uint32_t argb, int overhang, int jitter);

  std::optional<double> depthAt(int x, int y) const;  // of the nearest face; none: there is none
  bool isOpen(int x, int y) const;                    // to be drawn to
  void keepPlanes();                                  // from the start, for slopeAt()
  OdGeVector2d slopeAt(int x, int y) const;           // of the nearest face: change of depth per pixel right and down

  int grain = 1;             // what is one pixel wide or long; thin upright and level lines fill whole ones
  size_t object = 0;         // whose faces and lines come next; asked for where two objects meet
  bool darkOnFaces = false;  // the lines that come next are black there, as long as faces are outlined
  OdGeVector2d slope;        // of their plane, where that is known: so much nearer it comes with each pixel

  // The following effects need all faces first; finish() draws them.
  struct Lines {
    std::optional<uint32_t> argb;  // nullopt: each line's own colour
    int dashes = 1;                // 1 continuous, 2 to 11 as numbered in visual styles
  };
  void linesLast() { linesLast_ = true; }    // draws lines after all faces, so that translucent ones don't tint them
  void showHidden(const Lines& how);         // style of hidden lines
  void showIntersections(const Lines& how);  // style of the lines where two objects' faces intersect
  void leaveGaps(int pixels);                // halo gap where an object hides a line
  void outlineFaces(int width, uint32_t argb);
  // For pages: collects the visible parts of the lines instead of drawing them, and the areas, which are also drawn.
  // `areas` stays empty if something hides parts of them.
  struct SeenLine {
    OdGePoint2dArray points;
    uint32_t argb;
    int width;
  };
  struct SeenArea {
    std::vector<OdGePoint2dArray> loops;
    uint32_t argb;
    bool isNonZero;
  };
  struct Seen {
    std::vector<SeenLine> lines;
    std::vector<SeenArea> areas;
  };
  void collect(Seen& seen);
  void finish();
  bool finishSome();  // draws some of it; false when done

 private:
  enum Kind { kFace, kArea, kPicture };
  struct Line {
    OdGePoint3d from, to;
    uint32_t argb;
    double lift;
    int width;
    double start = 0;  // distance from the start of the polyline, for dashes
    size_t object = 0;
    bool darkOnFaces = false;
    Clip clip = nullptr;
    size_t index = 0;  // position in lines_
  };
  void paint(size_t at, uint32_t argb);
  void markLine(int x, int y, const OdGePoint3d& p);
  uint32_t colorAt(int x, int y, uint32_t argb, bool darkOnFaces) const;
  void draw(const Line& line);
  bool isVisible(const Line& line, const OdGePoint3d& p, int x, int y) const;
  void collect(const Line& line, double from, double to);
  void noteCover(size_t at, Kind kind);
  double slantAt(int x, int y) const;
  void drawThin(const OdGePoint3d& a, const OdGePoint3d& b, uint32_t argb, double lift);
  bool partOver(const OdGePoint3d& a, const OdGeVector3d& offset, double& from, double& to) const;
  bool isOutside(const OdGePoint3d& p, int x, int y) const;
  void drawOutline();
  void drawIntersections();
  bool isByOther(const Line& line, int x, int y, double z) const;
  struct Face {
    std::vector<OdGePoint3dArray> loops;
    bool isNonZero;
    Kind kind;
    Color color;
    size_t object;
    Clip clip;
  };
  struct TranslucentTriangle {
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
  // Draws opaque faces at once; queues translucent ones for finish().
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
    int first, end;  // rows that the side crosses
    const OdGePoint3d *from, *to;
  };
  std::vector<Side> sides_, crossed_;  // sides of the current face, and those that cross the current row
  std::vector<std::pair<double, int>> crossings_;
  std::vector<Face> waiting_;
  static constexpr size_t pile = 4096;
  std::vector<std::vector<TranslucentTriangle>>
      glass_;                   // translucent triangles, in chunks because there may be very many
  std::vector<Waiting> order_;  // `waiting_` and `glass_`, sorted by depth
  size_t finished_ = 0;         // number of processed entries of order_, then of lines_
  void drawWaiting(const Waiting& next);
  std::vector<uint8_t> isLine_;  // whether the nearest thing at a pixel is a line

  Pixels& pixels_;
  std::vector<double> depths_;
  bool linesLast_ = false, isFinishing_ = false;
  std::optional<Lines> hidden_, intersections_;
  std::vector<Line> lines_;
  Seen* seen_ = nullptr;
  bool areAreasWhole_ = true;
  // Per pixel, if seen_ is set: 0 if no area is visible there, else 1 + size of lines_ when it was drawn.
  std::vector<uint32_t> linesBelow_;
  int gap_ = 0, outlineWidth_ = 0;
  uint32_t outlineArgb_ = 0;
  std::vector<uint8_t> hasFace_;

  std::vector<Plane> planes_;
  std::vector<int> planeAt_;  // per pixel: index of the nearest face's plane, -1 if none; empty if not needed
};
