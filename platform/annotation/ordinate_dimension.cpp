#include "annotation/ordinate_dimension.h"

#include "annotation/dimension_drawing.h"
#include "database/stored_values.h"

ODRX_DEFINE(OdDbOrdinateDimension, OdDbDimension, L"DIMENSION")

OdGeVector2d OdDbOrdinateDimension::axis(bool x) const {
  const double angle = -horizontalRotation() + (x ? 0 : OdaPI2);
  return {std::cos(angle), std::sin(angle)};
}

// If the dimension is rotated or mirrored by about a right angle, an X ordinate becomes a Y ordinate, so that
// the text stays readable.
OdResult OdDbOrdinateDimension::subTransformBy(const OdGeMatrix3d& matrix) {
  const auto signedAngle = [](double angle) { return reduceAngle(angle + OdaPI) - OdaPI; };
  const auto isUsual = [](double level) { return level >= -(OdaPI2 / 2) - 1e-9 && level < (OdaPI2 / 2) - 1e-9; };
  const double before = signedAngle(-horizontalRotation());
  if (OdResult result = OdDbDimension::subTransformBy(matrix)) return result;
  const double usual = isUsual(before) ? 0 : before;  // a dimension from a rotated UCS keeps its orientation
  double turn = signedAngle(-horizontalRotation() - usual);
  for (; !isUsual(turn); turn += turn < 0 ? OdaPI2 : -OdaPI2) usesX_ = !usesX_;
  const double level = usual + turn, change = signedAngle(-horizontalRotation() - level);
  if (std::abs(change) < 1e-9) return eOk;
  if (textRotation() != 0) setTextRotation(reduceAngle(textRotation() + change));
  setHorizontalRotation(reduceAngle(-level));
  return eOk;
}

double OdDbOrdinateDimension::measurement() const {
  return std::abs((inPlane(defining_) - inPlane(origin_)).dotProduct(axis(usesX_))) * lengthFactor();
}

// Moves the end of the leader to a text placed by the user.
void OdDbOrdinateDimension::updateDerivedPoints() {
  if (!isTextJustMoved() || dimtmove() == 2) return;
  DimensionDrawing drawing(*this);
  const OdGePoint2d place = drawing.textPlace();
  OdGeVector2d direction = axis(!usesX_);
  if ((place - inPlane(defining_)).dotProduct(direction) < 0) direction = -direction;
  leaderEnd_ = fromPlane(place - textPlacement(drawing, direction).fromLeader);
  useDefaultTextPosition();
}

OdDbOrdinateDimension::TextPlacement OdDbOrdinateDimension::textPlacement(const DimensionDrawing& drawing,
                                                                          OdGeVector2d direction) const {
  TextPlacement text;
  text.angle = drawing.textAngle(direction.angle(), true);
  const OdGeVector2d x(std::cos(text.angle), std::sin(text.angle));
  const double across = std::abs(direction.crossProduct(x)), height = drawing.textHeightInAll();
  const double along = (drawing.textWidth() * std::abs(direction.dotProduct(x)) + height * across) / 2;
  text.isUnderlined =
      dimtmove() != 2 && dimtad() && std::abs(textRotation()) <= 1e-10 && drawing.hasText() && across < 1e-6;
  const double above = text.isUnderlined ? (dimtad() == 4 ? -1 : 1) * (drawing.gap + height / 2) : 0;
  text.fromLeader = direction * (drawing.gap + along) + x.perpVector() * above;
  return text;
}

void OdDbOrdinateDimension::drawParts(DimensionDrawing& drawing) const {
  constexpr auto kLine = DimensionDrawing::kExtension2;  // uses the linetype DIMLTEX2
  const OdGePoint2d from = inPlane(defining_), to = inPlane(leaderEnd_);
  OdGeVector2d direction = axis(!usesX_);
  double length = (to - from).dotProduct(direction);
  if (length < 0) {
    direction = -direction;
    length = -length;
  }
  const double a = drawing.arrowSize;
  const TextPlacement text = textPlacement(drawing, direction);

  // Straight, or with two bends if the text is offset.
  const bool isStraight = to.isEqualTo(from + direction * length, OdGeTol(1e-9));
  const OdGePoint2d first = isStraight ? to : from + direction * (length > a * 6 ? length - a * 4 : a * 2);
  const OdGePoint2d second = isStraight ? to : to - direction * (a * 2);
  if (!dimse1()) {
    const OdGePoint2d knees[] = {from + direction * drawing.extensionOffset, first, second, to};
    for (int i = 0; i < 3; ++i) {
      if (knees[i].distanceTo(knees[i + 1]) < 1e-9) continue;
      drawing.line(kLine, knees[i], knees[i + 1]);
      drawing.numberLine(i);
    }
  }
  if (text.isUnderlined && !dimse1()) {
    drawing.line(kLine, to, to + direction * (drawing.gap + drawing.textWidth()));
    drawing.numberLine(0);
  }
  drawing.placeText(isUsingDefaultTextPosition() ? to + text.fromLeader : drawing.textPlace(), text.angle);
}

const OdGePoint3d* OdDbOrdinateDimension::associationPoint(int index) const {
  return index == 0 ? &origin_ : index == 1 ? &defining_ : nullptr;
}
OdResult OdDbOrdinateDimension::setAssociationPoint(int index, const OdGePoint3d& point) {
  if (!associationPoint(index)) return eInvalidIndex;
  if (!index) return setOrigin(point);
  const OdGeVector3d offset = point - defining_;  // the leader is moved with the point
  if (!isUsingDefaultTextPosition()) setTextPosition(textPosition() + offset);
  setLeaderEndPoint(leaderEnd_ + offset);
  return setDefiningPoint(point);
}

template <class Self, class Row>
void OdDbOrdinateDimension::storedValues(Self& s, const Row& row) {
  row(13, s.defining_);
  row(14, s.leaderEnd_);
}
STORED_BY_ROWS(OdDbOrdinateDimension, OdDbDimension, L"AcDbOrdinateDimension")
