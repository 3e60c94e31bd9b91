#include "annotation/linear_dimension.h"
#include "annotation/dimension.h"

#include "annotation/dimension_drawing.h"
#include "database/stored_values.h"
#include "entities/plane_image.h"

ODRX_DEFINE(OdDbRotatedDimension, OdDbDimension, L"DIMENSION")
ODRX_DEFINE(OdDbAlignedDimension, OdDbDimension, L"DIMENSION")

// ---- Common to both classes ----

LinearDimension::Feet LinearDimension::feet() const {
  Feet feet;
  feet.along = direction();
  feet.extension = OdGeVector2d(feet.along).rotateBy(std::abs(oblique_) > 1e-10 ? oblique_ : OdaPI2);
  feet.from[0] = inPlane(xLine1_);
  feet.from[1] = inPlane(xLine2_);
  const OdGePoint2d line = inPlane(dimLine_);
  const double slope = feet.along.crossProduct(feet.extension);
  for (int i : {0, 1}) {
    const double distance = std::abs(slope) > 1e-10 ? (line - feet.from[i]).crossProduct(feet.extension) / slope : 0;
    feet.at[i] = line - feet.along * distance;
  }
  return feet;
}

DimensionPath LinearDimension::path(const Feet& feet) const {
  const double length = feet.at[0].distanceTo(feet.at[1]);
  return {feet.at[0], length > 1e-9 ? (feet.at[1] - feet.at[0]) / length : feet.along, length};
}

int LinearDimension::outside(const Feet& feet, const DimensionPath& path) {
  const double side = path.offsetOf(feet.from[0]) + path.offsetOf(feet.from[1]);
  return side < 0 ? 1 : -1;
}

OdGeVector3d LinearDimension::alongLine() const {
  const OdGeVector2d along = direction();
  return planeToWorld() * OdGeVector3d(along.x, along.y, 0);
}

double LinearDimension::measurement() const {
  // Oblique extension lines only change the appearance, not the measured value.
  return std::abs((inPlane(xLine2_) - inPlane(xLine1_)).dotProduct(direction())) * lengthFactor();
}

void LinearDimension::updateDerivedPoints() {
  Feet feet = this->feet();
  const DimensionPath path = this->path(feet);
  if (isTextJustMoved()) {
    const double stray = DimensionDrawing(*this).movedTextOffset(path, outside(feet, path));
    dimLine_ = fromPlane(feet.at[1] + path.along(0).perpVector() * stray);
    feet = this->feet();
  }
  dimLine_ = fromPlane(feet.at[1]);
}

void LinearDimension::drawParts(DimensionDrawing& drawing) const {
  const Feet feet = this->feet();
  const DimensionPath path = this->path(feet);
  DimensionDrawing::SpanEnds ends;
  for (int i : {0, 1}) {
    const OdGeVector2d reach = feet.at[i] - feet.from[i];
    ends.extension[i] = reach.length() > 1e-9 ? reach.normal() : feet.extension;
  }
  if (hasJog_) {
    ends.jogHeight = drawing.textHeight * extraSetting(L"ACAD_DSTYLE_DIMJAG", 388, 1.5);
    const double margin = std::min(drawing.arrowSize + ends.jogHeight / 2, path.length() / 2);
    ends.jogPlace = std::clamp(path.nearest(inPlane(jog_)), margin, path.length() - margin);
  }
  drawing.span(path, ends, outside(feet, path));
  for (int i : {0, 1}) drawing.extensionLine(i, feet.from[i], feet.at[i], feet.extension);
}

OdDbDimension::RelativePlacement LinearDimension::relativePlacement() const {
  const DimensionPath path = this->path(feet());
  RelativePlacement hold;
  if (hasJog_ && path.length() > 1e-9) hold.jogPart = path.nearest(inPlane(jog_)) / path.length();
  return hold;
}
void LinearDimension::restorePlacement(const RelativePlacement& before) {
  const DimensionPath path = this->path(feet());
  if (hasJog_) jog_ = fromPlane(path.at(path.length() * before.jogPart));
}

void LinearDimension::turn(const OdGeMatrix3d& matrix, const PlaneImage& image, const OdGeVector3d&) {
  jog_.transformBy(matrix);
  if (image.reversed) oblique_ = -oblique_;
}

const OdGePoint3d* LinearDimension::associationPoint(int index) const {
  return index == 0 ? &xLine1_ : index == 1 ? &xLine2_ : nullptr;
}
OdResult LinearDimension::setAssociationPoint(int index, const OdGePoint3d& point) {
  if (index < 0 || index > 1) return eInvalidIndex;
  return index ? setXLine2Point(point) : setXLine1Point(point);
}

void LinearDimension::addRest(OdResBufList& items) const {
  if (hasJog_) items.insert(items.end(), {{1000, L"jog"}, {1011, jog_}});
}
void LinearDimension::readRest(const OdString& name, const OdResBuf& value) {
  if (name == L"jog") {
    hasJog_ = true;
    jog_ = value.point();
  }
}

template <class Self, class Row>
void LinearDimension::storedValues(Self& s, const Row& row) {
  row(13, s.xLine1_);
  row(14, s.xLine2_);
  row(52, s.oblique_, unless(0.0, angle));
}

// ---- Rotated ----

void OdDbRotatedDimension::turn(const OdGeMatrix3d& matrix, const PlaneImage& image, const OdGeVector3d& oldNormal) {
  LinearDimension::turn(matrix, image, oldNormal);
  rotation_ = reduceAngle(ecsAngle(matrix * ecsDirection(rotation_, oldNormal), image.normal));
}

template <class Self, class Row>
void OdDbRotatedDimension::storedValues(Self& s, const Row& row) {
  LinearDimension::storedValues(s, row);
  row(50, s.rotation_, unless(0.0, angle));
}

OdResult OdDbRotatedDimension::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbDimension::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbAlignedDimension");
  storedValues(*this, WriteRow{filer});
  filer.wrSubclassMarker(L"AcDbRotatedDimension");
  return eOk;
}

OdResult OdDbRotatedDimension::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbDimension::dxfInFields(filer)) return result;
  for (const wchar_t* marker : {L"AcDbAlignedDimension", L"AcDbRotatedDimension"}) {
    if (!filer.atSubclassData(marker)) continue;
    while (int group = filer.nextItem()) storedValues(*this, ReadRow{filer, group});
  }
  return eOk;
}

// ---- Aligned ----

OdGeVector2d OdDbAlignedDimension::direction() const {
  const OdGeVector2d offset = inPlane(xLine2_) - inPlane(xLine1_);
  const double level = -horizontalRotation();
  return offset.length() > 1e-9 ? offset / offset.length() : OdGeVector2d(std::cos(level), std::sin(level));
}

OdDbDimension::RelativePlacement OdDbAlignedDimension::relativePlacement() const {
  const OdGeVector2d along = direction();
  const OdGePoint2d from = inPlane(xLine1_), line = inPlane(dimLine_);
  const double length = from.distanceTo(inPlane(xLine2_));
  RelativePlacement hold = LinearDimension::relativePlacement();
  hold.lineDistance = along.crossProduct(line - from);
  if (isUsingDefaultTextPosition() || length < 1e-9) return hold;
  const OdGePoint2d text = inPlane(textPosition());
  hold.textPart = (text - from).dotProduct(along) / length;
  hold.textOffset = dimtmove() ? along.crossProduct(text - line) : 0;
  return hold;
}

void OdDbAlignedDimension::restorePlacement(const RelativePlacement& before) {
  const OdGeVector2d along = direction(), up = along.perpVector();
  const OdGePoint2d from = inPlane(xLine1_), to = inPlane(xLine2_);
  setDimLinePoint(fromPlane(to + up * before.lineDistance));
  LinearDimension::restorePlacement(before);
  if (isUsingDefaultTextPosition()) return;
  setTextPosition(fromPlane(lerp(from, to, before.textPart) + up * (before.lineDistance + before.textOffset)));
}

STORED_BY_ROWS(OdDbAlignedDimension, OdDbDimension, L"AcDbAlignedDimension")
