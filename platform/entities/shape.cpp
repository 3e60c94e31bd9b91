#include "entities/shape.h"

#include "core/path.h"
#include "database/database.h"
#include "database/stored_values.h"
#include "database/styles/text_style.h"
#include "database/symbol_tables.h"
#include "entities/facts.h"
#include "entities/plane_image.h"
#include "geometry/plane.h"
#include "graphics/draw.h"
#include "graphics/font.h"

ODRX_DEFINE(OdDbShape, OdDbEntity, L"SHAPE")

namespace {
struct Definition {
  OdDbObjectId style;
  int number = 0;
  std::shared_ptr<const OdFont> file;

  const Glyph* glyph() const { return file ? static_cast<const OdShxFont&>(*file).shape(number) : nullptr; }
};

// Some files store the number of a shape instead of its name. "#number" is used as the name while the shape file is
// missing.
constexpr wchar_t numberMark = L'#';

// Searches the drawing's shape files in table order.
Definition definitionOf(const OdDbDatabase* drawing, const OdString& name) {
  if (!drawing || name.empty()) return {};
  Definition missing;
  auto styles = drawing->getSymbolTable(drawing->getTextStyleTableId());
  for (OdDbObjectId id : styles->newIterator()) {
    auto style = open<OdDbTextStyleTableRecord>(id);
    if (!style || !style->isShapeFile()) continue;
    auto file = OdFontTable::load(style->fileName());
    const auto* shapes = OdShxFont::cast(file.get());
    int number = shapes ? shapes->findShape(name) : -1;
    if (number < 0 && name[0] == numberMark) {
      number = int(std::wcstol(name.c_str() + 1, nullptr, 10));
      if (!shapes && !missing.style) missing = {id, number, nullptr};
      if (!shapes || !shapes->shape(number)) continue;
    }
    if (number >= 0) return {id, number, std::move(file)};
  }
  return missing;
}

// While a drawing is being read it isn't the current one, so search for the shape file next to the drawing's own file.
OdString nameOfShape(const OdDbDatabase* drawing, OdDbObjectId styleId, int number) {
  const OdString byNumber = numberMark + std::to_wstring(number);
  const auto style = open<OdDbTextStyleTableRecord>(styleId);
  const OdString path = style ? OdFontTable::fileOf(style->fileName(), drawing) : OdString();
  const auto file = style ? OdFontTable::load(path.empty() ? style->fileName() : withExtension(path, L".shx"))
                          : definitionOf(drawing, byNumber).file;
  const auto* shapes = OdShxFont::cast(file.get());
  const OdString name = shapes ? shapes->getName(number) : OdString();
  return name.empty() ? byNumber : name;
}
}  // namespace

OdResult OdDbShape::setName(const OdString& name) {
  if (!database()) return eNoDatabase;
  if (!definitionOf(database(), name).file) return eKeyNotFound;
  return change(name_, name);
}

int OdDbShape::shapeNumber() const { return definitionOf(database(), name_).number; }
OdDbObjectId OdDbShape::styleId() const { return definitionOf(database(), name_).style; }

OdResult OdDbShape::setPosition(const OdGePoint3d& position) { return change(position_, position); }
OdResult OdDbShape::setRotation(double angle) { return change(rotation_, angle); }
OdResult OdDbShape::setOblique(double angle) {
  constexpr double steepest = 85 * OdaPI / 180;
  if (!(std::abs(std::remainder(angle, Oda2PI)) <= steepest + 1e-9)) return eOutOfRange;
  return change(oblique_, angle);
}
OdResult OdDbShape::setSize(double size) {
  if (!size) return eInvalidInput;
  return change(size_, size);
}
OdResult OdDbShape::setWidthFactor(double factor) {
  if (!factor) return eInvalidInput;
  return change(widthFactor_, factor);
}
OdResult OdDbShape::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  const OdGeVector3d x = ecsDirection(rotation_, normal_);
  plane = OdGePlane(position_, x, normal_.crossProduct(x));
  planarity = OdDb::kPlanar;
  return eOk;
}

OdResult OdDbShape::getGripPoints(OdGePoint3dArray& points) const {
  points.append(position_);
  return eOk;
}

OdResult OdDbShape::getOsnapPoints(OdDb::OsnapMode mode, int, const OdGePoint3d&, const OdGePoint3d&,
                                   const OdGeMatrix3d&, OdGePoint3dArray& points) const {
  if (mode == OdDb::kSnapInsertion) points.append(position_);
  return eOk;
}

OdResult OdDbShape::subTransformBy(const OdGeMatrix3d& matrix) {
  const PlaneImage image = imageOfPlane(matrix, normal_);
  if (image.isDegenerate() || !image.keepsCircles) return eCannotScaleNonUniformly;
  const OdGeVector3d along = matrix * ecsDirection(rotation_, normal_);
  position_.transformBy(matrix);
  normal_ = image.normal;
  rotation_ = ecsAngle(along, normal_);
  size_ *= image.scale;
  thickness_ *= image.heightScale;
  if (image.reversed) {  // mirrored: equals a rotation by 180° plus a reversed width
    rotation_ = reduceAngle(rotation_ + OdaPI);
    widthFactor_ = -widthFactor_;
    oblique_ = -oblique_;
  }
  return eOk;
}

bool OdDbShape::subWorldDraw(OdGiWorldDraw* draw) const {
  // Copies that are being dragged don't belong to a drawing yet.
  const Definition definition = definitionOf(database() ? database() : workingDatabase(), name_);
  const Glyph* glyph = definition.glyph();
  if (!glyph) return true;
  const OdGeVector3d x = ecsDirection(rotation_, normal_), y = normal_.crossProduct(x);
  const OdGeVector3d right = x * (size_ * widthFactor_), up = (y + x * std::tan(oblique_)) * size_;
  const std::vector<OdGePoint2dArray> strokes = glyph->strokes;  // a copy: the linetype may load more shapes
  for (const OdGePoint2dArray& stroke : strokes) {
    OdGePoint3dArray points;
    for (const OdGePoint2d& point : stroke) points.append(position_ + right * point.x + up * point.y);
    draw->geometry().polyline(points, &normal_);
  }
  return true;
}

void OdDbShape::describe(Facts& facts) const {
  facts.append({L"Shape name", name_});
  facts.append({L"at point", pointText(position_)});
  facts.append({L"size", kvdbRToS(size_)});
  facts.append({L"rotation angle", kvdbAngToS(rotation_)});
  facts.append({L"width scale factor", kvdbRToS(widthFactor_, kDecimal)});
  facts.append({L"obliquing angle", kvdbRawAngToS(oblique_)});
}

template <class Self, class Row>
void OdDbShape::storedValues(Self& s, const Row& row) {
  row(39, s.thickness_, unless(0.0));
  row(
      10, s, [](const OdDbShape& s) { return s.position_.stored(s.normal_); },
      [](OdDbShape& s, const OdGePoint3d& position) { s.position_ = position; });
  row(40, s.size_);
  row(2, s.name_);
  row(50, s.rotation_, unless(0.0, angle));
  row(41, s.widthFactor_, unless(1.0));
  row(51, s.oblique_, unless(0.0, angle));
  row(210, s.normal_, unless(OdGeVector3d::kZAxis, readBy(unitNormal)));
}

OdResult OdDbShape::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbShape");
  storedValues(*this, WriteRow{filer});
  if (filer.filerType() == OdDb::kIdFiler) filer.wrObjectId(340, styleId());  // reports that the shape file is in use
  return eOk;
}

OdResult OdDbShape::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbShape")) return eBadDxfSequence;
  OdDbObjectId style;
  int number = 0;
  while (int group = filer.nextItem()) {
    if (group == 340) style = filer.rdObjectId();
    if (group == 75) number = filer.rdInt16();
    storedValues(*this, ReadRow{filer, group});
  }
  if (name_.empty() && number) name_ = nameOfShape(filer.database(), style, number);
  position_ = {position_, normal_};
  return eOk;
}
