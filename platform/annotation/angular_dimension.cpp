#include "annotation/angular_dimension.h"
#include "annotation/dimension.h"

#include "annotation/dimension_drawing.h"
#include "database/stored_values.h"
#include "entities/plane_image.h"
#include "geometry/tolerances.h"

ODRX_DEFINE(OdDb2LineAngularDimension, OdDbDimension, L"DIMENSION")
ODRX_DEFINE(OdDb3PointAngularDimension, OdDbDimension, L"DIMENSION")
ODRX_DEFINE(OdDbArcDimension, OdDbDimension, L"ARC_DIMENSION")

// ---- Common to all angular dimensions ----

double AngularDimension::measurement() const { return sector().sweep; }

DimensionPath AngularDimension::path(const Sector& s) {
  return DimensionPath::around(s.center, s.radius, s.start, s.sweep);
}

void AngularDimension::updateDerivedPoints() {
  const Sector s = sector();
  if (!isTextJustMoved() || s.radius < 1e-9 || s.sweep < 1e-9) return;
  const double stray = DimensionDrawing(*this).movedTextOffset(path(s), -1);
  const OdGeVector2d ray = inPlane(arc_) - s.center;
  if (stray && s.radius - stray > 1e-9) arc_ = fromPlane(s.center + ray * ((s.radius - stray) / s.radius));
}

// When the measured lines move, the arc point stays between the same two lines, at the same distance.
OdDbDimension::RelativePlacement AngularDimension::relativePlacement() const {
  const Sector s = sector();
  RelativePlacement hold;
  hold.side = s.side;
  hold.lineDistance = s.radius - measuredRadius();
  if (s.radius < 1e-9 || s.sweep < 1e-9) return hold;
  const auto fromFirstSide = [&](double part) { return s.isReversed ? 1 - part : part; };
  hold.arcPart = fromFirstSide(reduceAngle((inPlane(arc_) - s.center).angle() - s.start) / s.sweep);
  if (isUsingDefaultTextPosition()) return hold;
  const DimensionPath path = this->path(s);
  hold.textPart = fromFirstSide(path.nearest(inPlane(textPosition())) / path.length());
  hold.textOffset = dimtmove() ? path.offsetOf(inPlane(textPosition())) : 0;
  return hold;
}

void AngularDimension::restorePlacement(const RelativePlacement& before) {
  Sector s = sectorOn(before.side);
  s.radius = before.lineDistance + measuredRadius();
  if (s.radius < 1e-9 || s.sweep < 1e-9) return;
  const DimensionPath path = this->path(s);
  const auto placeOf = [&](double part) { return (s.isReversed ? 1 - part : part) * path.length(); };
  setArcPoint(fromPlane(path.at(placeOf(before.arcPart))));
  if (isUsingDefaultTextPosition()) return;
  const double place = placeOf(before.textPart);
  setTextPosition(fromPlane(path.at(place) + path.along(place).perpVector() * before.textOffset));
}

void AngularDimension::moveArcInto(const Sector& s) {
  const double middle = s.start + s.sweep / 2, radius = inPlane(arc_).distanceTo(s.center);
  setArcPoint(fromPlane(s.center + OdGeVector2d(std::cos(middle), std::sin(middle)) * radius));
}

void AngularDimension::restoreSide(const RelativePlacement& before) {
  if (const Sector s = sectorOn(before.side); s.sweep && sector().side != before.side) moveArcInto(s);
}

void AngularDimension::drawParts(DimensionDrawing& drawing) const {
  const Sector s = sector();
  if (s.radius < 1e-9 || s.sweep < 1e-9) return drawing.placeText(inPlane(arc_), drawing.textAngle(0, true));
  const DimensionPath path = this->path(s);
  DimensionDrawing::SpanEnds ends;
  ends.isReversed = s.isReversed;
  drawing.span(path, ends, -1);
  for (int i : {0, 1}) {
    if (!s.hasExtension[i]) continue;
    const OdGePoint2d foot = path.at((i == 0) == s.isReversed ? path.length() : 0);
    drawing.extensionLine(i, s.from[i], foot, (foot - s.center).normal(), linesAreExchanged() ? 1 - i : i);
  }
}

void AngularDimension::addRest(OdResBufList& items) const {
  if (extArcOn_) items.insert(items.end(), {{1000, L"extension arc"}, {1070, 1}});
}
void AngularDimension::readRest(const OdString& name, const OdResBuf& value) {
  if (name == L"extension arc") extArcOn_ = value.integer() != 0;
}

// Whether the direction is within the sector. Directions on its edges count, as the arc point may be
// there with rounding errors.
static bool holds(double start, double sweep, OdGeVector2d toArc) {
  const double near = directionTolerance.equalVector();
  const double past = reduceAngle(toArc.angle() - start);
  return past <= sweep + near || past >= Oda2PI - near;
}

// ---- Between two lines ----

// Two crossing lines form four sectors, numbered by `side`.
AngularDimension::Sector OdDb2LineAngularDimension::sectorOn(int side) const {
  OdGePoint2d ends[4];
  for (int i = 0; i < 4; ++i) ends[i] = inPlane(ends_[i]);
  const OdGeVector2d lines[2] = {(ends[1] - ends[0]).normal(), (ends[3] - ends[2]).normal()};
  const double slope = lines[0].crossProduct(lines[1]);
  Sector sector;
  if (std::abs(slope) <= directionTolerance.equalVector()) return sector;
  sector.center = ends[0] + lines[0] * ((ends[2] - ends[0]).crossProduct(lines[1]) / slope);
  const OdGeVector2d rays[2] = {lines[0] * (side & 2 ? -1 : 1), lines[1] * (side & 1 ? -1 : 1)};
  sector.side = side;
  sector.isReversed = rays[0].crossProduct(rays[1]) < 0;
  sector.start = rays[sector.isReversed].angle();
  sector.sweep = reduceAngle(rays[!sector.isReversed].angle() - sector.start);
  return sector;
}

AngularDimension::Sector OdDb2LineAngularDimension::sector() const {
  Sector sector;
  for (int side = 0; side < 4; ++side) {
    const Sector s = sectorOn(side);
    if (s.sweep && holds(s.start, s.sweep, inPlane(arc_) - s.center)) sector = s;
  }
  if (!sector.sweep) return sector;
  sector.radius = inPlane(arc_).distanceTo(sector.center);
  // If the dimension line doesn't meet a measured line, an extension line connects it with the line's nearer end.
  for (int i : {0, 1}) {
    const double angle = sector.start + ((i == 1) == sector.isReversed ? 0 : sector.sweep);
    const OdGeVector2d ray(std::cos(angle), std::sin(angle));
    const double a = (inPlane(ends_[i * 2]) - sector.center).dotProduct(ray);
    const double b = (inPlane(ends_[i * 2 + 1]) - sector.center).dotProduct(ray);
    const double low = std::min(a, b), high = std::max(a, b);
    const double slack = pointToleranceAt(arc_);
    sector.hasExtension[i] = sector.radius < low - slack || sector.radius > high + slack;
    sector.from[i] = sector.center + ray * (sector.radius > high ? high : low);
  }
  return sector;
}

template <class Self, class Row>
void OdDb2LineAngularDimension::storedValues(Self& s, const Row& row) {
  using Dimension = OdDb2LineAngularDimension;
  for (int i = 0; i < 3; ++i) row(13 + i, s.ends_[i]);
  row(
      16, s, [](const Dimension& s) { return s.arc_.stored(s.normal()); },  // stored in plane coordinates
      [](Dimension& s, const OdGePoint3d& arc) {
        s.arc_ = {arc, s.normal()};
      });
}
STORED_BY_ROWS(OdDb2LineAngularDimension, OdDbDimension, L"AcDb2LineAngularDimension")

// ---- At a vertex ----

AngularDimension::Sector ThreePointDimension::sectorOn(int side) const {
  Sector s;
  s.center = inPlane(center_);
  s.from[0] = inPlane(xLine1_);
  s.from[1] = inPlane(xLine2_);
  const double first = (s.from[0] - s.center).angle(), second = (s.from[1] - s.center).angle();
  s.sweep = reduceAngle(second - first);
  s.isReversed = side == 1;
  s.side = side;
  s.start = s.isReversed ? second : first;
  if (s.isReversed) s.sweep = Oda2PI - s.sweep;
  return s;
}

AngularDimension::Sector ThreePointDimension::sector() const {
  Sector s = sectorOn(0);
  const OdGeVector2d toArc = inPlane(arc_) - s.center;
  if (!holds(s.start, s.sweep, toArc)) s = sectorOn(1);
  s.radius = toArc.length();
  return s;
}

const OdGePoint3d* ThreePointDimension::associationPoint(int index) const {
  return index == 0 ? &xLine1_ : index == 1 ? &xLine2_ : index == 2 ? &center_ : nullptr;
}
OdResult ThreePointDimension::setAssociationPoint(int index, const OdGePoint3d& point) {
  if (!associationPoint(index)) return eInvalidIndex;
  return change(index == 0 ? xLine1_ : index == 1 ? xLine2_ : center_, point);
}

template <class Self, class Row>
void ThreePointDimension::storedValues(Self& s, const Row& row) {
  row(13, s.xLine1_);
  row(14, s.xLine2_);
  row(15, s.center_);
}

STORED_BY_ROWS(OdDb3PointAngularDimension, OdDbDimension, L"AcDb3PointAngularDimension")

// ---- Arc length ----

AngularDimension::Sector OdDbArcDimension::sector() const {
  Sector s = sectorOn(runsClockwise_);
  s.radius = inPlane(arc_).distanceTo(s.center);
  return s;
}

void OdDbArcDimension::restorePlacement(const RelativePlacement& before) {
  runsClockwise_ = before.side == 1;
  ThreePointDimension::restorePlacement(before);
}
void OdDbArcDimension::restoreSide(const RelativePlacement& before) { setRunsClockwise(before.side == 1); }

void OdDbArcDimension::turn(const OdGeMatrix3d&, const PlaneImage& image, const OdGeVector3d&) {
  runsClockwise_ ^= image.reversed;
}

// Keeps the dimension line beside the measured arc, even if it was dragged past the centre.
void OdDbArcDimension::updateDerivedPoints() {
  const Sector s = sector();
  const double past = reduceAngle((inPlane(arc_) - s.center).angle() - s.start);
  const double margin = std::min(1e-5, s.sweep / 4);
  if (s.radius > 1e-9 && s.sweep > 0 && (past < margin || past > s.sweep - margin)) moveArcInto(s);
  ThreePointDimension::updateDerivedPoints();
}

double OdDbArcDimension::measurement() const {
  const Sector s = sector();
  return s.sweep * s.from[0].distanceTo(s.center) * lengthFactor();
}

OdDbDimension::Kind OdDbArcDimension::kindIn(int fileVersion) const {
  return fileVersion < OdDb::k2018 ? k3PointAngular : kArcLength;
}

const wchar_t* OdDbArcDimension::measuredSign() const {
  constexpr const wchar_t* signs[] = {L"\u2312", L"\u2312\\P", L""};  // arc symbol before the text, above it, or none
  return signs[std::clamp(dimarcsym(), 0, 2)];
}

std::array<OdGePoint2d, 2> OdDbArcDimension::leader(const Sector& s) {
  const double middle = s.start + s.sweep / 2;
  const OdGeVector2d ray(std::cos(middle), std::sin(middle));
  return {s.center + ray * s.from[0].distanceTo(s.center), s.center + ray * s.radius};
}

void OdDbArcDimension::drawParts(DimensionDrawing& drawing) const {
  ThreePointDimension::drawParts(drawing);
  const auto [tip, end] = leader(sector());
  if (!hasLeader_ || tip.distanceTo(end) < drawing.arrowSize) return;
  const OdGeVector2d towardsArc = (tip - end).normal();
  drawing.arrow(0, tip, towardsArc);
  drawing.line(DimensionDrawing::kDimensionLine, tip - towardsArc * drawing.arrowLength(0), end);
}

template <class Self, class Row>
void OdDbArcDimension::storedValues(Self& s, const Row& row) {
  ThreePointDimension::storedValues(s, row);
  row(70, s.isPartial_);
  row.derived(40, [&] { return s.sector().start; });  // in radians, unlike other angles
  row.derived(41, [&] { return reduceAngle(s.sector().start + s.sector().sweep); });
  row(71, s.hasLeader_);
  for (size_t i : {0, 1})
    row.derived(16 + int(i), [&] { return s.hasLeader_ ? s.fromPlane(leader(s.sector())[i]) : OdGePoint3d(); });
}
OdResult OdDbArcDimension::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbDimension::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbArcDimension");
  storedValues(*this, WriteRow{filer});
  return eOk;
}

OdResult OdDbArcDimension::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbDimension::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbArcDimension")) return eBadDxfSequence;
  while (int group = filer.nextItem()) storedValues(*this, ReadRow{filer, group});
  runsClockwise_ = ThreePointDimension::sector().side == 1;
  return eOk;
}
