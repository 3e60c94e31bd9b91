#include "annotation/leader.h"

#include "annotation/annotative.h"
#include "annotation/arrowhead.h"
#include "annotation/feature_control_frame.h"
#include "blocks/block_reference.h"
#include "database/database.h"
#include "database/objects_of_class.h"
#include "database/stored_values.h"
#include "entities/facts.h"
#include "entities/mtext.h"
#include "entities/plane_image.h"
#include "entities/polyline.h"
#include "entities/scale_representations.h"
#include "entities/spline.h"
#include "geometry/composite3d.h"
#include "geometry/nurbs3d.h"
#include "geometry/plane.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbLeader, OdDbCurve, L"LEADER")

const AtStart OdDbLeader::registered_([] {
  makeAnnotative(desc());
  addDefaultContents(completeLinks);
});

// ---- Vertices ----

static bool isSameInPlane(const OdGePoint3d& a, const OdGePoint3d& b, const OdGeVector3d& normal) {
  const OdGeVector3d offset = b - a;
  return (offset - normal * offset.dotProduct(normal)).isZeroLength();
}

OdResult OdDbLeader::appendVertex(const OdGePoint3d& point) {
  if (!vertices_.empty() && isSameInPlane(vertices_.back(), point, normal_)) return eInvalidInput;
  assertWriteEnabled();
  vertices_.push_back(point);
  return eOk;
}

OdResult OdDbLeader::setVertexAt(int index, const OdGePoint3d& point) {
  if (index < 0 || index >= numVertices()) return eInvalidIndex;
  assertWriteEnabled();
  vertices_[size_t(index)] = point;
  return eOk;
}

OdResult OdDbLeader::removeLastVertex() {
  if (vertices_.empty()) return eInvalidIndex;
  assertWriteEnabled();
  vertices_.pop_back();
  return eOk;
}

OdGePoint3d OdDbLeader::vertexAt(int index) const {
  return index >= 0 && index < numVertices() ? vertices_[size_t(index)] : OdGePoint3d();
}

OdResult OdDbLeader::setPlane(const OdGePlane& plane) {
  OdGePoint3d origin;
  OdGeVector3d x, y;
  plane.get(origin, x, y);
  assertWriteEnabled();
  normal_ = plane.normal();
  horizontal_ = x.normal();
  return eOk;
}
OdResult OdDbLeader::setNormal(const OdGeVector3d& normal) {
  assertWriteEnabled();
  return unitNormal(normal, normal_) ? eOk : eInvalidInput;
}

// ---- Annotation ----

OdResult OdDbLeader::attachAnnotation(OdDbObjectId id) {
  assertWriteEnabled();
  if (auto old = open<OdDbEntity>(annotation_, OdDb::kForWrite, kOpenOnLockedLayer)) {
    old->removePersistentReactor(objectId());
  }
  annotation_ = {};
  type_ = kNoAnnotation;
  hasHook_ = false;
  if (!id) return eOk;
  auto annotation = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  if (!annotation) return annotation.status();
  annotation_ = id;
  // For a block, the leader ends at the same position relative to it as when it was attached.
  if (const auto* block = castTo<OdDbBlockReference>(annotation.get())) blockOffset_ = lastVertex() - block->position();
  type_ = castTo<OdDbMText>(annotation.get())            ? kMText
          : castTo<OdDbBlockReference>(annotation.get()) ? kBlock
                                                         : kTolerance;
  if (objectId()) annotation->addPersistentReactor(objectId());
  return eOk;
}

// The offset is rotated with the text.
OdGeVector3d OdDbLeader::offsetAlong(const OdGeVector3d& x, const OdGeVector3d& y) const {
  return x * offset_.dotProduct(horizontal_) + y * offset_.dotProduct(normal_.crossProduct(horizontal_));
}

// Moves the end of the leader to the nearer side of the annotation, including the gap. offset_ is relative to the
// annotation's attachment point.
OdResult OdDbLeader::evaluateLeader() {
  auto annotation = open<OdDbEntity>(annotation_);
  if (!annotation || numVertices() < 2) return eNotApplicable;
  if (const auto* block = castTo<OdDbBlockReference>(annotation.get())) {
    assertWriteEnabled();
    vertices_.back() = block->position() + blockOffset_;
    hasHook_ = false;
    return eOk;
  }
  OdGePoint3d corner;  // top left corner
  OdGeVector3d x = horizontal_, y = normal_.crossProduct(x);
  double width = 0, height = 0;
  const auto* text = castTo<OdDbMText>(annotation.get());
  if (text) {
    OdGePoint3dArray corners;  // top left, top right, bottom left, bottom right
    text->getBoundingPoints(corners);
    x = text->direction();
    y = text->normal().crossProduct(x);
    corner = corners[0];
    width = text->actualWidth();
    height = text->actualHeight();
  } else if (const auto* tolerance = castTo<OdDbFcf>(annotation.get())) {
    x = tolerance->direction();
    y = tolerance->normal().crossProduct(x);
    corner = tolerance->location();
    width = tolerance->width();
  } else {
    return eInvalidInput;
  }
  assertWriteEnabled();
  const double gap = text ? std::abs(dimgap()) * scale() : 0;
  const OdGePoint3d before = vertices_[vertices_.size() - 2];
  const bool comesFromLeft = (before - corner).dotProduct(x) <= width / 2;
  const bool isUnderlined = text && dimtad() != 0;
  double up = -height / 2;
  if (text && text->attachment() <= OdDbMText::kTopRight) up = 0;
  if (text && text->attachment() >= OdDbMText::kBottomLeft) up = -height;
  if (isUnderlined) up = -height - gap;
  offset_ = offsetAlong(x, y);
  const OdGePoint3d end = corner + x * (comesFromLeft ? -gap : width + gap) + y * up + offset_;
  vertices_.back() = end;
  horizontal_ = x;
  textHeight_ = height;
  textWidth_ = width;
  hookIsCodirectional_ = comesFromLeft;
  const OdGeVector3d offset = end - before;
  const double slope = std::atan2(std::abs(offset.dotProduct(y)), std::abs(offset.dotProduct(x)));
  hasHook_ = slope > 15 * OdaPI / 180;
  return eOk;
}

void OdDbLeader::modified(const OdDbObject* notifier) {
  DimensionStyled::modified(notifier);
  if (notifier->objectId() != annotation_) return;
  hasToFollow_ = true;
  followUpLater(objectId());
}

void OdDbLeader::subAppended() {
  DimensionStyled::subAppended();
  if (!annotation_ || isBeingRead_) return;
  hasToFollow_ = true;
  followUpLater(objectId());
}

// Some programs don't register the leader as a reactor of its annotation.
void OdDbLeader::completeLinks(OdDbDatabase* database) {
  for (OdDbObjectId id : objectsOfClass(*database, desc())) {
    if (!open<OdDbLeader>(id)->isBeingRead_) continue;
    auto leader = open<OdDbLeader>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    leader->isBeingRead_ = false;
    auto annotation = open<OdDbEntity>(leader->annotation_, OdDb::kForWrite, kOpenOnLockedLayer);
    if (annotation) annotation->addPersistentReactor(id);
    if (leader->textWidth_) continue;
    const auto* text = castTo<OdDbMText>(annotation.get());
    leader->textHeight_ = text ? text->actualHeight() : 1;
    leader->textWidth_ = text ? text->actualWidth() : 1;
  }
}

// After mirroring or scaling: attaches the text to the end of the leader as before, extending away from the leader.
void OdDbLeader::hangText() {
  const OdGePoint3d end = lastVertex();
  if (evaluateLeader()) return;
  const auto text = open<OdDbMText>(annotation_, OdDb::kForWrite, kOpenOnLockedLayer);
  if (!text) return;
  const int column = (text->attachment() - OdDbMText::kTopLeft) % 3, outward = hookIsCodirectional_ ? 0 : 2;
  const int turn = column == 1 ? 0 : outward - column;
  const OdGeVector3d back = (end - lastVertex()) / text->textHeight();
  changeAtAllScales(*text, [&](OdDbEntity& look) {
    auto& note = static_cast<OdDbMText&>(look);
    note.setLocation(note.location() + back * note.textHeight() + note.direction() * (note.actualWidth() * turn / 2));
    return note.setAttachment(OdDbMText::AttachmentPoint(note.attachment() + turn)) == eOk;
  });
}

// A copy of a leader without its annotation still refers to it, but isn't registered there, so it is detached.
void OdDbLeader::followUp() {
  auto annotation = open<OdDbEntity>(annotation_);
  if (annotation && annotation->hasPersistentReactor(objectId()) && annotation->ownerId() == ownerId()) {
    annotation.close();
    const bool isMovedAlone = !std::exchange(hasToFollow_, false);
    const OdGePoint3d end = lastVertex();
    if (std::exchange(hasToHangText_, false) && !isMovedAlone) hangText();
    if (evaluateLeader() || !isMovedAlone) return;
    const OdGeVector3d moved = end - lastVertex();  // the user has moved it, so it stays there
    offset_ += moved;
    blockOffset_ += moved;
    evaluateLeader();
  } else {
    assertWriteEnabled();
    annotation_ = {};
    type_ = kNoAnnotation;
  }
}

// ---- The line ----

OdGePoint3dArray OdDbLeader::fullPath() const {
  OdGePoint3dArray points;
  points.insert(points.end(), vertices_.begin(), vertices_.end());
  const double underline = shownType() == kMText && dimtad() ? textWidth_ + std::abs(dimgap()) * scale() : 0;
  if (points.size() < 2 || (!hasHook_ && !underline)) return points;
  const OdGePoint3d end = points.last();
  const OdGeVector3d towardsText = horizontal_ * (hookIsCodirectional_ ? 1 : -1);
  const OdGeVector3d last = end - points[points.size() - 2];
  const double hook = dimasz() * scale();
  const bool isSteep = std::abs(last.normal().dotProduct(horizontal_)) < std::cos(15 * OdaPI / 180);
  if (hasHook_ && shownType() != kNoAnnotation && isSteep && last.length() > hook)
    points.insert(points.end() - 1, end - towardsText * hook);
  if (underline > 0) points.append(end + towardsText * underline);
  return points;
}

std::unique_ptr<OdGeCurve3d> OdDbLeader::getGeCurve() const {
  const OdGePoint3dArray points = fullPath();
  if (points.size() < 2) return nullptr;
  if (isSplined_ && points.size() > 2)
    return std::make_unique<OdGeNurbCurve3d>(points, OdGeVector3d(), OdGeVector3d(), false, false);
  OdArray<OdGeCurve3dPtr> pieces;
  for (size_t i = 1; i < points.size(); ++i) pieces.append(std::make_unique<OdGeLineSeg3d>(points[i - 1], points[i]));
  return std::make_unique<OdGeCompositeCurve3d>(std::move(pieces));
}

OdDbCurve::Range OdDbLeader::range() const {
  const auto curve = getGeCurve();
  if (!curve) return {};
  const OdGeInterval interval = curve->getInterval();
  return {interval.lowerBound(), interval.upperBound()};
}
OdGePoint3d OdDbLeader::pointAt(double param) const {
  const auto curve = getGeCurve();
  return curve ? curve->evalPoint(param) : OdGePoint3d();
}
OdGeVector3d OdDbLeader::derivativeAt(double param, int order) const {
  const auto curve = getGeCurve();
  OdGeVector3d derivatives[2];
  if (curve) curve->evaluate(param, order, derivatives);
  return derivatives[order - 1];
}
std::unique_ptr<OdDbCurve> OdDbLeader::piece(double from, double to) const {
  const auto curve = getGeCurve();
  const auto part = curve ? curve->trimmed(from, to) : nullptr;
  return part ? fromGeCurve(*part, normal_) : nullptr;
}

OdResult OdDbLeader::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  plane.set(firstVertex(), normal_);
  planarity = OdDb::kPlanar;
  return eOk;
}

// ---- Parts ----

OdDbEntityArray OdDbLeader::parts() const {
  OdDbEntityArray parts;
  OdGePoint3dArray points = fullPath();
  if (points.size() < 2) return parts;
  EntityProperties look = properties();
  if (!dimclrd().isByBlock()) look.color = dimclrd().entityColor();
  if (dimlwd() != OdDb::kLnWtByBlock) look.lineWeight = int16_t(dimlwd());
  const auto add = [&](std::unique_ptr<OdDbEntity> part) {
    part->setProperties(look);
    parts.append(std::move(part));
  };

  // No arrowhead if the first segment is too short.
  const OdGePoint3d tip = points[0];
  OdGeVector3d pointing = tip - points[1];
  double size = arrowSize();
  if (pointing.length() < size * 2) size = 0;
  if (isSplined_) pointing = -derivativeAt(range().start, 1);
  pointing.normalize();
  if (size > 0) {
    for (auto& shape : arrowheadParts(tip, pointing, normal_, size, dimldrblk())) add(std::move(shape));
    if (!isSplined_) points[0] = tip - pointing * size;
  }
  if (isSplined_ && points.size() > 2) {
    add(std::make_unique<OdDbSpline>(static_cast<const OdGeNurbCurve3d&>(*getGeCurve())));
    return parts;
  }
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(normal_);
  auto line = std::make_unique<OdDbPolyline>();
  for (const OdGePoint3d& point : points) line->addVertexAt(line->numVerts(), (toPlane * point).convert2d());
  line->setNormal(normal_);
  line->setElevation((toPlane * tip).z);
  add(std::move(line));
  return parts;
}

OdResult OdDbLeader::subExplode(OdDbEntityArray& pieces) const {
  OdDbEntityArray own = parts();
  if (own.isEmpty()) return eInvalidInput;
  for (auto& part : own) pieces.append(std::move(part));
  return eOk;
}

bool OdDbLeader::subWorldDraw(OdGiWorldDraw* draw) const {
  for (const auto& part : parts()) draw->geometry().draw(part.get());
  return true;
}

OdResult OdDbLeader::getGeomExtents(OdGeExtents3d& extents) const {
  OdGeExtents3d all;
  for (const auto& part : parts()) part->getGeomExtents(all);
  if (!all.isValid()) return eInvalidInput;
  extents.addExt(all);
  return eOk;
}

OdResult OdDbLeader::getGripPoints(OdGePoint3dArray& points) const {
  points.insert(points.end(), vertices_.begin(), vertices_.end());
  return eOk;
}
OdResult OdDbLeader::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  assertWriteEnabled();
  for (int index : indices) {
    if (index >= 0 && index < numVertices()) vertices_[size_t(index)] += offset;
  }
  if (annotation_ && objectId() && indices.contains(numVertices() - 1)) followUpLater(objectId());
  return eOk;
}

void OdDbLeader::scaleOffset(double factor) {
  offset_ *= factor;
  if (annotation_.objectClass() != OdDbMText::desc()) return;
  const double more = std::abs(dimgap()) * scale() * (factor - 1);  // the gap from the style isn't scaled
  offset_ += horizontal_ * (hookIsCodirectional_ ? -more : more);
  if (dimtad() != 0) offset_ -= normal_.crossProduct(horizontal_) * more;
}

void OdDbLeader::textResized(double factor) {
  assertWriteEnabled();
  scaleOffset(factor);
  hasToHangText_ = true;
}

OdResult OdDbLeader::subTransformBy(const OdGeMatrix3d& matrix) {
  const PlaneImage image = imageOfWrittenPlane(matrix, normal_);
  if (image.isDegenerate()) return eCannotScaleNonUniformly;
  if (image.reversed) hasToHangText_ = !hasToHangText_;
  for (OdGePoint3d& vertex : vertices_) vertex.transformBy(matrix);
  const OdGeVector3d now = (matrix * horizontal_).normal();
  // Mirrored text keeps its reading direction.
  const bool isTurned = image.reversed && now.dotProduct(horizontal_) < 0;
  if (isTurned) hookIsCodirectional_ = !hookIsCodirectional_;
  offset_ = offsetAlong(now, image.normal.crossProduct(isTurned ? -now : now));
  blockOffset_.transformBy(matrix);
  horizontal_ = isTurned ? -now : now;
  normal_ = image.normal;
  scaleOffset(image.scale);
  if (annotation_ && objectId()) followUpLater(objectId());
  return eOk;
}

void OdDbLeader::describe(Facts& facts) const {
  for (const OdGePoint3d& vertex : vertices_) facts.append({L"at point", pointText(vertex)});
}

// ---- Serialisation ----

template <class Self, class Row>
void OdDbLeader::storedValues(Self& s, const Row& row) {
  row(
      3, s, &OdDbLeader::dimensionStyle, [](OdDbLeader& s, OdDbObjectId id) { s.overrides_.style = id; },
      byName<NameOf::kDimStyle>);
  row(71, s.hasArrow_);
  row(72, s.isSplined_);
  row(
      73, s, &OdDbLeader::shownType, [](OdDbLeader& s, AnnotationType type) { s.type_ = type; },
      between(kMText, kNoAnnotation));
  row(74, s.hookIsCodirectional_);
  row(75, s.hasHook_);
  row(40, s.textHeight_);
  row(41, s.textWidth_);
  row.derived(76, int(s.vertices_.size()));
  row(10, s.vertices_);
  row(77, s.byBlockColor_);
  row(340, s.annotation_, unlessErased);
  row(210, s.normal_, readBy(unitNormal));
  row(211, s.horizontal_, readBy(unitNormal));
  row(212, s.blockOffset_);
  row(213, s.offset_);
}

OdResult OdDbLeader::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbEntity::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbLeader");
  storedValues(*this, WriteRow{filer});
  overrides_.writeReferences(filer);
  return eOk;
}

OdResult OdDbLeader::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbEntity::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbLeader")) return eBadDxfSequence;
  vertices_.clear();
  hasHook_ = hookIsCodirectional_ = true;
  textHeight_ = textWidth_ = 0;  // .dwg files since 2010 don't store them: completeLinks measures the text
  isBeingRead_ = filer.filerType() == OdDb::kFileFiler || filer.filerType() == OdDb::kDxfFileFiler;
  while (int group = filer.nextItem()) storedValues(*this, ReadRow{filer, group});
  return eOk;
}
