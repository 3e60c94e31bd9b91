#include "annotation/arc_aligned_text.h"

#include "database/follow_up.h"
#include "database/stored_values.h"
#include "entities/arc.h"
#include "entities/facts.h"
#include "entities/plane_image.h"
#include "entities/text.h"
#include "geometry/plane.h"
#include "geometry/tolerances.h"
#include "graphics/draw.h"
#include "graphics/text_shape.h"

ODRX_DEFINE(OdDbArcAlignedText, OdDbEntity, L"ARCALIGNEDTEXT")

OdResult OdDbArcAlignedText::setValues(const Values& values) {
  if (!(values.radius > 0 && values.textSize > 0 && values.xScale > 0)) return eInvalidInput;
  return change(values_, values);
}
OdResult OdDbArcAlignedText::setTextString(const OdString& text) { return change(values_.text, text); }
OdResult OdDbArcAlignedText::setFont(const OdString& face, bool bold, bool italic, int charset, int pitchAndFamily) {
  assertWriteEnabled();
  values_.typeface = face;
  values_.bold = bold;
  values_.italic = italic;
  values_.charset = charset;
  values_.pitchAndFamily = pitchAndFamily;
  return eOk;
}
OdResult OdDbArcAlignedText::setFileName(const OdString& name) {
  assertWriteEnabled();
  values_.fontFile = name;
  values_.typeface.clear();
  return eOk;
}
OdResult OdDbArcAlignedText::setBigFontFileName(const OdString& name) { return change(values_.bigFontFile, name); }
OdResult OdDbArcAlignedText::setXScale(double factor) {
  if (!(factor > 0)) return eInvalidInput;
  return change(values_.xScale, factor);
}
OdResult OdDbArcAlignedText::setTextPosition(TextPosition position) { return change(values_.position, position); }
OdResult OdDbArcAlignedText::setNormal(const OdGeVector3d& normal) {
  if (normal.isZeroLength()) return eInvalidInput;
  return change(normal_, normal.normal());
}

OdResult OdDbArcAlignedText::setArcId(OdDbObjectId id) {
  assertWriteEnabled();
  if (auto before = open<OdDbObject>(values_.arc, OdDb::kForWrite, kOpenOnLockedLayer)) {
    before->removePersistentReactor(objectId());
  }
  values_.arc = id;
  auto arc = open<OdDbArc>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  if (!arc) return id.isNull() ? eOk : arc.status();
  if (!objectId().isNull()) arc->addPersistentReactor(objectId());
  arc.close();
  followUp();
  return eOk;
}

// Deferred, since the text itself may be moved by the same command.
void OdDbArcAlignedText::modified(const OdDbObject* notifier) {
  OdDbEntity::modified(notifier);
  if (notifier->objectId() == values_.arc) followUpLater(objectId());
}

bool OdDbArcAlignedText::liesOn(const OdDbArc& arc) const {
  const OdGeTol near(1e-6 * std::max(1.0, arc.radius()));
  return values_.center.isEqualTo(arc.center(), near) && std::abs(values_.radius - arc.radius()) < near.equalPoint() &&
         normal_.isParallelTo(arc.normal(), directionTolerance) &&
         ecsDirection(values_.startAngle, normal_)
             .isEqualTo(ecsDirection(arc.startAngle(), arc.normal()), directionTolerance);
}

void OdDbArcAlignedText::followUp() {
  auto arc = open<OdDbArc>(values_.arc);
  if (std::exchange(wasTransformed_, false) && arc && !liesOn(*arc)) {
    arc.close();
    setArcId({});
  }
  if (!arc || arc->ownerId() != ownerId()) return;
  const auto* textBefore = castTo<OdDbArcAlignedText>(objectBeforeCommand(objectId()));
  const auto* arcBefore = castTo<OdDbArc>(objectBeforeCommand(values_.arc));
  const OdDbArcAlignedText& before = textBefore ? *textBefore : *this;
  const bool hasFollowed = arcBefore && !isNewInCommand(objectId()) && before.values_.arc == values_.arc;
  if (hasFollowed && !before.liesOn(*arcBefore)) {
    arc.close();
    return void(setArcId({}));
  }
  assertWriteEnabled();
  values_.center = arc->center();
  values_.radius = arc->radius();
  normal_ = arc->normal();
  values_.startAngle = arc->startAngle();
  values_.endAngle = arc->endAngle();
}

OdGiTextStyle OdDbArcAlignedText::letterStyle() const {
  OdGiTextStyle style = textStyleOf(values_.style);
  if (!values_.fontFile.empty()) style.setFileName(values_.fontFile);
  if (!values_.typeface.empty()) style.setFont(values_.typeface, values_.bold, values_.italic);
  if (!values_.bigFontFile.empty()) style.bigFontFileName = values_.bigFontFile;
  style.textSize = values_.textSize;
  style.xScale = values_.xScale;
  style.obliquingAngle = 0;
  style.isUnderlined = values_.underlined;
  style.isBackward = style.isUpsideDown = style.isVertical = false;
  return style;
}

std::vector<OdDbArcAlignedText::Letter> OdDbArcAlignedText::letters() const {
  const Values& v = values_;
  const OdGiTextStyle style = letterStyle();
  std::vector<std::pair<OdString, double>> widths;
  double total = 0;
  for (wchar_t c : v.text) {
    OdString letter(1, c);
    widths.emplace_back(letter, measureText(style, letter, true).end.x);
    total += widths.back().second;
  }
  if (v.reversed) std::reverse(widths.begin(), widths.end());
  if (widths.empty()) return {};

  // Radius of the circle for the text's baseline, as seen by the reader.
  const bool outward = v.direction == kOutwardFromCenter, convex = v.position == kOnConvexSide;
  double radius = v.radius + (convex ? v.offsetFromArc : -v.offsetFromArc);
  if (outward && !convex) radius -= v.textSize;
  if (!outward && convex) radius += v.textSize;
  if (!(radius > 0)) return {};

  double sweep = v.endAngle - v.startAngle;
  if (sweep <= 0) sweep += Oda2PI;
  const double length = sweep * radius;
  double spacing = v.characterSpacing, count = double(widths.size());
  double start = v.leftOffset;
  if (v.alignment == kFit) {
    spacing = count > 1 ? (length - v.leftOffset - v.rightOffset - total) / (count - 1) : 0;
  } else {
    const double run = total + spacing * (count - 1);
    if (v.alignment == kRight) start = length - v.rightOffset - run;
    if (v.alignment == kCenter) start = (length - run) / 2;
  }
  std::vector<Letter> letters;
  const OdGeVector3d x = normal_.perpVector(), y = normal_.crossProduct(x);
  for (const auto& [letter, width] : widths) {
    // Text facing outwards runs clockwise from the end of the arc, text facing inwards
    // counter-clockwise from its start.
    const double turn = (start + width / 2) / radius;
    const double angle = outward ? v.startAngle + sweep - turn : v.startAngle + turn;
    const double rotation = outward ? angle - OdaPI2 : angle + OdaPI2;
    const OdGePoint3d foot = v.center + (x * std::cos(angle) + y * std::sin(angle)) * radius;
    const OdGeVector3d along = x * std::cos(rotation) + y * std::sin(rotation);
    letters.push_back({letter, foot - along * (width / 2), reduceAngle(rotation), width});
    start += width + spacing;
  }
  return letters;
}

bool OdDbArcAlignedText::subWorldDraw(OdGiWorldDraw* draw) const {
  const OdGiTextStyle style = letterStyle();
  for (const Letter& letter : letters()) {
    draw->geometry().text(letter.position, normal_, ecsDirection(letter.rotation, normal_), letter.text, true, style);
  }
  return true;
}

// The resulting texts use the font of the text style. Each is scaled to its former width, so that
// characters don't overlap.
OdResult OdDbArcAlignedText::subExplode(OdDbEntityArray& pieces) const {
  OdGiTextStyle style = textStyleOf(values_.style);
  style.textSize = values_.textSize;
  style.xScale = values_.xScale;
  for (const Letter& letter : letters()) {
    const double width = std::abs(measureText(style, letter.text, true).end.x);
    const double stretch = width > 0 && letter.width > 0 ? letter.width / width : 1;
    auto text = std::make_unique<OdDbText>(letter.position, letter.text, values_.style, values_.textSize);
    text->setPropertiesFrom(this);
    text->setNormal(normal_);
    text->setRotation(letter.rotation);
    text->setWidthFactor(values_.xScale * stretch);
    pieces.append(std::move(text));
  }
  return pieces.isEmpty() ? eInvalidInput : eOk;
}

OdResult OdDbArcAlignedText::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane.set(values_.center, normal_);
  planarity = OdDb::kPlanar;
  return eOk;
}
OdResult OdDbArcAlignedText::getGripPoints(OdGePoint3dArray& points) const {
  points.append(values_.center);
  return eOk;
}

OdResult OdDbArcAlignedText::getStretchPoints(OdGePoint3dArray& points) const {
  const auto arc = open<OdDbArc>(values_.arc);
  return arc ? arc->getStretchPoints(points) : OdDbEntity::getStretchPoints(points);
}

OdResult OdDbArcAlignedText::moveStretchPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  OdGePoint3dArray points;
  getStretchPoints(points);
  return indices.length() < points.length() ? eOk : OdDbEntity::moveStretchPointsAt(indices, offset);
}

OdResult OdDbArcAlignedText::subTransformBy(const OdGeMatrix3d& matrix) {
  const PlaneImage image = imageOfWrittenPlane(matrix, normal_);
  if (image.isDegenerate() || !image.keepsCircles) return eCannotScaleNonUniformly;
  const double from = ecsAngle(matrix * ecsDirection(values_.startAngle, normal_), image.normal);
  const double to = ecsAngle(matrix * ecsDirection(values_.endAngle, normal_), image.normal);
  values_.startAngle = image.reversed ? to : from;
  values_.endAngle = image.reversed ? from : to;
  values_.center.transformBy(matrix);
  normal_ = image.normal;
  for (double* length : {&values_.radius, &values_.textSize, &values_.characterSpacing, &values_.offsetFromArc,
                         &values_.rightOffset, &values_.leftOffset}) {
    *length *= image.scale;
  }
  wasTransformed_ = true;
  if (!objectId().isNull() && !values_.arc.isNull()) followUpLater(objectId());
  return eOk;
}

void OdDbArcAlignedText::describe(Facts& facts) const {
  facts.append({L"text", values_.text});
  facts.append({L"style", textStyleOf(values_.style).styleName});
  facts.append({L"height", kvdbRToS(values_.textSize)});
  facts.append({L"center point", pointText(values_.center)});
  facts.append({L"radius", kvdbRToS(values_.radius)});
  facts.append({L"start angle", kvdbAngToS(values_.startAngle)});
  facts.append({L"end angle", kvdbAngToS(values_.endAngle)});
}

// ---- Serialisation ----

namespace {
struct Font {
  OdString name;
  bool isFile = false;  // false: a typeface
};

template <class Row>
void storedValues(OdDbArcAlignedText::Values& v, OdGeVector3d& normal, Font& font, const Row& row) {
  using Text = OdDbArcAlignedText;
  row(1, v.text);
  row(2, font.name);
  row(3, v.bigFontFile);
  row(7, v.style, byName<NameOf::kTextStyle>);
  row(10, v.center);
  row(40, v.radius, positive);
  row(41, v.xScale, positive);
  row(42, v.textSize, positive);
  row(43, v.characterSpacing);
  row(44, v.offsetFromArc);
  row(45, v.rightOffset);
  row(46, v.leftOffset);
  row(50, v.startAngle, angle);
  row(51, v.endAngle, angle);
  row(70, v.reversed);
  row(71, v.direction, between(Text::kOutwardFromCenter, Text::kInwardToTheCenter));
  row(72, v.alignment, between(Text::kFit, Text::kCenter));
  row(73, v.position, between(Text::kOnConvexSide, Text::kOnConcaveSide));
  row(74, v.bold);
  row(75, v.italic);
  row(76, v.underlined);
  row(77, v.charset);
  row(78, v.pitchAndFamily);
  row(79, font.isFile);
  row(210, normal, readBy(unitNormal));
  row(330, v.arc);
}
}  // namespace

OdResult OdDbArcAlignedText::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbArcAlignedText");
  Values v = values_;
  v.center = v.center.stored(normal_);
  OdGeVector3d normal = normal_;
  Font font{v.typeface.empty() ? v.fontFile : v.typeface, v.typeface.empty()};
  storedValues(v, normal, font, WriteRow{filer});
  return eOk;
}

OdResult OdDbArcAlignedText::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbArcAlignedText")) return eBadDxfSequence;
  Font font;
  while (int group = filer.nextItem()) storedValues(values_, normal_, font, ReadRow{filer, group});
  values_.center = {values_.center, normal_};
  values_.typeface = font.isFile ? OdString() : font.name;
  values_.fontFile = font.isFile ? font.name : OdString();
  return eOk;
}
