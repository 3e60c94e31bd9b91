// Draws the parts of a dimension in its plane, as its settings say. Everything here is in the plane's coordinates.
#pragma once
#include "annotation/dimension.h"
#include "entities/mtext.h"

// The way of a dimension line, straight or around a centre. Places on it are distances from its first end; it goes on
// beyond both ends.
class DimensionPath {
 public:
  DimensionPath(OdGePoint2d from, OdGeVector2d direction, double length)
      : from_(from), direction_(direction), length_(length) {}
  static DimensionPath around(OdGePoint2d center, double radius, double startAngle, double sweep);

  double length() const { return length_; }
  bool isArc() const { return radius_ > 0; }
  double radius() const { return radius_; }
  OdGePoint2d at(double place) const;
  OdGeVector2d along(double place) const;
  double nearest(OdGePoint2d point) const;
  double offsetOf(OdGePoint2d point) const;  // to the left of the way
  void draw(DimensionDrawing& drawing, double from, double to) const;

 private:
  OdGePoint2d from_;  // the centre of an arc
  OdGeVector2d direction_;
  double length_, radius_ = 0, startAngle_ = 0;
};

class DimensionDrawing {
 public:
  enum Line { kDimensionLine, kExtension1, kExtension2 };

  explicit DimensionDrawing(const OdDbDimension& dimension);

  // Lengths in drawing units, DIMSCALE taken in.
  double arrowSize, gap, textHeight, extensionOffset, extensionBeyond;

  void line(Line kind, OdGePoint2d from, OdGePoint2d to);
  void numberLine(int index);  // of the line just drawn, for breaks, where it isn't that of its kind
  void arc(Line kind, OdGePoint2d center, double radius, double from, double to);  // counter-clockwise
  void arrow(int which, OdGePoint2d tip, OdGeVector2d pointing);
  double arrowLength(int which) const;  // what it covers of its line; 0 for ticks
  // From a measured point to the dimension line and beyond; `along`: its direction where the two coincide.
  void extensionLine(int which, OdGePoint2d from, OdGePoint2d foot, OdGeVector2d along, int number = -1);
  void centerMark(OdGePoint2d center, double radius);

  // A dimension line between two extension lines, with its arrowheads and the text. `outside` is the side away from
  // what is measured: +1 left of the way. An arrow that is missing leaves its end plain.
  struct SpanEnds {
    bool hasArrow[2] = {true, true};
    bool isReversed = false;             // the way starts at the second extension line
    bool textOutside = false;            // there is no room between the ends
    bool arrowsFollow = false;           // a text outside has the arrowheads outside, too
    OdGeVector2d extension[2];           // directions of the extension lines, for text that stands over them
    double jogPlace = 0, jogHeight = 0;  // of a zigzag that tells that the line is longer than it looks
  };
  void span(const DimensionPath& path, const SpanEnds& ends, int outside);
  // How far the text was taken away from the line, to its left: where DIMTMOVE says so the line follows.
  double textStray(const DimensionPath& path, int outside);
  // A line from `from` that ends at the text: where the way leads to, or where the user put the text. A horizontal text
  // stands behind a short horizontal piece.
  void leaderToText(OdGePoint2d from, OdGeVector2d way, double length);

  double textWidth() const { return width_; }
  double textAngle(double lineAngle, bool isInside) const;  // readable, from the side that DIMTXTDIRECTION says
  double textHeightInAll() const { return height_; }
  void placeText(OdGePoint2d middle, double angle);
  bool hasText() const { return text_ != nullptr; }
  OdGePoint2d textPlace() const;  // where the user put it
  std::shared_ptr<DimensionPicture> finish();

 private:
  friend class SpanLayout;
  template <class T>
  T& add(std::unique_ptr<T> part, const OdCmColor& color, int lineWeight, OdDbObjectId linetype = {});
  void makeText();
  double uprightAngle(double lineAngle, bool isInside) const;
  void frame(OdGePoint2d middle, double angle);
  double frameReach() const;  // of its ends, beyond the gap

  const OdDbDimension& dimension_;
  double scale_, elevation_;
  std::unique_ptr<OdDbMText> text_;
  double width_ = 0, height_ = 0;
  bool standsOnBothSides_ = false;  // what follows "\\X" comes below the dimension line
  double rise_ = 0;                 // of the text's middle above the line then
  std::vector<double> fieldEnds_;   // bars of an inspection frame, from the left end of the text
  double extraExtension_[2] = {};   // carries text that stands over an extension line
  OdGePoint2d textMiddle_;
  std::shared_ptr<DimensionPicture> picture_;
};
