// Generates the parts of a dimension according to its settings. All coordinates are in the plane of the dimension.
#pragma once
#include "annotation/dimension.h"
#include "entities/mtext.h"

// The path of a dimension line: straight or an arc. Positions on it are distances from its start; it
// extends beyond both ends.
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
  double offsetOf(OdGePoint2d point) const;  // positive to the left of the path
  void draw(DimensionDrawing& drawing, double from, double to) const;

 private:
  OdGePoint2d from_;  // the centre if it is an arc
  OdGeVector2d direction_;
  double length_, radius_ = 0, startAngle_ = 0;
};

class DimensionDrawing {
 public:
  enum Line { kDimensionLine, kExtension1, kExtension2 };

  explicit DimensionDrawing(const OdDbDimension& dimension);

  // Lengths in drawing units, including DIMSCALE.
  double arrowSize, gap, textHeight, extensionOffset, extensionBeyond;

  void line(Line kind, OdGePoint2d from, OdGePoint2d to);
  // Sets the break number of the line just drawn, if it differs from the default for its kind.
  void numberLine(int index);
  void arc(Line kind, OdGePoint2d center, double radius, double from, double to);  // counter-clockwise
  void arrow(int which, OdGePoint2d tip, OdGeVector2d pointing);
  double arrowLength(int which) const;  // length of the line that the arrowhead covers; 0 for ticks
  // Draws an extension line from a measured point beyond the dimension line. `along` is its direction
  // if both points coincide.
  void extensionLine(int which, OdGePoint2d from, OdGePoint2d foot, OdGeVector2d along, int number = -1);
  void centerMark(OdGePoint2d center, double radius);

  // Draws a dimension line between two extension lines, with arrowheads and text. `outside` is the side facing away
  // from the measured points: +1 is left of the path. An end without an arrowhead is left plain.
  struct SpanEnds {
    bool hasArrow[2] = {true, true};
    bool isReversed = false;             // the path starts at the second extension line
    bool textOutside = false;            // the text doesn't fit between the extension lines
    bool arrowsFollow = false;           // if the text is outside, the arrowheads are outside as well
    OdGeVector2d extension[2];           // directions of the extension lines, for text placed on them
    double jogPlace = 0, jogHeight = 0;  // jog symbol, which means that the line is shortened
  };
  void span(const DimensionPath& path, const SpanEnds& ends, int outside);
  // Distance of a moved text from the path, positive to its left. Nonzero only if DIMTMOVE makes the
  // dimension line follow the text.
  double movedTextOffset(const DimensionPath& path, int outside);
  // Draws a line from `from` to the text: in the given direction, or to the position chosen by the user. Horizontal
  // text gets a short horizontal segment before it.
  void leaderToText(OdGePoint2d from, OdGeVector2d direction, double length);

  double textWidth() const { return width_; }
  // Readable angle, from the direction given by DIMTXTDIRECTION.
  double textAngle(double lineAngle, bool isInside) const;
  double textHeightInAll() const { return height_; }
  void placeText(OdGePoint2d middle, double angle);
  bool hasText() const { return text_ != nullptr; }
  OdGePoint2d textPlace() const;  // position chosen by the user
  std::shared_ptr<DimensionPicture> finish();

 private:
  friend class SpanLayout;
  template <class T>
  T& add(std::unique_ptr<T> part, const OdCmColor& color, int lineWeight, OdDbObjectId linetype = {});
  void makeText();
  double uprightAngle(double lineAngle, bool isInside) const;
  void frame(OdGePoint2d middle, double angle);
  double frameReach() const;  // how far the ends of the frame extend beyond the gap

  const OdDbDimension& dimension_;
  double scale_, elevation_;
  std::unique_ptr<OdDbMText> text_;
  double width_ = 0, height_ = 0;
  bool standsOnBothSides_ = false;  // text after "\\X" is placed below the dimension line
  double rise_ = 0;                 // in that case, the distance of the text's centre from the line
  std::vector<double> fieldEnds_;   // separators of an inspection frame, measured from the left end of the text
  double extraExtension_[2] = {};   // extends extension lines under text placed on them
  OdGePoint2d textMiddle_;
  std::shared_ptr<DimensionPicture> picture_;
};
