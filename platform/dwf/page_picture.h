// The lines, areas and images of a page, kept as paths so that any part of the page can be drawn from them. They are
// added as with Cairo: moveTo(), lineTo() …, then stroke(), fill() or clip(). The y axis points up or down, depending
// on the matrix for drawing.
#pragma once
#include <cairo.h>

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "geometry/point.h"
#include "graphics/hairline.h"

class OdFont;

struct PagePen {
  uint32_t argb = 0xFF000000;  // not premultiplied
  double width = 0;            // 0: as thin as possible
  cairo_line_cap_t cap = CAIRO_LINE_CAP_BUTT;
  cairo_line_join_t join = CAIRO_LINE_JOIN_MITER;
  double miterLimit = 6;
  std::vector<double> dashes{};  // dash and gap in turn
  double dashStart = 0;
  bool hasPaperDashes = false;  // dashes are measured in inches on the paper
  bool operator==(const PagePen&) const = default;
};

using PagePattern = std::shared_ptr<cairo_pattern_t>;  // gradient or image
PagePattern ownedPattern(cairo_pattern_t* pattern);
// The image fills the parallelogram with these corners.
PagePattern imagePattern(const Pixels& pixels, OdGePoint2d lowerLeft, OdGePoint2d lowerRight, OdGePoint2d upperLeft);

// Hatch of an area, with gaps that stay open.
enum class PageHatch {
  kSolid,
  kCheckerboard,
  kCrosshatch,
  kDiamonds,
  kHorizontal,
  kSlantLeft,
  kSlantRight,
  kDots,
  kVertical
};

struct PageLight {
  double thinnestLine = 1;  // minimum line width in pixels
  double pixelsPerInch = 96;
  bool isForDark = false;        // inverts the lightness of plain colours
  std::vector<bool> layersOn{};  // layers without an entry are on
};

class PagePicture {
 public:
  void moveTo(OdGePoint2d p) { add(kMove, p); }
  void lineTo(OdGePoint2d p) { add(kLine, p); }
  void curveTo(OdGePoint2d control, OdGePoint2d other, OdGePoint2d end);
  void close() { add(kClose, points_.empty() ? OdGePoint2d() : points_.back()); }
  // An arc of an ellipse around `center` with the half axes `u` and `v`. Angles are in radians, measured from `u` to
  // `v`. Continues the path if `goesOn`.
  void arc(OdGePoint2d center, OdGeVector2d u, OdGeVector2d v, double from, double to, bool goesOn = false);

  // These consume the current path.
  void stroke(const PagePen& pen);
  void fill(uint32_t argb, bool nonZero = false, PageHatch hatch = PageHatch::kSolid, double hatchScale = 1);
  void fill(PagePattern pattern, bool nonZero = false);
  void keepPath() { isKept_ = true; }  // the next of these calls leaves the path to the one after it
  void dropPath() { resizePath(start_); }
  // Glyphs of an outline font by their index. `right` and `up` are the sides of the em square.
  void letters(const std::shared_ptr<const OdFont>& font, std::span<const cairo_glyph_t> glyphs, OdGeVector2d right,
               OdGeVector2d up, uint32_t argb);
  // Adds the path as a clip within another one (-1: none) and returns its number for setClip().
  int addClip(int within, bool nonZero = false);
  void setClip(int clip) { clip_ = clip; }
  void setLayer(int layer) { layer_ = layer; }  // -1: none
  bool hasPath() const { return start_ < points_.size(); }

  // Removes the sheet itself, if the first thing added is a filled rectangle of this size.
  void dropSheet(const OdGeExtents2d& sheet);

  OdGeExtents2d box() const;  // of everything that was added
  // `context` draws onto `pixels`. Nothing is drawn outside `room`.
  void draw(cairo_t* context, Pixels& pixels, const PixelBox& room, const cairo_matrix_t& toPixels,
            const PageLight& light) const;

 private:
  enum Step : char { kMove, kLine, kCurve, kClose };  // a curve has three points
  struct Path {
    size_t start = 0, end = 0;
    bool isNonZero = false;
  };
  struct Clip {
    Path path;
    int within = -1;
  };
  struct Area {
    uint32_t argb;
    PageHatch hatch;
    double hatchScale;
    PagePattern pattern;
  };
  struct Mark {
    Path path;
    OdGeExtents2d box;
    int pen = -1, area = -1, clip = -1, layer = -1, line = -1;  // a line of letters, whose `path` are glyphs
    bool isStraight = true;                                     // a single line without curves
  };
  struct LetterLine {
    cairo_font_face_t* font;
    OdGeVector2d right, up;
    uint32_t argb;
  };
  void add(Step step, OdGePoint2d p);
  void resizePath(size_t end);
  Path takePath(bool nonZero);
  void addMark(int pen, int area, bool nonZero);
  void addArea(const Area& area, bool nonZero);
  void trace(cairo_t* context, const Path& path) const;
  void drawLetters(cairo_t* context, const Mark& mark, const cairo_matrix_t& toPixels, uint32_t argb) const;
  // Returns the visible pixels if the clip is a rectangle with horizontal edges.
  std::optional<PixelBox> clipTo(cairo_t* context, int clip, const PixelBox& room,
                                 const cairo_matrix_t& toPixels) const;

  std::vector<OdGePoint2d> points_;
  std::vector<Step> steps_;  // one for each point
  size_t start_ = 0;         // of the current path
  bool isKept_ = false;
  std::vector<PagePen> pens_;
  std::vector<Area> areas_;
  std::vector<Clip> clips_;
  std::vector<LetterLine> lines_;
  std::vector<cairo_glyph_t> glyphs_;
  std::map<const OdFont*, std::shared_ptr<cairo_font_face_t>> fonts_;
  std::vector<Mark> marks_;
  int clip_ = -1, layer_ = -1;
};
