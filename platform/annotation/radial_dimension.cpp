/*
 * Draws radius, diameter and jogged radius dimensions, fits them to a circle that has moved or
 * changed size, and stores their points. Everything hangs on chord_, the point on the circle where
 * the arrow sits. The opposite end is the centre or, for a diameter, the far point, with the
 * centre computed halfway between. Drawing projects these points into the dimension's plane and
 * hands them to shared routines for the line and the extension arc. The measured arc is kept as
 * two angles in the dimension's own coordinate system, and equal angles mean that there is no arc.
 */
#include "annotation/radial_dimension.h"

#include "annotation/dimension_drawing.h"
#include "database/stored_values.h"
#include "entities/plane_image.h"
#include "geometry/tolerances.h"

// The first two classes share one DXF name, so that name alone doesn't tell a radius from a
// diameter.
ODRX_DEFINE(OdDbRadialDimension, OdDbDimension, L"DIMENSION")
ODRX_DEFINE(OdDbDiametricDimension, OdDbDimension, L"DIMENSION")
ODRX_DEFINE(OdDbRadialDimensionLarge, OdDbDimension, L"LARGE_RADIAL_DIMENSION")

// ---- Common to all round dimensions ----

void RoundDimension::drawRound(DimensionDrawing& drawing, OdGePoint2d from, OdGePoint2d center, bool isDiameter) const {
  const OdGePoint2d tip = inPlane(chord_);
  const double length = tip.distanceTo(from), radius = tip.distanceTo(center);
  // Coinciding ends give no direction, and the division below would fail, so only the text is
  // drawn.
  if (length < 1e-9) return drawing.placeText(tip, drawing.textAngle(0, false));
  const OdGeVector2d direction = (tip - from) / length;
  const DimensionPath path(from, direction, length);
  const double arrow = drawing.arrowLength(1);
  // With text 0.5 wide, a gap of 0.09 and arrows of 0.18, a radius needs 0.86 and a diameter 1.04.
  // A line of length 1 therefore keeps the text of a radius inside but not that of a diameter.
  const double needed = drawing.textWidth() + drawing.gap * 2 + arrow * (isDiameter ? 2 : 1);
  const bool isOutside = isUsingDefaultTextPosition() ? length < needed && !dimtix()
                                                      : drawing.hasText() && path.nearest(drawing.textPlace()) > length;
  if (isOutside && dimcen() != 0) drawing.centerMark(center, radius);
  const double angle = drawing.textAngle(direction.angle(), false);
  // The sine is also zero for a difference of half a turn, so text flipped to stay readable still
  // counts as aligned.
  const bool isLevel = std::abs(std::sin(angle - direction.angle())) > 1e-6;  // the text isn't aligned with the line
  if (isOutside && isLevel) {
    // An unflipped arrow lies beyond the circle and points back at it, so the leader starts behind
    // the arrow. A flipped one lies inside, and the leader starts at the tip itself.
    const OdGeVector2d pointing = isArrowFlipped(1) ? direction : -direction;
    drawing.arrow(1, tip, pointing);
    drawing.leaderToText(isArrowFlipped(1) ? tip : tip + direction * arrow, direction, arrow * 2);
    if (!dimtofl()) return;
    drawing.line(DimensionDrawing::kDimensionLine, from, tip);
    if (!isDiameter) return;
    // The second arrow of a diameter also sits outside the circle. Its tail starts one arrow
    // length away from the circle and is one arrow length long.
    const double tail = drawing.arrowLength(0);
    drawing.arrow(0, from, direction);
    return drawing.line(DimensionDrawing::kDimensionLine, from - direction * tail, from - direction * (tail * 2));
  }
  DimensionDrawing::SpanEnds ends;
  // The centre end of a radius never has an arrow. A diameter loses its second one only when the
  // text is outside and dimtofl is off.
  ends.hasArrow[0] = isDiameter && (!isOutside || dimtofl());
  ends.arrowsFollow = true;
  ends.textOutside = isOutside;
  drawing.span(path, ends, 0);
}

// Draws an extension arc from the nearer end of the measured arc, if the dimension line doesn't meet it.
void RoundDimension::drawArc(DimensionDrawing& drawing, OdGePoint2d center) const {
  const OdGeVector2d ray = inPlane(chord_) - center;
  const double sweep = reduceAngle(arcEnd_ - arcStart_), radius = ray.length();
  // Angles are measured from the start of the arc, so a place between 0 and sweep lies on the arc
  // and needs no extension.
  const double place = reduceAngle(ray.angle() - arcStart_), slack = 1e-6;
  if (sweep < 1e-9 || radius < 1e-9 || dimse1() || place < sweep + slack || place > Oda2PI - slack) return;
  const double offset = drawing.extensionOffset / radius, beyond = drawing.extensionBeyond / radius;
  // For an arc from 0 to 90 degrees, a tip at 120 is 30 past the end, so the extension runs from
  // just after 90 to just past 120. A tip at 300 is nearer to the start, so it runs from just
  // before 300 to just before 360.
  const bool isBehindEnd = place - sweep < Oda2PI - place;
  const double from = isBehindEnd ? sweep + offset : place - beyond,
               to = isBehindEnd ? place + beyond : Oda2PI - offset;
  // A tip very close to the arc can fall within the offset, which leaves nothing to draw.
  if (from < to) drawing.arc(DimensionDrawing::kExtension1, center, radius, arcStart_ + from, arcStart_ + to);
}

void RoundDimension::extendAlong(double start, double end, const OdGeVector3d& normal) {
  // The given angles belong to the coordinate system of another normal. They are turned into
  // directions and measured again in this dimension's system. If the normals are opposed, the arc
  // runs the other way round, so its ends trade places.
  const OdGeVector3d own = this->normal();
  start = ecsAngle(ecsDirection(start, normal), own);
  end = ecsAngle(ecsDirection(end, normal), own);
  if (normal.dotProduct(own) < 0) std::swap(start, end);
  const auto differ = [](double a, double b) {
    // Half the difference is used so that 0 and a full turn count as equal, while opposite
    // directions do not. Rounding noise thus causes no change.
    return std::abs(std::sin((a - b) / 2)) > directionTolerance.equalVector();
  };
  if (differ(arcStart_, start) || differ(arcEnd_, end)) {
    change(arcStart_, start);
    change(arcEnd_, end);
  }
}

// Rotates the dimension line towards the text placed by the user. Horizontal text is connected by a leader instead.
void RoundDimension::turnToText(const OdGePoint3d& middle) {
  const OdGePoint2d center = inPlane(middle);
  const double radius = inPlane(chord_).distanceTo(center);
  // If the centre isn't in the dimension's plane, the line would leave the circle.
  if (middle.distanceTo(chord_) > radius + pointToleranceAt(middle)) return;
  DimensionDrawing drawing(*this);
  const OdGeVector2d toText = drawing.textPlace() - center;
  for (int i = 0; i < 3; ++i) {  // repeated, as text that is flipped to stay readable changes sides
    const OdGeVector2d direction = (inPlane(chord_) - center).normal();
    const bool isLevel = std::abs(std::sin(drawing.textAngle(direction.angle(), false) - direction.angle())) > 1e-6;
    // The stray is how far the text sits from its proper distance to the line, and the usual value
    // is that proper signed distance. The loop ends once the stray vanishes, or when the text is
    // too near the centre for any line to keep that distance, which also keeps the arcsine in its
    // domain.
    const double stray = drawing.movedTextOffset({center, direction, radius}, 0),
                 usual = direction.crossProduct(toText) - stray;
    if (isLevel || std::abs(stray) < 1e-9 || toText.length() < std::abs(usual) * 1.001) return;
    // With the text 5 from the centre and a usual distance of 3, the line is turned back by
    // asin(0.6), about 36.9 degrees, from the direction to the text.
    const double angle = toText.angle() - std::asin(usual / toText.length());
    chord_ = fromPlane(center + OdGeVector2d(std::cos(angle), std::sin(angle)) * radius);
  }
}

// An arrow that is dragged along its circle often snaps to the centre, where it has no direction.
OdResult RoundDimension::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  const bool isArrowAlone = indices.length() == 1 && indices[0] == 1;
  // Association point 1 is the centre in all the classes here, so the pointer is never null. The
  // drag counts as successful, though nothing moves.
  if (isArrowAlone && isSamePlace(chord_ + offset, *associationPoint(1))) return eOk;
  return OdDbDimension::moveGripPointsAt(indices, offset);
}

void RoundDimension::turn(const OdGeMatrix3d& matrix, const PlaneImage& image, const OdGeVector3d& oldNormal) {
  if (arcStart_ == arcEnd_) return;
  // The stored angles only have meaning with the old normal, so they become directions before the
  // matrix is applied. A reversed image swaps the ends, or the arc would cover the rest of the
  // circle.
  arcStart_ = reduceAngle(ecsAngle(matrix * ecsDirection(arcStart_, oldNormal), image.normal));
  arcEnd_ = reduceAngle(ecsAngle(matrix * ecsDirection(arcEnd_, oldNormal), image.normal));
  if (image.reversed) std::swap(arcStart_, arcEnd_);
}

void RoundDimension::addRest(OdResBufList& items) const {
  if (arcStart_ == arcEnd_) return;
  // Each angle follows its name, and readRest looks for exactly the same names. Without an arc
  // nothing is written.
  items.insert(items.end(), {{1000, L"arc start"}, {1040, arcStart_}, {1000, L"arc end"}, {1040, arcEnd_}});
}
void RoundDimension::readRest(const OdString& name, const OdResBuf& value) {
  if (name == L"arc start") arcStart_ = value.real();
  if (name == L"arc end") arcEnd_ = value.real();
}

// The other end of the measured distance is stored by the base class.
template <class Self, class Row>
void RoundDimension::storedValues(Self& s, const Row& row) {
  row(15, s.chord_);
  row.derived(40, 0.0);
}

// Keeps the direction from the centre. Returns false if nothing has changed.
static bool follow(const OdGePoint3d& center, double radius, OdGePoint3d& ownCenter, OdGePoint3d& chord) {
  // With centre (0, 0), chord point (3, 4), new centre (10, 0) and radius 10, the ray is (0.6,
  // 0.8) and the chord point becomes (16, 8). A chord point on the centre has no direction, so
  // false is returned and both points stay as they were.
  const OdGeVector3d ray = (chord - ownCenter).normal();
  const OdGePoint3d now = center + ray * radius;
  if (ray.isZeroLength() || (now.isEqualTo(chord) && center.isEqualTo(ownCenter))) return false;
  ownCenter = center;
  chord = now;
  return true;
}

// ---- Radius ----

void OdDbRadialDimension::drawParts(DimensionDrawing& drawing) const {
  const OdGePoint2d center = inPlane(center_);
  drawRound(drawing, center, center, false);
  drawArc(drawing, center);
}

bool OdDbRadialDimension::followCircle(const OdGePoint3d& center, double radius) {
  OdGePoint3d newCenter = center_, chord = chord_;
  // Taken before setCenter overwrites the old centre. Text placed by the user moves along with the
  // centre, even if the radius changes too.
  const OdGeVector3d offset = center - center_;
  if (!follow(center, radius, newCenter, chord)) return true;
  if (!isUsingDefaultTextPosition()) setTextPosition(textPosition() + offset);
  setCenter(newCenter);
  setChordPoint(chord);
  return true;
}

const OdGePoint3d* OdDbRadialDimension::associationPoint(int index) const {
  return index == 0 ? &chord_ : index == 1 ? &center_ : nullptr;
}
OdResult OdDbRadialDimension::setAssociationPoint(int index, const OdGePoint3d& point) {
  // A null pointer marks an index out of range, so this check must accept the same indices as
  // associationPoint.
  if (!associationPoint(index)) return eInvalidIndex;
  return index ? setCenter(point) : setChordPoint(point);
}

STORED_BY_ROWS(OdDbRadialDimension, OdDbDimension, L"AcDbRadialDimension")

// ---- Diameter ----

// That of the centre: a tilted dimension has one end above the plane and one below.
double OdDbDiametricDimension::elevation() const {
  return (OdGeMatrix3d::worldToPlane(normal()) * lerp(far_, chord_, 0.5)).z;
}

void OdDbDiametricDimension::drawParts(DimensionDrawing& drawing) const {
  const OdGePoint2d far = inPlane(far_), center = lerp(far, inPlane(chord_), 0.5);
  drawRound(drawing, far, center, true);
  drawArc(drawing, center);
}

void OdDbDiametricDimension::updateDerivedPoints() {
  if (!isTextJustMoved()) return;
  // The centre must be saved first, because turnToText moves chord_ alone. The far point is then
  // mirrored through it: with centre (5, 0) and a chord point turned from (10, 0) to (5, 5), it
  // becomes (5, -5).
  const OdGePoint3d center = lerp(far_, chord_, 0.5);
  turnToText(center);
  far_ = center - (chord_ - center);
}

bool OdDbDiametricDimension::followCircle(const OdGePoint3d& center, double radius) {
  OdGePoint3d middle = lerp(chord_, far_, 0.5), chord = chord_;
  const OdGeVector3d offset = center - middle;
  if (!follow(center, radius, middle, chord)) return true;
  if (!isUsingDefaultTextPosition()) setTextPosition(textPosition() + offset);
  setChordPoint(chord);
  setFarChordPoint(center - (chord - center));
  return true;
}

const OdGePoint3d* OdDbDiametricDimension::associationPoint(int index) const {
  // The centre isn't stored, so it is refreshed on each call. A pointer to it that was kept from
  // earlier shows the old place until the next call.
  middle_ = lerp(chord_, far_, 0.5);
  return index == 0 ? &chord_ : index == 1 ? &middle_ : index == 2 ? &far_ : nullptr;
}
OdResult OdDbDiametricDimension::setAssociationPoint(int index, const OdGePoint3d& point) {
  if (index == 0) return setChordPoint(point);
  if (index == 2) return setFarChordPoint(point);
  if (index != 1) return eInvalidIndex;
  // Moving the centre shifts both ends by the same offset, so the diameter and its direction stay.
  // The offset has to be computed before the first end moves.
  const OdGeVector3d offset = point - lerp(chord_, far_, 0.5);
  setChordPoint(chord_ + offset);
  return setFarChordPoint(far_ + offset);
}

STORED_BY_ROWS(OdDbDiametricDimension, OdDbDimension, L"AcDbDiametricDimension")

// ---- Jogged radius ----

void OdDbRadialDimensionLarge::drawParts(DimensionDrawing& drawing) const {
  constexpr auto kLine = DimensionDrawing::kDimensionLine;
  const OdGePoint2d center = inPlane(center_), tip = inPlane(chord_), start = inPlane(override_), jog = inPlane(jog_);
  OdGeVector2d direction = (tip - center).normal();
  if ((start - tip).dotProduct(direction) > 0) direction = -direction;  // the line starts outside the circle
  // The jog connects the line through the override centre with the one through the true centre.
  const double aside = direction.crossProduct(start - tip);
  const OdGeVector2d kink = OdGeVector2d(direction).rotateBy(aside > 0 ? jogAngle_ : -jogAngle_);
  const double slope = direction.crossProduct(kink);
  OdGePoint2d from = start;
  if (std::abs(aside) > 1e-9 && std::abs(slope) > 1e-9) {
    // Both corners lie on the slanted line through the jog point. With direction (1, 0), start (0,
    // 2), tip (10, 0), jog (5, 1) and 45 degrees, the path runs from (0, 2) to (6, 2), back to (4,
    // 0) and on to the tip.
    const OdGePoint2d leaves = jog + kink * (direction.crossProduct(start - jog) / slope);
    from = jog + kink * (direction.crossProduct(tip - jog) / slope);
    drawing.line(kLine, start, leaves);
    drawing.line(kLine, leaves, from);
  }
  // Negative when the jog ends beyond the tip. No room is left for an arrow then, and only the
  // text is placed.
  const double length = (tip - from).dotProduct(direction);
  DimensionDrawing::SpanEnds ends;
  ends.hasArrow[0] = false;
  ends.isReversed = true;  // uses the flip flag of the first arrowhead
  if (length > 1e-9) {
    drawing.span({from, direction, length}, ends, 0);
  } else {
    drawing.placeText(tip, drawing.textAngle(direction.angle(), true));
  }
  drawArc(drawing, center);
}

bool OdDbRadialDimensionLarge::followCircle(const OdGePoint3d& center, double radius) {
  OdGePoint3d newCenter = center_, chord = chord_;
  if (!follow(center, radius, newCenter, chord)) return true;
  const OdGeVector3d offset = chord - chord_;  // the jog keeps its position relative to the arc
  if (!isUsingDefaultTextPosition()) setTextPosition(textPosition() + offset);
  setCenter(newCenter);
  setChordPoint(chord);
  setOverrideCenter(override_ + offset);
  setJogPoint(jog_ + offset);
  return true;
}

const OdGePoint3d* OdDbRadialDimensionLarge::associationPoint(int index) const {
  return index == 0 ? &chord_ : index == 1 ? &center_ : nullptr;
}
OdResult OdDbRadialDimensionLarge::setAssociationPoint(int index, const OdGePoint3d& point) {
  if (!associationPoint(index)) return eInvalidIndex;
  return index ? setCenter(point) : setChordPoint(point);
}

template <class Self, class Row>
void OdDbRadialDimensionLarge::storedValues(Self& s, const Row& row) {
  // Used for both writing and reading, so the group codes can't drift apart. The true centre isn't
  // among them, as the base class stores it.
  row(13, s.override_);
  row(14, s.jog_);
  row(15, s.chord_);
  row(40, s.jogAngle_);
}

OdResult OdDbRadialDimensionLarge::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbDimension::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbRadialDimensionLarge");
  storedValues(*this, WriteRow{filer});
  return eOk;
}
OdResult OdDbRadialDimensionLarge::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbDimension::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbRadialDimensionLarge")) return eBadDxfSequence;
  while (int group = filer.nextItem()) storedValues(*this, ReadRow{filer, group});
  // Some files begin with the point on the arc.
  const auto isOnArc = [&](const OdGePoint3d& point) {
    // The tolerance is a thousandth of the measurement, such as 0.05 for a radius of 50. A
    // measurement of zero matches nothing, so the points then stay as read.
    return std::abs(point.distanceTo(center_) - measurementRead()) < 1e-3 * measurementRead();
  };
  if (!isOnArc(chord_) && isOnArc(override_)) {
    // In such files override_ receives the arc point, jog_ the override centre and chord_ the jog
    // point. The first swap puts the arc point right, and the second sorts out the other two.
    std::swap(chord_, override_);
    std::swap(override_, jog_);
  }
  return eOk;
}
