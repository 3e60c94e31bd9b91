// The sheet that a view is drawn on: pixels, or a page of a file. y runs downwards.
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
  explicit Canvas(Pixels& target);  // which must outlive it
  static std::unique_ptr<Canvas> pdf(const std::string& nativePath, double width,
                                     double height);  // points of 1/72 inch
  static std::unique_ptr<Canvas> eps(const std::string& nativePath, double width, double height);
  // .wmf or .emf: lines, plain areas, texts and images. 96 units to the inch.
  static std::unique_ptr<Canvas> metafile(const std::string& nativePath, int width, int height);
  ~Canvas();
  Canvas(const Canvas&) = delete;

  using Line = std::span<const OdGePoint2d>;
  using Loops = std::span<const OdGePoint2dArray>;

  void setColor(uint32_t argb);        // not multiplied by its alpha
  void setObject(const void* object);  // whose lines come: half transparent ones don't add up where they cross
  void line(Line points, double width);
  void fill(Loops loops, bool nonZero = false);
  struct Stop {
    double position;
    uint32_t argb;
  };
  // From one point to the other, or with a radius: outwards from the first.
  void fillGradient(Loops loops, OdGePoint2d from, OdGePoint2d to, double radius, std::span<const Stop> stops);
  // Texts of files can be searched and edited there. A run of letters, each where its base line begins, of a font whose
  // square has these sides. False: nothing was written, and outlines have to do. Without a font they can't be seen:
  // strokes show them.
  struct Letter {
    char32_t code;
    OdGePoint2d at;
    double width = 0;  // of one without a font, in parts of the text's height
  };
  bool writesLetters() const;
  bool letters(const std::shared_ptr<const OdFont>& font, std::span<const Letter> letters, OdGeVector2d right,
               OdGeVector2d up);
  // The corners of the picture: lower left, and the vectors to its right and upper neighbour.
  void image(const std::shared_ptr<const Pixels>& pixels, OdGePoint2d origin, OdGeVector2d u, OdGeVector2d v);
  void pushClip(Loops loops, bool inverted = false);
  void popClip();
  void keepTo(const PixelBox& box);  // a clip, too
  // Of pixels. What takes longer waits, and so does all that comes after it. True: nothing is left of it.
  using Clock = std::chrono::steady_clock;
  bool paintUntil(Clock::time_point end);
  void showSoFar();  // what is painted within a clip comes to the pixels with its end, or now
  // Of a PDF file. What it tells of itself has names like "Title".
  void nextPage(double width, double height);
  void namePage(std::wstring_view name);
  void tell(std::string_view what, std::wstring_view text);
  // Everything is written. False when a file could not be.
  bool finish();

 private:
  struct Surface;
  explicit Canvas(std::unique_ptr<Surface> surface);
  template <class Lines>
  bool mustWait(const Lines& lines);
  struct Outlines;
  struct Waiting;
  void wait(Outlines outlines, std::function<void(Loops)> paint, double reach = 1);
  void paintSome();
  std::unique_ptr<Surface> surface_;
};
