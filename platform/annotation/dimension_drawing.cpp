/*
 * Turns the values of a dimension into a picture of lines, arcs, arrowheads and text, working in
 * the plane of the dimension until finish converts the result to world coordinates. The
 * constructor measures the text first, because its size decides how everything else is arranged.
 * DimensionPath lets straight and curved dimension lines share one layout, addressed by distance
 * from their start. SpanLayout first chooses places for text and arrowheads, then draws the line,
 * then places the text. Placing hands the text over to the picture, so movedTextOffset has to be
 * called before span or leaderToText.
 */
#include "annotation/dimension_drawing.h"

#include "annotation/dimension_text.h"
#include "blocks/block_contents.h"
#include "blocks/block_reference.h"
#include "database/database.h"
#include "database/styles/text_style.h"
#include "entities/arc.h"
#include "entities/line.h"
#include "entities/mtext.h"
#include "entities/polyline.h"
#include "entities/solid.h"
#include "geometry/tolerances.h"

// ---- The path ----

DimensionPath DimensionPath::around(OdGePoint2d center, double radius, double startAngle, double sweep) {
  // The length is that of the arc, so places on it are distances as on a straight line: radius 10
  // and sweep 0.5 give length 5. The direction has no effect for arcs.
  DimensionPath path(center, {1, 0}, radius * sweep);
  path.radius_ = radius;
  path.startAngle_ = startAngle;
  return path;
}

static OdGeVector2d unitAt(double angle) { return {std::cos(angle), std::sin(angle)}; }

// Places below 0 or beyond the length are valid and continue the line or circle. Arrowheads and
// texts outside the extension lines depend on this.
OdGePoint2d DimensionPath::at(double place) const {
  return isArc() ? from_ + unitAt(startAngle_ + place / radius_) * radius_ : from_ + direction_ * place;
}
// On an arc this is the counterclockwise tangent, so the left side of the path is the side of the
// centre.
OdGeVector2d DimensionPath::along(double place) const {
  return isArc() ? unitAt(startAngle_ + place / radius_).perpVector() : direction_;
}
// The result is not limited to the path; callers compare it with 0 and the length to see whether a
// point lies beside it.
double DimensionPath::nearest(OdGePoint2d point) const {
  if (!isArc()) return (point - from_).dotProduct(direction_);
  // Measured from the middle of the arc, within half a turn.
  const double middle = startAngle_ + length_ / radius_ / 2;
  // With radius 10, start 0 and sweep 1, the middle is at 0.5. A point at angle 6.2 gives a turn
  // of about -0.58 and the place -0.83, just before the start, instead of 62 at the far end.
  const double turn = reduceAngle((point - from_).angle() - middle + OdaPI) - OdaPI;
  return length_ / 2 + turn * radius_;
}
// Positive to the left of the path, which matches adding perpVector of along times the offset to a
// point of the path. For radius 10, a point 8 from the centre has the offset 2.
double DimensionPath::offsetOf(OdGePoint2d point) const {
  return isArc() ? radius_ - point.distanceTo(from_) : direction_.crossProduct(point - from_);
}
void DimensionPath::draw(DimensionDrawing& drawing, double from, double to) const {
  // Empty and reversed ranges are dropped. The layout relies on this when a text or an arrowhead
  // uses up a whole piece of the line.
  if (to - from <= pointToleranceAt(from_)) return;
  if (!isArc()) return drawing.line(DimensionDrawing::kDimensionLine, at(from), at(to));
  drawing.arc(DimensionDrawing::kDimensionLine, from_, radius_, startAngle_ + from / radius_,
              startAngle_ + to / radius_);
}

// ---- Parts ----

DimensionDrawing::DimensionDrawing(const OdDbDimension& dimension)
    : dimension_(dimension), elevation_(dimension.elevation()), picture_(std::make_shared<DimensionPicture>()) {
  // A scale of 0 would collapse all sizes, so it counts as 1.
  scale_ = dimension.dimscale() > 0 ? dimension.dimscale() : 1;
  arrowSize = dimension.dimasz() * scale_;
  // The sign of dimgap only requests a frame, see frame; distances need the absolute value.
  gap = std::abs(dimension.dimgap()) * scale_;
  textHeight = dimension.dimtxt() * scale_;
  // A fixed height in the text style takes precedence over dimtxt.
  if (auto style = open<OdDbTextStyleTableRecord>(dimension.dimtxsty()); style && style->textSize() > 0) {
    textHeight = style->textSize() * scale_;
  }
  extensionOffset = dimension.dimexo() * scale_;
  extensionBeyond = dimension.dimexe() * scale_;
  // Has to come last, since the text uses the height and gap set above.
  makeText();
}

template <class T>
T& DimensionDrawing::add(std::unique_ptr<T> part, const OdCmColor& color, int lineWeight, OdDbObjectId linetype) {
  // A dimension that is not in a database yet borrows the working database to find the ByBlock
  // linetype.
  const OdDbDatabase* database = dimension_.database() ? dimension_.database() : workingDatabase();
  EntityProperties properties;
  properties.color = color.entityColor();
  properties.lineWeight = int16_t(lineWeight);
  properties.linetype = linetype ? linetype : database ? database->getLinetypeByBlockId() : OdDbObjectId();
  part->setProperties(properties);
  T& added = *part;
  picture_->parts.append(std::move(part));
  // Runs parallel to parts, so both have to grow together. -1 marks a part that is not a numbered
  // line; numberLine replaces it afterwards.
  picture_->lines.push_back(-1);
  return added;
}

void DimensionDrawing::line(Line kind, OdGePoint2d from, OdGePoint2d to) {
  // Returns before a part is added, so there is nothing to number in this case.
  if (isSamePlace(from, to)) return;
  const OdDbDimension& d = dimension_;
  auto part = std::make_unique<OdDbLine>(OdGePoint3d(from, elevation_), OdGePoint3d(to, elevation_));
  if (kind == kDimensionLine) {
    add(std::move(part), d.dimclrd(), d.dimlwd(), d.dimltype());
  } else {
    add(std::move(part), d.dimclre(), d.dimlwe(), kind == kExtension1 ? d.dimltex1() : d.dimltex2());
  }
  numberLine(kind == kDimensionLine ? 3 : kind == kExtension1 ? 0 : 1);
}

// Changes the part added last, so it has to directly follow the call that adds the line.
void DimensionDrawing::numberLine(int index) {
  if (!picture_->lines.empty()) picture_->lines.back() = index;
}

void DimensionDrawing::arc(Line kind, OdGePoint2d center, double radius, double from, double to) {
  // Arcs run counterclockwise, so an end before the start is dropped like an empty arc.
  if (radius * (to - from) <= pointToleranceAt(center)) return;
  const OdDbDimension& d = dimension_;
  auto part = std::make_unique<OdDbArc>(OdGePoint3d(center, elevation_), radius, from, to);
  if (kind == kDimensionLine) {
    add(std::move(part), d.dimclrd(), d.dimlwd(), d.dimltype());
  } else {
    add(std::move(part), d.dimclre(), d.dimlwe(), kind == kExtension1 ? d.dimltex1() : d.dimltex2());
  }
  numberLine(kind == kDimensionLine ? 3 : kind == kExtension1 ? 0 : 1);
}

// Removes prefixes of external references, like in "plan|_Dot" or, after binding, "plan$0$_Dot".
static OdString arrowNameOf(const OdDbDimension& d, int which) {
  OdString name = !d.dimsah() ? d.getDimblk() : which ? d.getDimblk2() : d.getDimblk1();
  // Without a prefix the search returns npos, and adding 1 wraps to 0, so nothing is erased.
  name.erase(0, name.find_last_of(L"|$") + 1);
  return name.starts_with(L'_') ? name.mid(1) : name;
}

// These arrowheads take up no length, so the dimension line runs right up to the extension line.
static bool isTick(const OdString& arrow) {
  for (const wchar_t* name : {L"Oblique", L"ArchTick", L"Integral", L"None"}) {
    if (equalNoCase(arrow, name)) return true;
  }
  return false;
}

// Length by which the dimension line is shortened for the arrowhead, which may be 0 although
// something is drawn. The layout also uses it to decide whether arrowheads need space.
double DimensionDrawing::arrowLength(int which) const {
  if (dimension_.dimtsz() > 0) return 0;
  const OdString name = arrowNameOf(dimension_, which);
  const bool isSmall = equalNoCase(name, L"Small") || equalNoCase(name, L"DotSmall");
  return isSmall || isTick(name) ? 0 : arrowSize;
}

// The direction has to be a unit vector, as sizes are multiplied by it. The tip is recorded even
// if no arrowhead gets drawn.
void DimensionDrawing::arrow(int which, OdGePoint2d tip, OdGeVector2d pointing) {
  const OdDbDimension& d = dimension_;
  const OdGeVector2d side = pointing.perpVector();
  picture_->tips.append(OdGePoint3d(tip, elevation_));
  if (d.dimtsz() > 0) {
    // The stroke crosses the line at 45 degrees. Pointing along x with a tick size of 2 and scale
    // 1, it runs from (-2, -2) to (2, 2) around the tip.
    const OdGeVector2d stroke = (pointing + side) * (d.dimtsz() * scale_);
    line(kDimensionLine, tip - stroke, tip + stroke);
    // Takes away the number of the dimension line that line has just assigned, since the stroke is
    // not part of it.
    return numberLine(-1);
  }
  if (arrowSize <= 0) return;
  const OdDbObjectId block = !d.dimsah() ? d.dimblk() : which ? d.dimblk2() : d.dimblk1();
  // The block is drawn for an arrowhead of unit size, so the size serves as its scale. If it can't
  // be opened, a filled triangle is used, a third as wide as it is long.
  if (openToShow(block)) {
    auto part = std::make_unique<OdDbBlockReference>(OdGePoint3d(tip, elevation_), block);
    part->setScaleFactors(OdGeScale3d(arrowSize));
    part->setRotation(pointing.angle());
    add(std::move(part), d.dimclrd(), d.dimlwd());
    return;
  }
  const OdGePoint2d back = tip - pointing * arrowSize;
  const OdGeVector2d half = side * (arrowSize / 6);
  add(std::make_unique<OdDbSolid>(OdGePoint3d(back + half, elevation_), OdGePoint3d(back - half, elevation_),
                                  OdGePoint3d(tip, elevation_)),
      d.dimclrd(), d.dimlwd());
}

void DimensionDrawing::extensionLine(int which, OdGePoint2d from, OdGePoint2d foot, OdGeVector2d along, int number) {
  const OdDbDimension& d = dimension_;
  // A suppressed line adds no part.
  if (which ? d.dimse2() : d.dimse1()) return;
  const double reach = from.distanceTo(foot);
  // The direction given by the caller counts only if both points coincide, where none can be
  // derived and the division would fail.
  if (!isSamePlace(from, foot)) along = (foot - from) / reach;
  const OdGePoint2d end = foot + along * (extensionBeyond + extraExtension_[which]);
  double start = extensionOffset;
  // A fixed length is measured back from the foot but can't reduce the offset from the object.
  // With reach 20, fixed length 5 and offset 1, the line starts at 15.
  if (d.dimfxlenOn()) start = std::max(start, reach - d.dimfxlen() * scale_);
  if (start >= reach + extensionBeyond) return;
  line(which ? kExtension2 : kExtension1, from + along * start, end);
  // Replaces the usual 0 or 1 for callers whose lines are numbered differently.
  if (number >= 0) numberLine(number);
}

void DimensionDrawing::centerMark(OdGePoint2d center, double radius) {
  // The sign of dimcen selects the form: positive for the cross alone, negative for additional
  // centre lines. With -1 and radius 10, the cross reaches 1 to each side and the lines run from 2
  // to 11.
  const double size = std::abs(dimension_.dimcen()) * scale_;
  if (size == 0) return;
  const OdGeVector2d level = unitAt(-dimension_.horizontalRotation());
  for (OdGeVector2d axis : {level, level.perpVector()}) {
    line(kDimensionLine, center - axis * size, center + axis * size);
    if (dimension_.dimcen() > 0 || radius <= size * 2) continue;
    line(kDimensionLine, center + axis * (size * 2), center + axis * (radius + size));
    line(kDimensionLine, center - axis * (size * 2), center - axis * (radius + size));
  }
}

// ---- The text ----

void DimensionDrawing::makeText() {
  OdString contents;
  dimension_.formatMeasurement(contents, dimension_.measurement(), dimension_.dimensionText());
  // A text of blanks suppresses the text. text_ then stays null, which the layout checks before it
  // reserves space.
  if (contents.find_first_not_of(L' ') == contents.npos) return;
  auto text = std::make_unique<OdDbMText>();
  text->setTextStyle(dimension_.dimtxsty());
  text->setTextHeight(textHeight);
  // Keeps values outside the nine attachment points out of the enumeration and of the arithmetic
  // in placeText.
  text->setAttachment(OdDbMText::AttachmentPoint(std::clamp(dimension_.textAttachment(), 1, 9)));
  text->setLineSpacingFactor(dimension_.textLineSpacingFactor());
  // Measures with the text object itself and overwrites its contents, so the final contents have
  // to be set after the last measurement.
  const auto widthOf = [&](const OdString& part) {
    text->setContents(part);
    return text->actualWidth();
  };
  if (dimension_.inspection()) {
    // The fields are in a row, separated by vertical lines.
    const OdString blanks = L"\\~\\~\\~";
    const int shown = dimension_.inspectionFrame();
    if (shown & OdDbDimension::kLabelShown && !dimension_.inspectionLabel().empty()) {
      const OdString label = dimension_.inspectionLabel();
      // The separator stands in the middle of the blanks, measured from the left edge of the text.
      // A label 10 wide, and 13 with blanks, puts it at 11.5.
      fieldEnds_.push_back((widthOf(label) + widthOf(label + blanks)) / 2);
      contents = label + blanks + contents;
    }
    if (shown & OdDbDimension::kRateShown && !dimension_.inspectionRate().empty()) {
      // The contents already include the label here, so this end is also measured from the left
      // edge of the whole row.
      fieldEnds_.push_back((widthOf(contents) + widthOf(contents + blanks)) / 2);
      contents += blanks + dimension_.inspectionRate();
    }
  }
  const size_t lineBreak = contents.find(L"\\X");
  standsOnBothSides_ = lineBreak != contents.npos;
  if (standsOnBothSides_) {
    const auto heightOf = [&](const OdString& part) {
      text->setContents(part);
      return text->actualHeight();
    };
    // Moves the centre of the whole text so that the break between its parts lies on the dimension
    // line. With 6 above and 2 below, the centre has to be 2 above the line.
    rise_ = (heightOf(contents.substr(0, lineBreak)) - heightOf(contents.substr(lineBreak + 2))) / 2;
  }
  text->setContents(contents);
  if (int fill = dimension_.dimtfill()) {
    text->setBackgroundFill(true);
    text->setUseBackgroundColor(fill == 1);
    text->setBackgroundFillColor(dimension_.dimtfillclr());
    // The margin of the fill grows with the gap: gap 1 and text height 2 give the factor 1.25.
    text->setBackgroundScaleFactor(1 + gap / textHeight / 2);
  }
  width_ = text->actualWidth();
  height_ = text->actualHeight();
  text_ = std::move(text);
}

double DimensionDrawing::textAngle(double lineAngle, bool isInside) const {
  const double angle = uprightAngle(lineAngle, isInside);
  return dimension_.dimtxtdirection() ? reduceAngle(angle + OdaPI) : angle;
}

double DimensionDrawing::uprightAngle(double lineAngle, bool isInside) const {
  // An explicit rotation counts from the horizontal direction of the dimension and is not turned
  // upright.
  if (dimension_.textRotation() != 0) return dimension_.textRotation() - dimension_.horizontalRotation();
  const double level = -dimension_.horizontalRotation();
  if (isInside ? dimension_.dimtih() : dimension_.dimtoh()) return level;
  const double turn = reduceAngle(lineAngle - level);
  // The tolerance makes both vertical directions read the same way: a line at 90 degrees keeps its
  // angle, and one at 270 degrees is turned to 90 even with rounding errors.
  const bool isUpsideDown = turn > OdaPI2 + 1e-6 && turn < OdaPI + OdaPI2 + 1e-6;
  return reduceAngle(isUpsideDown ? lineAngle + OdaPI : lineAngle);
}

OdGePoint2d DimensionDrawing::textPlace() const { return dimension_.inPlane(dimension_.textPosition_); }

// Space that round and pointed frames need at each end beyond the text. The layout adds it to half
// the width of the text.
double DimensionDrawing::frameReach() const {
  const int shape = dimension_.inspection() ? dimension_.inspectionFrame() & 7 : 0;
  return shape == OdDbDimension::kRound || shape == OdDbDimension::kAngular ? height_ / 2 + gap : 0;
}

void DimensionDrawing::frame(OdGePoint2d middle, double angle) {
  const bool isInspected = dimension_.inspection();
  const int shape = isInspected ? dimension_.inspectionFrame() & 7 : 0;
  // Ordinary dimensions get a frame from a negative dimgap, inspection dimensions from their own
  // setting.
  if ((!isInspected && dimension_.dimgap() >= 0) || shape == OdDbDimension::kNoFrame) return;
  const OdGeVector2d x = unitAt(angle), y = x.perpVector();
  const double w = width_ / 2 + gap, h = height_ / 2 + gap;
  auto outline = std::make_unique<OdDbPolyline>();
  // The bulge belongs to the segment that starts at the corner. The corners run counterclockwise,
  // so a bulge of 1 makes a half circle pointing outwards.
  const auto corner = [&](double across, double up, double bulge = 0) {
    outline->addVertexAt(outline->numVerts(), middle + x * across + y * up, bulge);
  };
  corner(-w, -h);
  corner(w, -h, shape == OdDbDimension::kRound ? 1 : 0);
  if (shape == OdDbDimension::kAngular) corner(w + h, 0);
  corner(w, h);
  corner(-w, h, shape == OdDbDimension::kRound ? 1 : 0);
  if (shape == OdDbDimension::kAngular) corner(-w - h, 0);
  outline->setClosed(true);
  outline->setElevation(elevation_);
  add(std::move(outline), dimension_.dimclrd(), dimension_.dimlwd());
  for (double end : fieldEnds_) {
    // Converts from the left edge of the text to its middle, which is the origin here.
    const OdGePoint2d at = middle + x * (end - width_ / 2);
    line(kDimensionLine, at - y * h, at + y * h);
    numberLine(-1);
  }
}

void DimensionDrawing::placeText(OdGePoint2d middle, double angle) {
  // Set even without a text, because finish reports this point as the text position.
  textMiddle_ = middle;
  if (!text_) return;
  const OdGeVector2d x = unitAt(angle), y = x.perpVector();
  const int attachment = text_->attachment() - 1;
  // Goes from the middle to the attachment point, whose column is the remainder and whose row is
  // the quotient by 3. Attachment 1 gives half the width to the left and half the height up; 5
  // stays in the middle.
  const OdGePoint2d location =
      middle + x * (width_ * (attachment % 3 - 1) / 2) - y * (height_ * (attachment / 3 - 1) / 2);
  frame(middle, angle);
  text_->setLocation(OdGePoint3d(location, elevation_));
  text_->setRotation(angle);
  // Leaves text_ null, so a later call adds no second text.
  add(std::move(text_), dimension_.dimclrt(), OdDb::kLnWtByBlock);
}

std::shared_ptr<DimensionPicture> DimensionDrawing::finish() {
  picture_->textPosition = OdGePoint3d(textMiddle_, elevation_);
  // Transforms the parts in place, so it may run only once for a drawing. With the z axis as
  // normal, plane coordinates are already world coordinates.
  if (!dimension_.normal().isEqualTo(OdGeVector3d::kZAxis)) {
    const OdGeMatrix3d toWorld = dimension_.planeToWorld();
    for (auto& part : picture_->parts) part->transformBy(toWorld);
    picture_->textPosition.transformBy(toWorld);
    for (OdGePoint3d& tip : picture_->tips) tip.transformBy(toWorld);
  }
  return picture_;
}

void DimensionDrawing::leaderToText(OdGePoint2d from, OdGeVector2d direction, double length) {
  const double angle = textAngle(direction.angle(), false);
  const OdGeVector2d x = unitAt(angle), y = x.perpVector();
  // A line parallel to the text needs no bend, and dividing by its rise of 0 below would fail.
  const double rise = direction.dotProduct(y), hook = std::abs(rise) < 1e-6 ? 0 : arrowSize;
  const OdGeVector2d onwards = direction.dotProduct(x) < -1e-9 ? -x : x;
  const int above = dimension_.dimtad();
  // Offset from the end of the line to the centre of the text.
  const OdGeVector2d toMiddle =
      onwards * (gap + width_ / 2) + y * (above ? (above == 4 ? -1 : 1) * (gap + height_ / 2) : 0);
  OdGePoint2d knee = from + direction * length, end = knee + onwards * hook;
  if (!dimension_.isUsingDefaultTextPosition()) {
    // The line keeps its direction up to the height of the text. Without enough space, the bend is moved.
    end = textPlace() - toMiddle;
    // Distance along the line at which it reaches the height of the text. At 45 degrees, with the
    // end 10 to the right and 4 up, this is about 5.66, so the bend is at (4, 4). A hook of 7 then
    // moves the end to (11, 4).
    const double along = hook ? (end - from).dotProduct(y) / rise : (end - from).dotProduct(direction);
    // A text behind the start can't be reached in this direction, so the line goes straight to it.
    knee = along > 0 ? from + direction * along : end;
    if (along > 0 && (end - knee).dotProduct(onwards) < hook) end = knee + onwards * hook;
  }
  line(kDimensionLine, from, knee);
  line(kDimensionLine, knee, end);
  // The text begins one gap after the end, so this line reaches exactly to its far side.
  if (text_ && above) line(kDimensionLine, end, end + onwards * (width_ + gap));
  placeText(text_ ? end + toMiddle : end, angle);
}

// ---- A dimension line with its text ----

class SpanLayout {
 public:
  // Keeps a reference to the path but a copy of the ends, so only the path has to outlive the
  // layout.
  SpanLayout(DimensionDrawing& drawing, const DimensionPath& path, const DimensionDrawing::SpanEnds& ends, int outside)
      : drawing_(drawing), d_(drawing.dimension_), path_(path), ends_(ends), outside_(outside) {
    for (int i : {0, 1}) arrows_[i] = ends.hasArrow[i] ? drawing.arrowLength(arrowOf(i)) : 0;
  }
  // Distance by which the dimension line has to move so that a text placed by the user has the
  // distance defined by the style. If the style wants 2 and the text is 7 from a straight line,
  // the result is 5.
  double stray() const {
    if (!hasText() || d_.isUsingDefaultTextPosition() || d_.dimtmove() != 0) return 0;
    const OdGePoint2d wanted = drawing_.textPlace();
    const double offset = path_.offsetOf(wanted);
    // Text placed exactly on the line uses the default distance from the style.
    const bool isOnLine = std::abs(offset) < drawing_.textHeight * 1e-6;
    if (isOnLine) return 0;
    // Inside an arc, the distance of the text increases as the radius decreases, so the solution is found by iteration.
    const double place = path_.nearest(wanted);
    // On a straight line the distance doesn't depend on moved_, so one pass is enough. The limit
    // ends the loop if an arc doesn't settle.
    for (int i = 0; i < 50; ++i) {
      const double moved = offset - textAt(place, true).offset;
      const bool isSettled = std::abs(moved - moved_) < 1e-12 * std::max(1.0, std::abs(offset));
      moved_ = moved;
      if (isSettled || !path_.isArc()) break;
    }
    // Resets moved_, so that textAt works with the unmoved path afterwards.
    return std::exchange(moved_, 0);
  }
  void run() {
    choose();
    drawLine();
    if (hasText()) drawing_.placeText(middle_, text_.angle);
  }

 private:
  // Position of the text relative to the dimension line.
  struct Text {
    double angle = 0, along = 0, across = 0;  // half its size along the line and perpendicular to it
    double offset = 0;                        // of its centre, positive to the left of the path
    bool breaksLine = false;
  };
  // Ends are counted along the path, settings of the dimension by extension line. Mixing them up
  // swaps the sides on reversed paths.
  int own(int end) const { return ends_.isReversed ? 1 - end : end; }      // index of the extension line at this end
  int arrowOf(int end) const { return ends_.hasArrow[0] ? own(end) : 1; }  // a single arrowhead counts as the second
  bool isLeftOut(int end) const { return own(end) ? d_.dimsd2() : d_.dimsd1(); }
  bool hasText() const { return drawing_.text_ != nullptr; }
  double gap() const { return drawing_.gap; }

  mutable double moved_ = 0;  // distance by which the line will be moved

  // Additional distance of a text inside an arc, so that its ends don't touch the arc.
  double bulge(double halfWidth) const {
    const double inner = path_.radius() - moved_ - gap();
    // Height of the arc over a chord as wide as the text: inner radius 10 and half width 6 give 10
    // - 8 = 2. A text too wide for the circle moves to its centre.
    return inner > halfWidth ? inner - std::sqrt(inner * inner - halfWidth * halfWidth) : std::max(inner, 0.0);
  }

  Text textAt(double place, bool isInside) const {
    const double lineAngle = path_.along(place).angle();
    Text text;
    text.angle = drawing_.textAngle(lineAngle, isInside);
    const double turn = text.angle - lineAngle, c = std::cos(turn), s = std::sin(turn);
    const double w = drawing_.width_ / 2 + drawing_.frameReach(), h = drawing_.height_ / 2;
    // Half the extents of the rotated text, measured in the directions of the line. A text
    // perpendicular to the line swaps width and height.
    text.along = w * std::abs(c) + h * std::abs(s);
    text.across = w * std::abs(s) + h * std::abs(c);
    // On a path running from right to left, the upright text is turned by half a turn, so above
    // the text is to the right of the path.
    const double up = c < -1e-9 ? -1 : 1;
    int above = d_.dimtad();
    if (std::abs(s) > 1e-6 && d_.textRotation() == 0) above = 0;  // horizontal text beside an inclined line
    if (above == 0) {
      text.offset = up * d_.dimtvp() * drawing_.textHeight;
    } else if (drawing_.standsOnBothSides_) {
      text.offset = c * drawing_.rise_;
      // Leaves breaksLine false: the line passes between the two parts.
      return text;
    } else {
      const double side = above == 4 ? -up : above == 2 && outside_ ? outside_ : up;
      text.offset = side * (text.across + gap());
      if (path_.isArc() && side > 0) text.offset += bulge(text.along);
    }
    // The slightly reduced gap keeps rounding errors from cutting the line under a text at exactly
    // the normal distance. With half size 1 and gap 1, an offset of 2 leaves the line whole and an
    // offset of 0 cuts it.
    text.breaksLine = std::abs(text.offset) < text.across + gap() * 0.99;
    return text;
  }

  void choose() {
    const double length = path_.length(), both = arrows_[0] + arrows_[1];
    // Leaves some line visible between the arrowheads: two of length 3 need more than 7.5.
    const bool arrowsFit = length > both * 1.25;
    middle_ = path_.at(length / 2);
    for (bool& inside : arrowInside_) inside = arrowsFit;
    if (hasText()) {
      text_ = textAt(length / 2, true);
      const double needed = text_.along * 2 + (text_.breaksLine ? gap() * 2 : 0);
      // Only a text that interrupts the line competes with the arrowheads for length; one above it
      // may overlap them.
      const bool allFits = arrowsFit && length >= needed + (text_.breaksLine ? both : 0);
      if (d_.isUsingDefaultTextPosition())
        chooseDefault(arrowsFit, length >= needed, allFits);
      else
        choosePlaced(allFits);
    }
    // Flipping reverses whatever was chosen, so it has to come after the choice.
    for (int i : {0, 1}) arrowInside_[i] = arrowInside_[i] != d_.isArrowFlipped(own(i));
  }

  void chooseDefault(bool arrowsFit, bool textFits, bool allFits) {
    const double length = path_.length();
    bool textInside = true, arrowsInside = true;
    if (ends_.textOutside) {
      textInside = arrowsInside = false;
    } else if (!allFits) {
      const int rule = d_.dimatfit();
      // If not everything fits, 1 and 3 keep a fitting text inside and move the arrowheads out.
      // Otherwise 2 and 3 keep fitting arrowheads inside, and 0 moves both out.
      textInside = textFits && (rule == 1 || rule == 3);
      arrowsInside = arrowsFit && !textInside && rule >= 2;
      if (d_.dimtix()) {
        textInside = true;
        arrowsInside = false;
      }
    }
    for (bool& inside : arrowInside_) inside = arrowsInside;
    const int just = d_.dimjust();
    const bool runsToSecond = arrowOf(1) == 1;
    if ((just == 3 || just == 4) && !path_.isArc()) return placeTextOverExtension(just - 3);
    if (textInside) {
      double place = length / 2;
      const double first = arrows_[0] + gap() + text_.along, last = length - arrows_[1] - gap() - text_.along;
      // If the space is too short for both limits to be in order, the text stays in the middle.
      if ((just == 1 || just == 2) && first < last) place = (just == 1) == runsToSecond ? first : last;
      return putText(place, true);
    }
    // Beside the line or above it, with or without a leader.
    const int move = d_.dimtmove();
    if (ends_.arrowsFollow) arrowInside_[0] = arrowInside_[1] = arrowsInside = false;
    if (move == 0) {
      text_ = textAt(runsToSecond ? length : 0, false);
      // Arrowheads outside take twice their length, for the head and the line behind it. With
      // length 10, arrowheads of 3, gap 1 and half width 4, the centre is at 21 and the text
      // starts at 17, one gap after that line.
      const double beyond = (arrowsInside ? 0 : arrows_[runsToSecond] * 2) + gap() + text_.along;
      return putText(runsToSecond ? length + beyond : -beyond, false);
    }
    const double up = std::cos(text_.angle - path_.along(length / 2).angle()) < 0 ? -1 : 1;
    const double clear = drawing_.arrowSize + gap() + text_.across;
    place_ = length / 2;
    text_.offset = up * clear;
    // Moves the text aside and further away to make room for the leader that drawLeader adds.
    if (move == 1) {
      place_ += up * (text_.along + gap() + drawing_.arrowSize);
      text_.offset = up * (clear * 1.5);
    }
    middle_ = path_.at(place_) + path_.along(place_).perpVector() * text_.offset;
    isFree_ = true;
  }

  // For text placed by the user: on the line it gets the distance defined by the style, further away it is
  // independent of the line.
  void choosePlaced(bool allFits) {
    const OdGePoint2d wanted = drawing_.textPlace();
    const double place = path_.nearest(wanted), length = path_.length();
    // A text that still overlaps the span counts as inside. The size used here comes from the
    // trial in choose, which has to run first.
    const bool isInside = place > -text_.along && place < length + text_.along;
    text_ = textAt(place, isInside);
    const double offset = path_.offsetOf(wanted);
    // With dimtmove 0 the text belongs to the line at any distance.
    const bool onLine = std::abs(offset) <= reachOf(text_) || d_.dimtmove() == 0;
    if (text_.breaksLine && isInside && onLine) {
      const bool meetsArrow =
          place - text_.along - gap() < arrows_[0] || place + text_.along + gap() > length - arrows_[1];
      // Only a text that interrupts the line pushes the arrowheads out, either for lack of space
      // or because it was moved onto one.
      if (!allFits || meetsArrow) arrowInside_[0] = arrowInside_[1] = false;
    }
    if (ends_.arrowsFollow && !isInside) arrowInside_[0] = arrowInside_[1] = false;
    if (onLine) return putText(place, isInside);
    place_ = place;
    text_.offset = offset;
    middle_ = wanted;
    isFree_ = true;
  }

  // Maximum distance at which a text still belongs to the line.
  double reachOf(const Text& text) const {
    // With offset 2, half size 1, gap 1 and text height 2, the limit is 4.
    return std::max(std::abs(text.offset), text.across) + gap() + drawing_.textHeight / 2;
  }

  void putText(double place, bool isInside) {
    // Calculated again, because the angle depends on the place on an arc and on being inside or
    // outside.
    text_ = textAt(place, isInside);
    place_ = place;
    middle_ = path_.at(place) + path_.along(place).perpVector() * text_.offset;
    isBeside_ = place + text_.along < 0 || place - text_.along > path_.length();
  }

  void placeTextOverExtension(int which) {
    const OdGeVector2d along = ends_.extension[which];
    const double angle = drawing_.textAngle(along.angle(), true), w = drawing_.width_;
    const OdGeVector2d up = unitAt(angle).perpVector();
    const double side = d_.dimtad() ? gap() + drawing_.height_ / 2 : 0;
    const OdGePoint2d foot = path_.at(which ? path_.length() : 0);
    text_.angle = angle;
    text_.breaksLine = false;
    middle_ = foot + along * (w / 2 + gap() + (side ? 0 : drawing_.extensionBeyond)) + up * side;
    place_ = path_.length() / 2;
    isFree_ = isOverExtension_ = true;
    // Lengthens the extension line below the text. extensionLine reads this value, so span has to
    // be called before the extension lines are drawn.
    if (side) drawing_.extraExtension_[which] = w + gap() * 2;
  }

  // Draws a part of the dimension line, except for suppressed halves.
  void piece(double from, double to) {
    // The halves meet at the text, or in the middle of the path if the text is away from the line.
    const double half = std::clamp(isFree_ || isBeside_ ? path_.length() / 2 : place_, 0.0, path_.length());
    if (isLeftOut(0)) from = std::max(from, half);
    if (isLeftOut(1)) to = std::min(to, half);
    const double jog = ends_.jogPlace, height = ends_.jogHeight, width = height / 2;
    // A jog is drawn only where it fits completely into a straight piece; otherwise the piece
    // stays plain.
    if (height <= 0 || path_.isArc() || jog - width < from || jog + width > to) return path_.draw(drawing_, from, to);
    const OdGeVector2d up = path_.along(jog).perpVector() * (height / 2);
    // For a jog at 10 with height 4, the corners are at 8, 9.5, 10.5 and 12, the inner two 2 above
    // and 2 below the line.
    const OdGePoint2d zigzag[] = {path_.at(jog - width), path_.at(jog - width / 4) + up, path_.at(jog + width / 4) - up,
                                  path_.at(jog + width)};
    path_.draw(drawing_, from, jog - width);
    for (int i = 0; i < 3; ++i) drawing_.line(DimensionDrawing::kDimensionLine, zigzag[i], zigzag[i + 1]);
    path_.draw(drawing_, jog + width, to);
  }

  void drawLine() {
    const double length = path_.length();
    const bool allInside = arrowInside_[0] && arrowInside_[1];
    const bool ticks = ends_.hasArrow[0] && ends_.hasArrow[1] && !arrows_[0] && !arrows_[1];
    // Ticks let the line run past the extension lines. They have no length, so subtracting this
    // below gives a start before 0 and an end beyond the length.
    const double beyond = ticks ? d_.dimdle() * drawing_.scale_ : 0;

    const bool hasLeader = isFree_ && !isOverExtension_ && d_.dimtmove() == 1;
    if (allInside || ticks || hasLeader || d_.dimtofl()) {
      const double from = arrowInside_[0] ? arrows_[0] - beyond : 0;
      const double to = length - (arrowInside_[1] ? arrows_[1] - beyond : 0);
      if (hasText() && text_.breaksLine && !isFree_ && !isBeside_) {
        // The limits keep a text near an end from lengthening the line; a piece without length is
        // dropped by draw.
        piece(from, std::min(to, place_ - text_.along - gap()));
        piece(std::max(from, place_ + text_.along + gap()), to);
      } else {
        piece(from, to);
      }
    }
    for (int i : {0, 1}) drawEnd(i);
    if (hasLeader) drawLeader();
  }

  // Draws an arrowhead. Outside the extension lines it has a short line, which extends to a text beside them.
  void drawEnd(int i) {
    const double length = path_.length(), end = i ? length : 0, outwards = i ? 1 : -1;
    const bool isOutside = !arrowInside_[i] && arrows_[i] > 0;
    const bool hasArrow = ends_.hasArrow[i] && !isLeftOut(i) && !(isOutside && d_.dimsoxd());
    if (hasArrow) {
      const double body = arrowInside_[i] || !arrows_[i] ? -outwards : outwards;
      // Takes the direction from the two ends of the head, so that on an arc its back also lies on
      // the arc. The minimum keeps a direction for heads without length.
      const OdGeVector2d pointing = path_.at(end) - path_.at(end + body * std::max(arrows_[i], 1e-3));
      drawing_.arrow(arrowOf(i), path_.at(end), pointing.normal());
    }
    double reach = isOutside && ends_.hasArrow[i] ? arrows_[i] * 2 : 0;
    const double from = isOutside && ends_.hasArrow[i] ? arrows_[i] : 0;
    if (isBeside_ && (place_ > length / 2) == (i == 1)) {
      const double toText = i ? place_ - length : -place_;
      // The line stops one gap before a text at its height, or continues to the far end of a text
      // above it. For a centre 11 beyond the end, half width 4 and gap 1, this gives 6 or 15.
      reach = std::max(reach, toText + (text_.breaksLine ? -text_.along - gap() : text_.along));
    }
    if (isLeftOut(i) || (isOutside && d_.dimsoxd())) return;
    if (i)
      path_.draw(drawing_, length + from, length + reach);
    else
      path_.draw(drawing_, -reach, -from);
  }

  // Draws a leader from the middle of the dimension line to a moved text, and below the text.
  void drawLeader() {
    const OdGeVector2d x = unitAt(text_.angle), y = x.perpVector();
    const OdGePoint2d start = path_.at(path_.length() / 2);
    const double w = drawing_.width_ / 2;
    const double side = (middle_ - start).dotProduct(x) < 0 ? 1 : -1;  // the side of the text where the leader ends
    // With text above the line, the leader ends at its lower edge and continues below it;
    // otherwise it ends beside the middle.
    const double low = d_.dimtad() ? -drawing_.height_ / 2 - gap() : 0;
    const OdGePoint2d near = middle_ + x * (side * (w + gap())) + y * low;
    drawing_.line(DimensionDrawing::kDimensionLine, start, near);
    if (d_.dimtad()) drawing_.line(DimensionDrawing::kDimensionLine, near, middle_ - x * (side * w) + y * low);
  }

  DimensionDrawing& drawing_;
  const OdDbDimension& d_;
  const DimensionPath& path_;
  const DimensionDrawing::SpanEnds ends_;
  const int outside_;
  double arrows_[2];
  // Indexed by the end of the path like arrows_; own converts to the extension line.
  bool arrowInside_[2] = {true, true};
  Text text_;
  double place_ = 0;       // position of the text along the line
  OdGePoint2d middle_;     // centre of the text
  bool isBeside_ = false;  // the line is extended to the text
  bool isFree_ = false;    // the line is independent of the text
  bool isOverExtension_ = false;
};

void DimensionDrawing::span(const DimensionPath& path, const SpanEnds& ends, int outside) {
  SpanLayout(*this, path, ends, outside).run();
}
// Only calculates and adds no parts. Without a text, or once it has been placed, the result is 0.
double DimensionDrawing::movedTextOffset(const DimensionPath& path, int outside) {
  return SpanLayout(*this, path, {}, outside).stray();
}
