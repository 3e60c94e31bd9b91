#include "annotation/feature_control_frame.h"

#include "annotation/annotative.h"
#include "core/at_start.h"
#include "database/stored_values.h"
#include "entities/facts.h"
#include "entities/line.h"
#include "entities/mirrored_text.h"
#include "entities/mtext.h"
#include "entities/plane_image.h"
#include "geometry/plane.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbFcf, OdDbEntity, L"TOLERANCE")

static const AtStart registered([] { makeAnnotative(OdDbFcf::desc()); });

OdResult OdDbFcf::setOrientation(const OdGeVector3d& normal, const OdGeVector3d& direction) {
  if (normal.isZeroLength() || direction.isZeroLength()) return eInvalidInput;
  assertWriteEnabled();
  normal_ = normal.normal();
  direction_ = (direction - normal_ * direction.dotProduct(normal_)).normal();
  if (!direction_.isZeroLength()) return eOk;
  direction_ = normal_.perpVector();
  return eInvalidInput;
}

static std::vector<OdString> split(const OdString& text, std::wstring_view separator) {
  std::vector<OdString> parts;
  for (size_t at = 0;;) {
    const size_t end = std::min(text.find(separator, at), text.size());
    parts.push_back(text.substr(at, end - at));
    if (end == text.size()) return parts;
    at = end + separator.size();
  }
}

OdDbEntityArray OdDbFcf::parts(double* totalWidth) const {
  OdDbEntityArray parts;
  const double scale = dimscale() > 0 ? dimscale() : 1;
  const double letter = dimtxt() * scale, height = letter * 2, padding = std::abs(dimgap()) * scale;
  const OdGeVector3d down = direction_.crossProduct(normal_);
  const auto add = [&](std::unique_ptr<OdDbEntity> part, const OdCmColor& color) {
    EntityProperties look = properties();
    if (!color.isByBlock()) look.color = color.entityColor();
    part->setProperties(look);
    parts.append(std::move(part));
  };
  const auto at = [&](double x, double y) { return location_ + direction_ * x + down * y; };
  const auto line = [&](double x1, double y1, double x2, double y2) {
    add(std::make_unique<OdDbLine>(at(x1, y1), at(x2, y2)), dimclrd());
  };
  const auto write = [&](const OdString& contents, OdDbMText::AttachmentPoint attachment) {
    auto text = std::make_unique<OdDbMText>();
    text->setTextStyle(dimtxsty());
    text->setTextHeight(letter);
    text->setNormal(normal_);
    text->setDirection(direction_);
    text->setAttachment(attachment);
    text->setContents(contents);
    return text;
  };

  double top = -height / 2, widest = 0;
  for (const OdString& row : split(text_, L"\n")) {
    if (row.empty()) continue;
    if (row.find(L"%%v") == row.npos) {  // a datum identifier or a projected tolerance zone
      auto text = write(row, OdDbMText::kMiddleLeft);
      widest = std::max(widest, padding + text->actualWidth());
      text->setLocation(at(padding, top + height / 2));
      add(std::move(text), dimclrt());
      top += height;
      continue;
    }
    double x = 0;
    for (const OdString& field : split(row, L"%%v")) {
      if (field.find_first_not_of(L' ') == field.npos) continue;
      auto text = write(field, OdDbMText::kMiddleCenter);
      const double width = std::max(text->actualWidth() + padding * 2, height);
      text->setLocation(at(x + width / 2, top + height / 2));
      add(std::move(text), dimclrt());
      line(x, top, x, top + height);
      x += width;
    }
    if (x > 0) {
      line(x, top, x, top + height);
      line(0, top, x, top);
      line(0, top + height, x, top + height);
    }
    widest = std::max(widest, x);
    top += height;
  }
  if (totalWidth) *totalWidth = widest;
  return parts;
}

double OdDbFcf::width() const {
  double width = 0;
  parts(&width);
  return width;
}

OdResult OdDbFcf::subExplode(OdDbEntityArray& pieces) const {
  OdDbEntityArray own = parts();
  if (own.isEmpty()) return eInvalidInput;
  for (auto& part : own) pieces.append(std::move(part));
  return eOk;
}

bool OdDbFcf::subWorldDraw(OdGiWorldDraw* draw) const {
  for (const auto& part : parts()) draw->geometry().draw(part.get());
  return true;
}

OdResult OdDbFcf::getGeomExtents(OdGeExtents3d& extents) const {
  OdGeExtents3d all;
  for (const auto& part : parts()) part->getGeomExtents(all);
  if (!all.isValid()) return eInvalidInput;
  extents.addExt(all);
  return eOk;
}

OdResult OdDbFcf::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane = OdGePlane(location_, direction_, normal_.crossProduct(direction_));
  planarity = OdDb::kPlanar;
  return eOk;
}

OdResult OdDbFcf::getGripPoints(OdGePoint3dArray& points) const {
  points.append(location_);
  return eOk;
}

OdResult OdDbFcf::getOsnapPoints(OdDb::OsnapMode mode, int, const OdGePoint3d&, const OdGePoint3d&, const OdGeMatrix3d&,
                                 OdGePoint3dArray& points) const {
  if (mode == OdDb::kSnapInsertion) points.append(location_);
  return eOk;
}

// When mirrored, the text stays readable at the mirrored position.
OdResult OdDbFcf::subTransformBy(const OdGeMatrix3d& matrix) {
  const PlaneImage image = imageOfPlane(matrix, normal_);
  if (image.isDegenerate() || !image.keepsCircles) return eCannotScaleNonUniformly;
  if (!image.reversed) {
    location_.transformBy(matrix);
    direction_ = (matrix * direction_).normal();
    normal_ = image.normal;
    return eOk;
  }
  const double width = this->width();
  const MirroredText mirrored(*this, matrix, location_ + direction_ * (width / 2), direction_, normal_);
  const OdGePoint3d center = matrix * (location_ + direction_ * (width / 2));
  direction_ = mirrored.direction;
  normal_ = mirrored.normal;
  location_ = center - direction_ * (width / 2);
  return eOk;
}

void OdDbFcf::describe(Facts& facts) const {
  facts.append({L"at point", pointText(location_)});
  facts.append({L"text", text_});
}

// ---- Serialisation ----

template <class Self, class Row>
void OdDbFcf::storedValues(Self& s, const Row& row) {
  row(
      3, s, &OdDbFcf::dimensionStyle, [](OdDbFcf& s, OdDbObjectId id) { s.overrides_.style = id; },
      byName<NameOf::kDimStyle>);
  row(10, s.location_);
  row(1, s.text_);
  row(210, s.normal_, unless(OdGeVector3d::kZAxis, readBy(unitNormal)));
  row(11, s.direction_, readBy(unitNormal));
}

OdResult OdDbFcf::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbFcf");
  storedValues(*this, WriteRow{filer});
  overrides_.writeReferences(filer);
  return eOk;
}

OdResult OdDbFcf::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbFcf")) return eBadDxfSequence;
  while (int group = filer.nextItem()) storedValues(*this, ReadRow{filer, group});
  return eOk;
}
