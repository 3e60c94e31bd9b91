#include "annotation/angular_dimension.h"
#include "annotation/dimension.h"

#include "annotation/dimension_drawing.h"
#include "database/filer.h"

ODRX_DEFINE(OdDb2LineAngularDimension, OdDbDimension, L"DIMENSION")
ODRX_DEFINE(OdDb3PointAngularDimension, OdDbDimension, L"DIMENSION")
ODRX_DEFINE(OdDbArcDimension, OdDbDimension, L"ARC_DIMENSION")

// ---- What all have in common ----

double AngularDimension::measurement() const { return sector().sweep; }

DimensionPath AngularDimension::path(const Sector& s) {
  return DimensionPath::around(s.center, s.radius, s.start, s.sweep);
}

void AngularDimension::settle() {
  const Sector s = sector();
  if (!isTextJustMoved() || s.radius < 1e-9 || s.sweep < 1e-9) return;
  const double stray = DimensionDrawing(*this).textStray(path(s), -1);
  const OdGeVector2d ray = inPlane(arc_) - s.center;
  if (stray && s.radius - stray > 1e-9) arc_ = fromPlane(s.center + ray * ((s.radius - stray) / s.radius));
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

// ---- Between two lines ----

AngularDimension::Sector OdDb2LineAngularDimension::sector() const {
  OdGePoint2d ends[4];
  for (int i = 0; i < 4; ++i) ends[i] = inPlane(ends_[i]);
  const OdGeVector2d lines[2] = {(ends[1] - ends[0]).normal(), (ends[3] - ends[2]).normal()};
  const double slope = lines[0].crossProduct(lines[1]);
  Sector sector;
  if (std::abs(slope) < 1e-9) return sector;
  sector.center = ends[0] + lines[0] * ((ends[2] - ends[0]).crossProduct(lines[1]) / slope);
  const OdGeVector2d toArc = inPlane(arc_) - sector.center;
  sector.radius = toArc.length();
  // The rays on both sides of the arc point.
  const auto isBetween = [&](OdGeVector2d from, OdGeVector2d to) {
    return reduceAngle(toArc.angle() - from.angle()) <= reduceAngle(to.angle() - from.angle());
  };
  OdGeVector2d rays[2];
  for (double first : {1.0, -1.0}) {
    for (double second : {1.0, -1.0}) {
      const OdGeVector2d a = lines[0] * first, b = lines[1] * second;
      const bool isReversed = a.crossProduct(b) < 0;
      if (!(isReversed ? isBetween(b, a) : isBetween(a, b))) continue;
      rays[0] = a, rays[1] = b, sector.isReversed = isReversed;
    }
  }
  const OdGeVector2d start = rays[sector.isReversed], end = rays[!sector.isReversed];
  sector.start = start.angle();
  sector.sweep = reduceAngle(end.angle() - start.angle());
  // An extension line goes from the nearer end of a line to an arc that doesn't meet the line.
  for (int i : {0, 1}) {
    const double a = (ends[i * 2] - sector.center).dotProduct(rays[i]);
    const double b = (ends[i * 2 + 1] - sector.center).dotProduct(rays[i]);
    const double low = std::min(a, b), high = std::max(a, b);
    sector.hasExtension[i] = sector.radius < low - 1e-9 || sector.radius > high + 1e-9;
    sector.from[i] = sector.center + rays[i] * (sector.radius > high ? high : low);
  }
  return sector;
}

OdResult OdDb2LineAngularDimension::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbDimension::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDb2LineAngularDimension");
  for (int i = 0; i < 3; ++i) filer.wrPoint3d(13 + i, ends_[i]);
  filer.wrPoint3d(16, arc_);
  return eOk;
}

OdResult OdDb2LineAngularDimension::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbDimension::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDb2LineAngularDimension")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (group >= 13 && group <= 15) ends_[group - 13] = filer.rdPoint3d();
    if (group == 16) arc_ = filer.rdPoint3d();
  }
  return eOk;
}

// ---- At a vertex ----

AngularDimension::Sector ThreePointDimension::sector() const {
  Sector s;
  s.center = inPlane(center_);
  s.from[0] = inPlane(xLine1_), s.from[1] = inPlane(xLine2_);
  const OdGeVector2d toArc = inPlane(arc_) - s.center;
  const double first = (s.from[0] - s.center).angle(), second = (s.from[1] - s.center).angle();
  s.radius = toArc.length();
  s.sweep = reduceAngle(second - first);
  s.isReversed = reduceAngle(toArc.angle() - first) > s.sweep;
  s.start = s.isReversed ? second : first;
  if (s.isReversed) s.sweep = Oda2PI - s.sweep;
  return s;
}

const OdGePoint3d* ThreePointDimension::associationPoint(int index) const {
  return index == 0 ? &xLine1_ : index == 1 ? &xLine2_ : index == 2 ? &center_ : nullptr;
}
OdResult ThreePointDimension::setAssociationPoint(int index, const OdGePoint3d& point) {
  if (!associationPoint(index)) return eInvalidIndex;
  return change(index == 0 ? xLine1_ : index == 1 ? xLine2_ : center_, point);
}

void ThreePointDimension::writePoints(OdDbDxfFiler& filer) const {
  filer.wrPoint3d(13, xLine1_);
  filer.wrPoint3d(14, xLine2_);
  filer.wrPoint3d(15, center_);
}
bool ThreePointDimension::readPoint(OdDbDxfFiler& filer, int group) {
  if (group == 13) return xLine1_ = filer.rdPoint3d(), true;
  if (group == 14) return xLine2_ = filer.rdPoint3d(), true;
  if (group == 15) return center_ = filer.rdPoint3d(), true;
  return false;
}

OdResult OdDb3PointAngularDimension::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbDimension::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDb3PointAngularDimension");
  writePoints(filer);
  return eOk;
}
OdResult OdDb3PointAngularDimension::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbDimension::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDb3PointAngularDimension")) return eBadDxfSequence;
  while (int group = filer.nextItem()) readPoint(filer, group);
  return eOk;
}

// ---- Lengths along an arc ----

double OdDbArcDimension::measurement() const {
  const Sector s = sector();
  return s.sweep * s.from[0].distanceTo(s.center) * lengthFactor();
}

OdDbDimension::Kind OdDbArcDimension::kindIn(int fileVersion) const {
  return fileVersion < OdDb::k2018 ? k3PointAngular : kArcLength;
}

const wchar_t* OdDbArcDimension::measuredSign() const {
  constexpr const wchar_t* signs[] = {L"\u2312", L"\u2312\\P", L""};  // before the text, above it, none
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

OdResult OdDbArcDimension::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbDimension::dxfOutFields(filer)) return result;
  const Sector s = sector();
  filer.wrSubclassMarker(L"AcDbArcDimension");
  writePoints(filer);
  filer.wrInt16(70, isPartial_);
  filer.wrAngle(40, s.start);
  filer.wrAngle(41, s.start + s.sweep);
  filer.wrInt16(71, hasLeader_);
  const auto [tip, end] = leader(s);
  filer.wrPoint3d(16, hasLeader_ ? fromPlane(tip) : OdGePoint3d());
  filer.wrPoint3d(17, hasLeader_ ? fromPlane(end) : OdGePoint3d());
  return eOk;
}

OdResult OdDbArcDimension::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbDimension::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbArcDimension")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (readPoint(filer, group)) continue;
    if (group == 70) isPartial_ = filer.rdBool();
    if (group == 71) hasLeader_ = filer.rdBool();
    if (group == 40 || group == 41) filer.rdDouble();  // they follow from the points
  }
  return eOk;
}
