// Drawing surface for a view: an image in memory, or a page of a PDF, EPS or metafile. The y axis points down.
#pragma once
#include <chrono>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "geometry/point.h"
#include "graphics/pixels.h"

class OdFont;
struct PixelBox;

class Canvas {
 public:
  explicit Canvas(Pixels& target);  // must outlive the canvas
  static std::unique_ptr<Canvas> pdf(const std::string& nativePath, double width,
                                     double height);  // in points of 1/72 inch
  static std::unique_ptr<Canvas> eps(const std::string& nativePath, double width, double height);
  // Creates a .wmf or .emf file, which supports lines, plain areas, text and images. 96 units per inch.
  static std::unique_ptr<Canvas> metafile(const std::string& nativePath, int width, int height);
  ~Canvas();
  Canvas(const Canvas&) = delete;

  using Line = std::span<const OdGePoint2d>;
  using Loops = std::span<const OdGePoint2dArray>;

  void setColor(uint32_t argb);        // alpha is not premultiplied
  void setObject(const void* object);  // transparent lines of one object don't add up where they cross
  void line(Line points, double width);
  void fill(Loops loops, bool nonZero = false);
  struct Stop {
    double position;
    uint32_t argb;
  };
  // A linear gradient between two points or, with a radius, a radial one from `from` outwards.
  void fillGradient(Loops loops, OdGePoint2d from, OdGePoint2d to, double radius, std::span<const Stop> stops);
  // Writes text as characters, so that it can be searched and edited in the file. `at` is the start of each letter's
  // baseline; `right` and `up` are the sides of the font's em square. Returns false if nothing was written: then the
  // caller has to draw the outlines. Without a font the text is invisible, for text that is drawn as strokes.
  struct Letter {
    char32_t code;
    OdGePoint2d at;
    double width = 0;  // for text without a font, relative to the text height
  };
  bool writesLetters() const;
  bool letters(const std::shared_ptr<const OdFont>& font, std::span<const Letter> letters, OdGeVector2d right,
               OdGeVector2d up);
  // Draws an image with its lower left corner at `origin`; `u` and `v` are the vectors along its lower and left edge.
  void image(const std::shared_ptr<const Pixels>& pixels, OdGePoint2d origin, OdGeVector2d u, OdGeVector2d v,
             uint8_t alpha = 255);
  void pushClip(Loops loops, bool inverted = false);
  void popClip();
  void clipTo(const PixelBox& box);  // also has to be undone with popClip()
  // Time limit for painting pixels. Slow operations, and everything after them, are queued. Returns true once the queue
  // is empty.
  using Clock = std::chrono::steady_clock;
  bool paintUntil(Clock::time_point end);
  void showSoFar();  // copies what was painted within a clip to the pixels before the clip ends
  // For PDF files only. `what` is a document property such as "Title".
  void nextPage(double width, double height);
  void namePage(std::wstring_view name);
  void setDocumentProperty(std::string_view what, std::wstring_view text);
  // Completes the output. Returns false if the file couldn't be written.
  bool finish();

 private:
  struct Surface;
  explicit Canvas(std::unique_ptr<Surface> surface);
  void fillInSteps(Loops loops, OdGePoint2d from, OdGePoint2d to, double radius, std::span<const Stop> stops);
  template <class Lines>
  bool mustWait(const Lines& lines);
  struct Outlines;
  struct Waiting;
  void wait(Outlines outlines, std::function<void(Loops)> paint, double reach = 1);
  void paintSome();
  std::unique_ptr<Surface> surface_;
};
