#include "annotation/scale_representations.h"

#include "annotation/angular_dimension.h"
#include "annotation/feature_control_frame.h"
#include "annotation/hatch.h"
#include "annotation/leader.h"
#include "annotation/linear_dimension.h"
#include "annotation/multileader.h"
#include "annotation/ordinate_dimension.h"
#include "annotation/radial_dimension.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "database/current_ucs.h"
#include "database/entity_lists.h"
#include "database/filer.h"
#include "geometry/tolerances.h"

ODRX_DEFINE_ABSTRACT(OdDbAnnotScaleObjectContextData, OdDbObject)

// Defines a class for each type of entity. They only differ in their names.
#define SCALE_LOOK(Class, dxfName)                             \
  class Class final : public OdDbAnnotScaleObjectContextData { \
    ODRX_CLASS(Class, OdDbAnnotScaleObjectContextData)         \
  };                                                           \
  ODRX_DEFINE(Class, OdDbAnnotScaleObjectContextData, dxfName)

SCALE_LOOK(OdDbTextObjectContextData, L"ACDB_TEXTOBJECTCONTEXTDATA_CLASS")
SCALE_LOOK(OdDbMTextAttributeObjectContextData, L"ACDB_MTEXTATTRIBUTEOBJECTCONTEXTDATA_CLASS")
SCALE_LOOK(OdDbMTextObjectContextData, L"ACDB_MTEXTOBJECTCONTEXTDATA_CLASS")
SCALE_LOOK(OdDbBlkRefObjectContextData, L"ACDB_BLKREFOBJECTCONTEXTDATA_CLASS")
SCALE_LOOK(OdDbLeaderObjectContextData, L"ACDB_LEADEROBJECTCONTEXTDATA_CLASS")
SCALE_LOOK(OdDbMLeaderObjectContextData, L"ACDB_MLEADEROBJECTCONTEXTDATA_CLASS")
SCALE_LOOK(OdDbFcfObjectContextData, L"ACDB_FCFOBJECTCONTEXTDATA_CLASS")
SCALE_LOOK(OdDbHatchScaleContextData, L"ACDB_HATCHSCALECONTEXTDATA_CLASS")
SCALE_LOOK(OdDbAlignedDimensionObjectContextData, L"ACDB_ALDIMOBJECTCONTEXTDATA_CLASS")
SCALE_LOOK(OdDbAngularDimensionObjectContextData, L"ACDB_ANGDIMOBJECTCONTEXTDATA_CLASS")
SCALE_LOOK(OdDbRadialDimensionObjectContextData, L"ACDB_RADIMOBJECTCONTEXTDATA_CLASS")
SCALE_LOOK(OdDbDiametricDimensionObjectContextData, L"ACDB_DMDIMOBJECTCONTEXTDATA_CLASS")
SCALE_LOOK(OdDbOrdinateDimensionObjectContextData, L"ACDB_ORDDIMOBJECTCONTEXTDATA_CLASS")
SCALE_LOOK(OdDbRadialDimensionLargeObjectContextData, L"ACDB_RADIMLRGOBJECTCONTEXTDATA_CLASS")

// ---- Serialisation ----

// The text of a multileader is the same at all scales. It is only stored here for other programs, so that
// no outdated text remains.
static void takeContents(const OdDbMLeader& leader, OdResBufList& look, OdDbDxfFiler& filer) {
  constexpr int contents = 304;  // the following leader lines begin with the same group number
  const auto text = std::ranges::find(look, contents, &OdResBuf::type);
  if (text == look.end() || text->text() == L"LEADER_LINE{") return;
  const OdString said = leader.contents();
  const bool isTold = !filer.refersToShared() && filer.hasRoomToRepeat(&leader, said.size());
  text->value = isTold ? said : OdString();
}
// Other programs also need the pattern lines of a hatch in each representation. Existing ones are kept.
static void takeLines(const OdDbHatch& hatch, OdResBufList& look, OdDbDxfFiler& filer) {
  const auto count = std::ranges::find(look, 78, &OdResBuf::type);
  if (filer.refersToShared() || count == look.end() || count->integer()) return;
  if (!filer.hasRoomToRepeat(hatch.sharedPattern(), hatch.patternSize())) return;
  OdDbHatch shown(hatch);
  applyScaleRepresentation(shown, look);
  OdResBufList lines;
  for (int i = 0; i < shown.numPatternDefinitions(); ++i) {
    double angle, baseX, baseY, offsetX, offsetY;
    OdGeDoubleArray dashes;
    shown.getPatternDefinitionAt(i, angle, baseX, baseY, offsetX, offsetY, dashes);
    lines.insert(lines.end(), {{53, angle * 180 / OdaPI}, {43, baseX}, {44, baseY}, {45, offsetX}, {46, offsetY}});
    lines.push_back({79, int(dashes.size())});
    for (double dash : dashes) lines.push_back({49, dash});
  }
  count->value = int64_t(shown.numPatternDefinitions());
  look.insert(count + 1, lines.begin(), lines.end());
}

OdResult OdDbAnnotScaleObjectContextData::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbObject::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbObjectContextData");
  filer.wrInt16(70, filer.dwgVersion() >= OdDb::k2010 ? 4 : 3);
  filer.wrBool(290, isDefault_);
  filer.wrSubclassMarker(L"AcDbAnnotScaleObjectContextData");
  filer.wrObjectId(340, scale_);
  // From the dictionary of scales through two others to the entity.
  OdDbObjectId id = ownerId();
  for (int i = 0; i < 3 && id; ++i) {
    const auto holder = open<OdDbObject>(id, OdDb::kForRead, kOpenErased);
    id = holder ? holder->ownerId() : OdDbObjectId();
  }
  const auto entity = open<OdDbEntity>(id, OdDb::kForRead, kOpenErased);
  OdResBufList look = entity && isDefault_ ? scaleRepresentation(*entity) : look_;
  if (const auto* leader = castTo<OdDbMLeader>(entity.get())) takeContents(*leader, look, filer);
  if (const auto* hatch = castTo<OdDbHatch>(entity.get())) takeLines(*hatch, look, filer);
  filer.wrResBufs(look);
  return eOk;
}

OdResult OdDbAnnotScaleObjectContextData::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbObject::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbObjectContextData")) return eBadDxfSequence;
  while (int group = filer.nextItem()) {
    if (group == 70) filer.rdInt16();
    if (group == 290) isDefault_ = filer.rdBool();
  }
  if (!filer.atSubclassData(L"AcDbAnnotScaleObjectContextData")) return eBadDxfSequence;
  look_.clear();
  bool hasScale = false;
  while (int group = filer.nextItemOfAnyClass()) {
    if (group == 340 && !std::exchange(hasScale, true)) {
      scale_ = filer.rdObjectId();
    } else {
      filer.rdResBufs(look_);
    }
  }
  return eOk;
}

// ---- Representations ----

namespace {

// Access to the groups of a representation by number. 2D points consist of two groups.
class Look {
 public:
  explicit Look(const OdResBufList& groups) : groups_(groups) {}
  bool has(int group) const { return find(group); }
  double real(int group, double otherwise) const { return find(group) ? find(group)->real(otherwise) : otherwise; }
  int integer(int group, int otherwise) const { return find(group) ? int(find(group)->integer(otherwise)) : otherwise; }
  double angle(int group, double otherwise) const {  // stored in degrees
    return find(group) ? find(group)->real() * OdaPI / 180 : otherwise;
  }
  // Ignores positions so far away that precision would be lost, also for dependent attributes and hatches.
  OdGePoint3d point(int group, const OdGePoint3d& otherwise) const {
    const OdResBuf* item = find(group);
    return !item || !hasRoomAt(pointAt(item)) ? otherwise : pointAt(item);
  }
  OdGeVector3d vector(int group, const OdGeVector3d& otherwise) const {
    return point(group, otherwise.asPoint()).asVector();
  }
  std::vector<OdGePoint3d> points(int group) const {
    std::vector<OdGePoint3d> all;
    for (const OdResBuf& item : groups_) {
      if (item.type == group) all.push_back(pointAt(&item));
    }
    return all;
  }

 private:
  const OdResBuf* find(int group) const {
    const auto at = std::ranges::find(groups_, group, &OdResBuf::type);
    return at == groups_.end() ? nullptr : &*at;
  }
  OdGePoint3d pointAt(const OdResBuf* item) const {
    if (std::holds_alternative<OdGePoint3d>(item->value)) return item->point();
    const bool hasY = item + 1 < groups_.data() + groups_.size() && item[1].type == item->type + 10;
    return {item->real(), hasY ? item[1].real() : 0, 0};
  }

  const OdResBufList& groups_;
};

double degrees(double radians) { return radians * 180 / OdaPI; }
OdResBuf group(int number, const OdGePoint3d& point) { return OdResBuf(number, OdResBuf::Value(point)); }
OdResBuf group(int number, const OdGeVector3d& vector) { return group(number, vector.asPoint()); }
void addFlat(OdResBufList& look, int number, const OdGePoint3d& point) {
  look.push_back({number, point.x});
  look.push_back({number + 10, point.y});
}

OdResBufList textLook(const OdDbEntity& entity) {
  const auto& text = static_cast<const OdDbText&>(entity);
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(text.normal());
  OdResBufList look{{70, int(text.horizontalMode())}, {50, degrees(text.rotation())}};
  addFlat(look, 10, toPlane * text.position());
  addFlat(look, 11, text.isDefaultAlignment() ? OdGePoint3d() : toPlane * text.alignmentPoint());
  return look;
}
void setTextLook(OdDbEntity& entity, const Look& look) {
  auto& text = static_cast<OdDbText&>(entity);
  const OdGeMatrix3d toWorld = OdGeMatrix3d::planeToWorld(text.normal());
  const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(text.normal());
  const OdGePoint3d place = toPlane * text.position(), aligned = toPlane * text.alignmentPoint();
  const OdGePoint3d newPlace = look.point(10, place), newAligned = look.point(11, aligned);
  text.setHorizontalMode(OdDbText::HorizontalMode(std::clamp(look.integer(70, text.horizontalMode()), 0, 5)));
  text.setRotation(look.angle(50, text.rotation()));
  text.setPosition(toWorld * OdGePoint3d(newPlace.x, newPlace.y, place.z));
  if (!text.isDefaultAlignment()) text.setAlignmentPoint(toWorld * OdGePoint3d(newAligned.x, newAligned.y, place.z));
}

OdResBufList attributeLook(const OdDbEntity& entity) {
  OdResBufList look = textLook(entity);
  look.push_back({290, 0});
  return look;
}

OdResBufList mtextLook(const OdDbEntity& entity) {
  const auto& text = static_cast<const OdDbMText&>(entity);
  const int columns = text.storedColumnType();
  bool automatic = false;
  text.getColumnAutoHeight(automatic);
  OdResBufList look{
      {70, int(text.attachment())}, group(10, text.direction()), group(11, text.location()), {40, text.width()},
      {41, text.height()},          {42, text.actualWidth()},    {43, text.actualHeight()},  {71, columns}};
  if (columns) {
    const OdDbMText::Columns c = text.storedColumns();
    look.insert(look.end(), {{72, c.count}, {44, c.width}, {45, c.gutter}, {73, automatic}, {74, c.reversed}});
    if (columns == OdDbMText::kDynamicColumns && !automatic) {
      for (double height : c.heights) look.push_back({46, height});
    }
  }
  return look;
}
void setMTextLook(OdDbEntity& entity, const Look& look) {
  auto& text = static_cast<OdDbMText&>(entity);
  text.setAttachment(OdDbMText::AttachmentPoint(std::clamp(look.integer(70, text.attachment()), 1, 9)));
  text.setDirection(look.vector(10, text.direction()));
  text.setLocation(look.point(11, text.location()));
  text.setWidth(look.real(40, text.width()));
  text.setHeight(look.real(41, text.height()));
  if (!look.integer(71, 0)) return;
  OdDbMText::Columns columns = text.columns();
  columns.width = look.real(44, columns.width);
  columns.gutter = look.real(45, columns.gutter);
  text.setColumns(columns);
}

OdResBufList toleranceLook(const OdDbEntity& entity) {
  const auto& tolerance = static_cast<const OdDbFcf&>(entity);
  return {group(10, tolerance.location()), group(11, tolerance.direction())};
}
void setToleranceLook(OdDbEntity& entity, const Look& look) {
  auto& tolerance = static_cast<OdDbFcf&>(entity);
  tolerance.setLocation(look.point(10, tolerance.location()));
  tolerance.setOrientation(tolerance.normal(), look.vector(11, tolerance.direction()));
}

OdResBufList hatchLook(const OdDbEntity& entity) {
  const auto& hatch = static_cast<const OdDbHatch&>(entity);
  OdResBufList look{{100, L"AcDbHatchObjectContextData"}, {78, 0}};
  look.insert(look.end(), {{40, hatch.patternScale()}, group(10, hatch.normal()), {90, hatch.numLoops()}});
  for (int i = 0; i < hatch.numLoops(); ++i) look.insert(look.end(), {{90, hatch.loopTypeAt(i)}, {290, 1}});
  return look;
}
void setHatchLook(OdDbEntity& entity, const Look& look) {
  auto& hatch = static_cast<OdDbHatch&>(entity);
  const double scale = look.real(40, hatch.patternScale());
  if (scale > 0 && scale != hatch.patternScale()) hatch.setPatternScale(scale);
}

}  // namespace

struct ScaleRepresentationOf {  // friend of classes whose members aren't accessible otherwise
  static OdResBufList reference(const OdDbEntity& entity) {
    const auto& reference = static_cast<const OdDbBlockReference&>(entity);
    const OdGeScale3d& scale = reference.scaleFactors();
    return {{50, degrees(reference.rotation_)},
            group(10, reference.position_.stored(reference.normal_)),
            {41, scale.sx},
            {42, scale.sy},
            {43, scale.sz}};
  }
  // The size follows from the annotation scales; the stored one is only used to correct rounding errors.
  static void setReference(OdDbEntity& entity, const Look& look) {
    auto& reference = static_cast<OdDbBlockReference&>(entity);
    const OdGeVector3d normal = reference.normal_;
    const PointInPlane place(look.point(10, reference.position_.stored(normal)), normal), before = reference.position_;
    reference.assertWriteEnabled();
    reference.position_ = place;
    const double angle = reference.rotation_;
    if (look.real(50, degrees(angle)) != degrees(angle)) reference.rotation_ = look.angle(50, angle);
    const OdGeScale3d& own = reference.scale_;
    const OdGeScale3d told(look.real(41, own.sx), look.real(42, own.sy), look.real(43, own.sz));
    if (told == own) reference.scale_ = told;
    const OdGeMatrix3d transform =
        OdGeMatrix3d::translation(place - before) * OdGeMatrix3d::rotation(reference.rotation_ - angle, normal, before);
    reference.attributes_.change([&](OdDbEntity& attribute) { attribute.transformBy(transform); });
  }

  static OdResBufList leader(const OdDbEntity& entity) {
    const auto& leader = static_cast<const OdDbLeader&>(entity);
    OdResBufList look{{70, leader.numVertices()}};
    for (const OdGePoint3d& vertex : leader.vertices_) look.push_back(group(10, vertex));
    look.insert(look.end(), {group(11, leader.horizontal_),
                             {290, !leader.annotationObjId().isNull()},
                             group(12, leader.blockOffset_),
                             group(13, leader.offset_)});
    return look;
  }
  static void setLeader(OdDbEntity& entity, const Look& look) {
    auto& leader = static_cast<OdDbLeader&>(entity);
    leader.assertWriteEnabled();
    if (auto vertices = look.points(10); vertices.size() > 1) leader.vertices_ = std::move(vertices);
    leader.blockOffset_ = look.vector(12, leader.blockOffset_);
    leader.offset_ = look.vector(13, leader.offset_);
  }

  static OdResBufList multileader(const OdDbEntity& entity) {
    const auto& leader = static_cast<const OdDbMLeader&>(entity);
    return groupsOf(leader.database(), [&](OdDbDxfFiler& filer) { leader.writeContext(filer); });
  }
  static void setMultileader(OdDbMLeader& leader, const OdResBufList& look) {
    leader.assertWriteEnabled();
    const std::vector<OdDbMLeader::Leader> before = std::exchange(leader.leaders_, {});
    const OdString contents = leader.contents();
    const double height = leader.look_.textHeight, gap = leader.look_.gap;  // paper sizes
    readGroups(leader.database(), look, [&](OdDbDxfFiler& filer) { leader.readContext(filer); });
    leader.text_.setContents(contents);
    leader.look_.textHeight = height;
    leader.look_.gap = gap;
    leader.fitText();
    if (!leader.hasLinesLike(before)) {  // outdated, or the text is on another side of some lines
      leader.leaders_ = before;
      return leader.attachLeaders();
    }
    // Arrowheads of single lines aren't part of the representation.
    for (size_t i = 0; i < before.size(); ++i) {
      for (size_t k = 0; k < before[i].lines.size(); ++k) leader.leaders_[i].lines[k].arrow = before[i].lines[k].arrow;
    }
  }

  // Lists the defining points that may have other positions at another scale.
  struct Kind {
    OdRxClass* (*type)();
    OdRxClass* (*look)();
    std::vector<size_t> points;
  };
  static const Kind& kindOf(const OdDbDimension& dimension) {
    static const Kind kinds[] = {
        {&OdDb2LineAngularDimension::desc, &OdDbAngularDimensionObjectContextData::desc, {4}},
        {&OdDb3PointAngularDimension::desc, &OdDbAngularDimensionObjectContextData::desc, {0}},
        {&OdDbArcDimension::desc, &OdDbAngularDimensionObjectContextData::desc, {0}},
        {&OdDbRadialDimensionLarge::desc, &OdDbRadialDimensionLargeObjectContextData::desc, {1, 2, 3}},
        {&OdDbRadialDimension::desc, &OdDbRadialDimensionObjectContextData::desc, {1}},
        {&OdDbDiametricDimension::desc, &OdDbDiametricDimensionObjectContextData::desc, {1, 0}},
        {&OdDbOrdinateDimension::desc, &OdDbOrdinateDimensionObjectContextData::desc, {0, 2}},
        {&OdDbDimension::desc, &OdDbAlignedDimensionObjectContextData::desc, {0}}};
    return *std::ranges::find_if(kinds, [&](const Kind& kind) { return dimension.isKindOf(kind.type()); });
  }

  static OdResBufList dimension(const OdDbEntity& entity) {
    const auto& dimension = static_cast<const OdDbDimension&>(entity);
    OdResBufList look{{100, L"AcDbDimensionObjectContextData"}, {2, nameOfObject(dimension.block_.id)}, {293, 0}};
    addFlat(look, 10, OdGePoint3d(dimension.inPlane(dimension.textPosition())));
    look.insert(look.end(), {{294, !dimension.isTextPlaced_},
                             {140, dimension.textRotation_},
                             {298, 0},
                             {291, 0},
                             {70, 0},
                             {292, 0},
                             {71, 0},
                             {280, 0},
                             {295, 0},
                             {296, dimension.flipped_[0]},
                             {297, dimension.flipped_[1]}});
    const Kind& kind = kindOf(dimension);
    const bool isLarge = kind.points.size() == 3;
    look.push_back({100, isLarge ? OdString(L"AcDbRadialDimensionObjectContextData") : kind.look()->name()});
    int number = 11;
    for (size_t i : kind.points) {
      if (isLarge && number == 12) look.push_back({100, kind.look()->name()});
      look.push_back(group(number++, *dimension.points()[i]));
    }
    return look;
  }
  static void setDimension(OdDbEntity& entity, const Look& look) {
    auto& dimension = static_cast<OdDbDimension&>(entity);
    const OdGePoint3d text = look.point(10, OdGePoint3d(dimension.inPlane(dimension.textPosition())));
    const OdGePoint3d origin = *dimension.points()[0];
    const auto* round = dynamic_cast<const RoundDimension*>(&dimension);
    const OdGePoint3d center = round ? *round->associationPoint(1) : OdGePoint3d();
    const auto radius = [&] { return round->chordPoint().distanceTo(*round->associationPoint(1)); };
    const double measured = round ? radius() : 0;
    dimension.lookChanges();
    int number = 11;
    for (size_t i : kindOf(dimension).points) {
      OdGePoint3d& point = *dimension.points()[i];
      point = look.point(number++, point);
    }
    // The measured value is independent of the scale: ordinate dimensions keep their origin, radial ones their circle.
    if (auto* ordinate = castTo<OdDbOrdinateDimension>(&dimension)) ordinate->setOrigin(origin);
    if (round && std::abs(radius() - measured) > pointToleranceAt(center)) dimension.followCircle(center, measured);
    dimension.isTextPlaced_ = !look.integer(294, !dimension.isTextPlaced_);
    dimension.textPosition_ = dimension.fromPlane(text.convert2d());
    dimension.textRotation_ = look.real(140, dimension.textRotation_);
    for (int i : {0, 1}) dimension.flipped_[i] = look.integer(296 + i, dimension.flipped_[i]);
    dimension.updateDerivedPoints();
  }
};

namespace {

struct Kind {
  OdRxClass* (*type)();
  OdRxClass* (*look)();  // null: depends on the type of dimension
  OdResBufList (*get)(const OdDbEntity&);
  void (*set)(OdDbEntity&, const Look&);
};
const Kind* kindOf(const OdDbEntity& entity) {
  static const Kind kinds[] = {
      {&OdDbAttribute::desc, &OdDbMTextAttributeObjectContextData::desc, attributeLook, setTextLook},
      {&OdDbAttributeDefinition::desc, &OdDbMTextAttributeObjectContextData::desc, attributeLook, setTextLook},
      {&OdDbText::desc, &OdDbTextObjectContextData::desc, textLook, setTextLook},
      {&OdDbMText::desc, &OdDbMTextObjectContextData::desc, mtextLook, setMTextLook},
      {&OdDbBlockReference::desc, &OdDbBlkRefObjectContextData::desc, ScaleRepresentationOf::reference,
       ScaleRepresentationOf::setReference},
      {&OdDbDimension::desc, nullptr, ScaleRepresentationOf::dimension, ScaleRepresentationOf::setDimension},
      {&OdDbHatch::desc, &OdDbHatchScaleContextData::desc, hatchLook, setHatchLook},
      {&OdDbLeader::desc, &OdDbLeaderObjectContextData::desc, ScaleRepresentationOf::leader,
       ScaleRepresentationOf::setLeader},
      {&OdDbFcf::desc, &OdDbFcfObjectContextData::desc, toleranceLook, setToleranceLook},
      {&OdDbMLeader::desc, &OdDbMLeaderObjectContextData::desc, ScaleRepresentationOf::multileader, nullptr}};
  const auto at = std::ranges::find_if(kinds, [&](const Kind& kind) { return entity.isKindOf(kind.type()); });
  return at == std::end(kinds) ? nullptr : at;
}

}  // namespace

std::unique_ptr<OdDbAnnotScaleObjectContextData> newScaleRepresentation(const OdDbEntity& entity) {
  const Kind* kind = kindOf(entity);
  if (!kind) return nullptr;
  const OdRxClass* type =
      kind->look ? kind->look() : ScaleRepresentationOf::kindOf(static_cast<const OdDbDimension&>(entity)).look();
  std::unique_ptr<OdRxObject> made = type->create();
  return castOwned<OdDbAnnotScaleObjectContextData>(made);
}

bool isSameAtAllScales(const OdDbEntity& entity) {
  const auto* attribute = castTo<OdDbAttribute>(&entity);
  const auto* definition = castTo<OdDbAttributeDefinition>(&entity);
  return attribute ? attribute->isMTextAttribute() : definition && definition->isMTextAttributeDefinition();
}

OdResBufList scaleRepresentation(const OdDbEntity& entity) {
  const Kind* kind = kindOf(entity);
  return kind ? kind->get(entity) : OdResBufList();
}

void applyScaleRepresentation(OdDbEntity& entity, const OdResBufList& look) {
  if (look.empty() || isSameAtAllScales(entity)) return;
  if (auto* leader = castTo<OdDbMLeader>(&entity)) return ScaleRepresentationOf::setMultileader(*leader, look);
  if (const Kind* kind = kindOf(entity)) kind->set(entity, Look(look));
}
