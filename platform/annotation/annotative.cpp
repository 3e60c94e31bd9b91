#include "annotation/annotative.h"

#include <charconv>
#include <unordered_map>

#include "annotation/dimension.h"
#include "annotation/feature_control_frame.h"
#include "annotation/hatch.h"
#include "annotation/leader.h"
#include "annotation/metric_scales.h"
#include "annotation/multileader.h"
#include "annotation/scale_representations.h"
#include "annotation/text_boxes.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "core/at_start.h"
#include "core/units.h"
#include "core/value_format.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/layout.h"
#include "database/objects_of_class.h"
#include "database/reactors.h"
#include "database/styles/dimension_style.h"
#include "database/styles/text_style.h"
#include "database/upcalls.h"
#include "entities/match_properties.h"
#include "entities/mtext.h"
#include "entities/scale_representations.h"
#include "geometry/tolerances.h"
#include "images/block_mask.h"
#include "images/raster_image.h"

ODRX_DEFINE_ABSTRACT(OdDbAnnotativeObjectPE, OdRxObject)
ODRX_DEFINE_ABSTRACT(OdDbPaperOrientationPE, OdRxObject)
ODRX_DEFINE_ABSTRACT(OdDbObjectContextInterface, OdRxObject)

namespace {

constexpr const wchar_t *managerKey = L"AcDbContextDataManager", *scalesKey = L"ACDB_ANNOTATIONSCALES";
constexpr const wchar_t *annotativeData = L"AcadAnnotative", *orientationData = L"AcadAnnoPO";

using ScaleLook = OdDbAnnotScaleObjectContextData;

struct Units {
  double paper = 1, drawing = 1;
};
Units unitsOf(OdDbObjectId scale) {
  const auto record = open<OdDbScale>(scale);
  double factor = 0;
  const bool isSound = record && OdDbAnnotationScale(*record).getScale(factor) == eOk;
  return isSound ? Units{record->paperUnits(), record->drawingUnits()} : Units();
}
// Calculated from the mostly integral units with a single rounding, so that converting back restores the exact size.
double resizing(OdDbObjectId from, OdDbObjectId to) {
  const Units a = unitsOf(from), b = unitsOf(to);
  return a.paper * b.drawing / (a.drawing * b.paper);
}

OdDbObjectId idOf(const OdDbAnnotationScale& scale, const OdDbDatabase* database) {
  if (!scale.uniqueIdentifier().isNull() && scale.uniqueIdentifier().database() == database) {
    return scale.uniqueIdentifier();
  }
  auto known = getAnnotataiveScale(database, scale.getName());
  return known ? known->uniqueIdentifier() : OdDbObjectId();
}

OdDbObjectId currentScale(const OdDbDatabase* database) {
  auto scale = database ? database->cannoscale() : nullptr;
  return scale ? idOf(*scale, database) : OdDbObjectId();
}

// ---- Representations of an entity, one for each of its scales ----

Opened<OdDbDictionary> inner(OdDbObjectId dictionary, const wchar_t* key, bool make) {
  auto outer = open<OdDbDictionary>(dictionary, make ? OdDb::kForWrite : OdDb::kForRead);
  if (!outer) return outer;
  auto found = outer->getAt<OdDbDictionary>(key, make ? OdDb::kForWrite : OdDb::kForRead);
  if (found || !make) return found;
  found = outer->setAt(key, std::make_unique<OdDbDictionary>());
  if (found) found->setTreatElementsAsHard(true);
  return found;
}

Opened<OdDbDictionary> looksOf(const OdDbObject* entity) {
  if (!entity || entity->extensionDictionary().isNull()) return {};
  // Lines that replace a dimension in an older version keep its extension dictionary.
  if (!query<OdDbAnnotativeObjectPE>(entity)) return {};
  const auto manager = inner(entity->extensionDictionary(), managerKey, false);
  return manager ? inner(manager->objectId(), scalesKey, false) : Opened<OdDbDictionary>();
}

struct Scales {
  struct One {
    OdDbObjectId look, scale;
  };
  std::vector<One> all;  // the first is the one that the entity's own data shows

  explicit Scales(const OdDbObject* entity) {
    const auto looks = looksOf(entity);
    if (!looks) return;
    for (const auto& [key, id] : looks->entries()) {
      const auto look = open<ScaleLook>(id);
      if (!look || !look->scale().isResident() || look->scale().isErased() || find(look->scale())) continue;
      all.insert(look->isDefault() ? all.begin() : all.end(), {id, look->scale()});
    }
  }
  const One* find(OdDbObjectId scale) const {
    const auto at = std::ranges::find(all, scale, &One::scale);
    return at == all.end() ? nullptr : &*at;
  }
  OdDbObjectId shown() const { return all.empty() ? OdDbObjectId() : all[0].scale; }
};

// Removes rounding errors: paper sizes usually have few digits, so a value extremely close to such a
// number is replaced by it.
double settled(double size) {
  constexpr int digits = 12;
  constexpr double rounding = 1e-14;
  char text[32];
  const auto [end, error] = std::to_chars(text, std::end(text), size, std::chars_format::general, digits);
  double shorter = size;
  std::from_chars(text, end, shorter);
  return std::abs(shorter - size) <= rounding * std::abs(size) ? shorter : size;
}

void resize(OdDbEntity& entity, double factor, double reverseFactor) {
  const auto resized = [&](double size) { return settled(factor > 1 ? size * factor : size / reverseFactor); };
  if (auto* text = castTo<OdDbText>(&entity)) {
    const double height = resized(text->height()), widthFactor = text->widthFactor();
    text->resizeAnnotation(factor);
    text->setHeight(height);
    text->setWidthFactor(widthFactor);
  } else if (auto* lines = castTo<OdDbMText>(&entity)) {
    const double height = resized(lines->textHeight()), width = resized(lines->width());
    lines->resizeAnnotation(factor);
    lines->setTextHeight(height);
    lines->setWidth(width);
  } else {
    entity.resizeAnnotation(factor);
    auto* settings = dynamic_cast<DimensionSettings*>(&entity);
    if (settings) settings->setDimscale(settled(settings->dimscale()));
  }
}

void changeScale(OdDbEntity& entity, OdDbObjectId from, OdDbObjectId to, const OdResBufList& look) {
  const OnlyThisScale alone;
  if (const double factor = resizing(from, to); factor != 1) resize(entity, factor, resizing(to, from));
  applyScaleRepresentation(entity, look);
  const auto* reference = castTo<OdDbBlockReference>(&entity);
  for (const OdDbAttribute* shown : reference ? reference->attributes() : OdArray<OdDbAttribute*>()) {
    const auto attribute = open<OdDbAttribute>(shown->objectId(), OdDb::kForWrite, kOpenOnLockedLayer);
    if (attribute) attribute->setHeight(settled(attribute->height()));
  }
}

std::unique_ptr<OdDbEntity> copyAt(const OdDbEntity& entity, const Scales& scales, const Scales::One& one,
                                   std::unique_ptr<OdDbEntity> copy = nullptr) {
  if (!copy) copy = cloneOf(entity);
  const auto look = open<ScaleLook>(one.look);
  if (copy && look) changeScale(*copy, scales.shown(), one.scale, look->look());
  return copy;
}

// Clip boundaries are stored in the extension dictionary, which copies lack, so a transformed copy is used, which keeps
// a reference to the clip.
std::unique_ptr<OdDbEntity> copyToShow(const OdDbEntity& entity) {
  std::unique_ptr<OdDbEntity> copy;
  const bool mayBeClipped = castTo<OdDbBlockReference>(&entity);
  return mayBeClipped && entity.getTransformedCopy({}, copy) == eOk ? std::move(copy) : cloneOf(entity);
}

// The representation that results if only the size changes.
OdResBufList resizedLook(const OdDbEntity& entity, OdDbObjectId from, OdDbObjectId to) {
  const std::unique_ptr<OdDbEntity> copy = cloneOf(entity);
  if (!copy) return {};
  changeScale(*copy, from, to, {});
  return scaleRepresentation(*copy);
}

// ---- Changes that affect all representations ----

// Applies the change of the entity from `before` to `now` to another representation.
OdResBufList changedLike(const OdResBufList& look, const OdResBufList& before, const OdResBufList& now) {
  if (look == before) return now;
  OdResBufList changed = look;
  const auto type = &OdResBuf::type;
  if (!std::ranges::equal(look, now, {}, type, type) || !std::ranges::equal(before, now, {}, type, type))
    return changed;
  for (size_t i = 0; i < look.size(); ++i) {
    const bool isSize = look[i].type >= 40 && look[i].type < 50;
    if (before[i] == now[i]) continue;
    if (look[i] == before[i]) {
      changed[i] = now[i];
    } else if (std::holds_alternative<OdGePoint3d>(look[i].value)) {
      changed[i].value = look[i].point() + (now[i].point() - before[i].point());
    } else if (std::holds_alternative<double>(look[i].value)) {
      const double was = before[i].real(), is = now[i].real();
      changed[i].value = isSize && was != 0 ? look[i].real() * (is / was) : look[i].real() + (is - was);
    }
  }
  return changed;
}

bool isSameValue(const OdResBuf& a, const OdResBuf& b) {  // tolerates rounding errors
  const auto *one = std::get_if<double>(&a.value), *other = std::get_if<double>(&b.value);
  if (one && other) return std::abs(*one - *other) <= pointToleranceAt({*one, 0, 0});
  return a == b || (std::holds_alternative<OdGePoint3d>(a.value) && isSamePlace(a.point(), b.point()));
}

// Where a multileader is at another scale, its lines may come from other sides than at the current one.
OdResBufList changedLike(const OdDbMLeader& own, const OdDbMLeader& before, const OdDbMLeader& now, OdDbObjectId from,
                         OdDbObjectId to) {
  const std::unique_ptr<OdDbEntity> copy = cloneOf(now);
  auto& changed = static_cast<OdDbMLeader&>(*copy);
  if (now.hasLinesLike(before.leaders()) && own.hasLinesLike(before.leaders())) {
    changeScale(changed, from, to,
                changedLike(scaleRepresentation(own), resizedLook(before, from, to), resizedLook(now, from, to)));
    changed.contentResized();
  } else {
    changeScale(changed, from, to, {});
    changed.moveLike(own, before, now);
  }
  return scaleRepresentation(changed);
}

void updateOtherScales(const OdDbEntity& before, const OdDbEntity& now, const Scales& scales) {
  if (std::ranges::equal(scaleRepresentation(before), scaleRepresentation(now), isSameValue)) return;
  const auto *leader = castTo<OdDbMLeader>(&now), *old = castTo<OdDbMLeader>(&before);
  for (size_t i = 1; i < scales.all.size(); ++i) {
    const auto& [id, scale] = scales.all[i];
    const auto look = open<ScaleLook>(id, OdDb::kForWrite);
    if (leader && old) {
      const auto own = copyAt(before, scales, scales.all[i]);
      look->setLook(changedLike(static_cast<const OdDbMLeader&>(*own), *old, *leader, scales.shown(), scale));
    } else {
      look->setLook(changedLike(look->look(), resizedLook(before, scales.shown(), scale),
                                resizedLook(now, scales.shown(), scale)));
    }
  }
}

// Saves the state of entities when they are first changed, and applies the change to their other
// representations when they are closed.
class PendingScaleUpdates final : public OdDbDatabaseReactor {
 public:
  void updateNow(const OdDbEntity& entity) {
    const auto known = before_.find(entity.objectId());
    if (known == before_.end() || !known->second) return;
    const std::unique_ptr<OdDbEntity> before = std::exchange(known->second, cloneOf(entity));
    const OdDbEntity& now = *known->second;
    const Scales scales(&entity);
    if (before->isA() != now.isA() || isSameAtAllScales(*before) != isSameAtAllScales(now))
      return recreateRepresentations(now, scales);
    updateOtherScales(*before, now, scales);
  }
  // A dimension line follows a moved text only when the dimension is closed, which is part of the same change.
  void ignoreChanges(const OdDbEntity& entity) {
    const auto known = before_.find(entity.objectId());
    if (known != before_.end()) known->second = castTo<OdDbDimension>(&entity) ? nullptr : cloneOf(entity);
  }

 private:
  // If an entity was replaced by one of another class, or a multiline text by a single-line one, the saved
  // representations are useless and are recreated.
  static void recreateRepresentations(const OdDbEntity& entity, const Scales& scales) {
    for (const auto& [id, scale] : scales.all) {
      const auto old = open<ScaleLook>(id, OdDb::kForWrite);
      std::unique_ptr<ScaleLook> look = newScaleRepresentation(entity);
      if (!look) {
        old->erase();
        continue;
      }
      look->setScale(scale);
      look->setIsDefault(scale == scales.shown());
      if (scale != scales.shown()) look->setLook(resizedLook(entity, scales.shown(), scale));
      old->handOverTo(std::move(look));
    }
  }
  void objectWillChange(const OdDbDatabase*, const OdDbObject* object) override {
    const auto* entity = castTo<OdDbEntity>(object);
    if (entity && !Scales(entity).all.empty()) before_[entity->objectId()] = cloneOf(*entity);
  }
  void objectModified(const OdDbDatabase*, const OdDbObject* object) override {
    const auto* entity = castTo<OdDbEntity>(object);
    if (entity && !OnlyThisScale::isOn()) updateNow(*entity);
    before_.erase(object->objectId());
  }
  void objectErased(const OdDbDatabase*, const OdDbObject* object, bool) override { before_.erase(object->objectId()); }
  void goodbye(const OdDbDatabase* drawing) override {
    std::erase_if(before_, [&](const auto& one) { return one.first.database() == drawing; });
  }

  std::unordered_map<OdDbObjectId, std::unique_ptr<OdDbEntity>> before_;
};
PendingScaleUpdates& pendingScaleUpdates() {
  static PendingScaleUpdates& all = *new PendingScaleUpdates;  // never destroyed, as it must outlive all drawings
  return all;
}

// Replaces the entity's own data by its representation for this scale.
void show(OdDbEntity& entity, const Scales& scales, OdDbObjectId scale) {
  const Scales::One* next = scales.find(scale);
  if (!next || scale == scales.shown()) return;
  entity.assertWriteEnabled();
  pendingScaleUpdates().updateNow(entity);
  const auto before = open<ScaleLook>(scales.all[0].look, OdDb::kForWrite);
  const auto after = open<ScaleLook>(next->look, OdDb::kForWrite);
  before->setLook(scaleRepresentation(*cloneOf(entity)));
  before->setIsDefault(false);
  changeScale(entity, scales.shown(), scale, after->look());
  after->setIsDefault(true);
  pendingScaleUpdates().ignoreChanges(entity);
}

// ---- Markers in extended data, as used by other programs ----

bool isMarked(const OdDbObject* object, const wchar_t* application) {
  OdResBufList data = object->xData(application);
  int64_t last = 0;
  for (const OdResBuf& item : data) {
    if (item.type == 1070) last = item.integer();
  }
  return last != 0;
}

OdResult setMark(OdDbObject* object, const OdResBufList& data) {
  if (OdDbDatabase* drawing = object->database()) registerApplication(drawing, data[0].text());
  return object->setXData(data);
}

OdResult mark(OdDbObject* object, bool on) {
  return setMark(
      object,
      {{1001, annotativeData}, {1000, L"AnnotativeData"}, {1002, L"{"}, {1070, 1}, {1070, on ? 1 : 0}, {1002, L"}"}});
}

void removeAllScales(OdDbEntity& entity) {
  entity.assertWriteEnabled();
  if (auto* settings = dynamic_cast<DimensionSettings*>(&entity)) settings->setDimscale(settings->dimscale());
  if (entity.xData(annotativeData).size()) setMark(&entity, {{1001, annotativeData}});
  if (const auto dictionary = open<OdDbDictionary>(entity.extensionDictionary(), OdDb::kForWrite))
    dictionary->eraseAt(managerKey);
  entity.releaseExtensionDictionary();
}

// Attributes are scaled and moved with their annotative block reference. With scales of their own,
// that would happen twice.
void takeScalesFromAttributes(const OdDbEntity& entity) {
  const auto* reference = castTo<OdDbBlockReference>(&entity);
  for (const OdDbAttribute* attribute : reference ? reference->attributes() : OdArray<OdDbAttribute*>())
    if (!Scales(attribute).all.empty())
      removeAllScales(*open<OdDbAttribute>(attribute->objectId(), OdDb::kForWrite, kOpenOnLockedLayer));
}

// The note of a leader keeps its distance on paper from the end of the leader, which doesn't move.
void moveTowardsLeader(OdDbEntity& copy, const OdDbEntity& note, double factor) {
  if (castTo<OdDbBlockReference>(&note)) return;
  OdGePoint3dArray place;
  for (OdDbObjectId id : note.persistentReactors()) {
    const auto leader = open<OdDbLeader>(id);
    if (leader && leader->annotationObjId() == note.objectId() && note.getGripPoints(place) == eOk)
      copy.transformBy(OdGeMatrix3d::translation((place[0] - leader->lastVertex()) * (factor - 1)));
  }
}

OdResult addScale(OdDbEntity& entity, OdDbObjectId scale) {
  if (entity.objectId().isNull()) return eNoDatabase;
  const Scales scales(&entity);
  if (scales.find(scale)) return eOk;
  if (castTo<OdDbAttribute>(&entity) && getObjectIdAnnotative(entity.ownerId())) return eNotApplicable;
  pendingScaleUpdates().updateNow(entity);
  std::unique_ptr<ScaleLook> look = newScaleRepresentation(entity);
  if (!look) return eNotApplicable;
  look->setScale(scale);
  look->setIsDefault(scales.all.empty());
  if (!scales.all.empty()) {
    const std::unique_ptr<OdDbEntity> copy = cloneOf(entity);
    changeScale(*copy, scales.shown(), scale, {});
    moveTowardsLeader(*copy, entity, resizing(scales.shown(), scale));
    look->setLook(scaleRepresentation(*copy));
  }
  entity.assertWriteEnabled();
  if (entity.extensionDictionary().isNull()) entity.createExtensionDictionary();
  const auto manager = inner(entity.extensionDictionary(), managerKey, true);
  const auto looks = manager ? inner(manager->objectId(), scalesKey, true) : Opened<OdDbDictionary>();
  if (!looks) return eNoDatabase;
  if (scales.all.empty()) {
    mark(&entity, true);
    takeScalesFromAttributes(entity);
  }
  return looks->setAt(L"*A", std::move(look)).status();
}

}  // namespace

// Sets "match orientation to layout" if the text style has it.
static void followTextStyle(OdDbEntity& entity) {
  const auto* text = castTo<OdDbText>(&entity);
  const auto* lines = castTo<OdDbMText>(&entity);
  const auto style = open<OdDbObject>(text ? text->textStyle() : lines ? lines->textStyle() : OdDbObjectId());
  if (style && isMarked(style.get(), orientationData))
    query<OdDbPaperOrientationPE>(&entity)->setPaperOrientation(&entity, true);
}

bool OdDbAnnotativeObjectPE::annotative(const OdDbObject* object) const {
  if (!object) return false;
  return castTo<OdDbEntity>(object) ? !Scales(object).all.empty() : isMarked(object, annotativeData);
}

OdResult OdDbAnnotativeObjectPE::setAnnotative(OdDbObject* object, bool on) {
  if (!object) return eInvalidInput;
  auto* entity = castTo<OdDbEntity>(object);
  if (!entity) return mark(object, on);
  if (annotative(object) == on) return eOk;
  if (!on) {
    removeAllScales(*entity);
    return eOk;
  }
  const auto scale = object->database() ? scaleOfNewObjects(*object->database()) : nullptr;
  const OdResult result = scale ? addScale(*entity, scale->uniqueIdentifier()) : eNoDatabase;
  if (result) return result;
  followTextStyle(*entity);
  if (auto* settings = dynamic_cast<DimensionSettings*>(entity))
    settings->setDimscale(modelPerPaper(*object->database()));
  return eOk;
}

OdResult OdDbAnnotativeObjectPE::resetScaleDependentProperties(OdDbObject* object) {
  auto* entity = castTo<OdDbEntity>(object);
  if (!entity) return eInvalidInput;
  const Scales scales(entity);
  if (scales.all.size() < 2) return eOk;
  entity->assertWriteEnabled();
  for (const auto& [look, scale] : scales.all) {
    if (scale == scales.shown()) continue;
    open<ScaleLook>(look, OdDb::kForWrite)->setLook(resizedLook(*entity, scales.shown(), scale));
  }
  pendingScaleUpdates().ignoreChanges(*entity);
  return eOk;
}

bool OdDbPaperOrientationPE::paperOrientation(const OdDbObject* object) const {
  return object && isMarked(object, orientationData);
}

OdResult OdDbPaperOrientationPE::setPaperOrientation(OdDbObject* object, bool on) {
  if (!object) return eInvalidInput;
  if (paperOrientation(object) == on) return eOk;
  OdResBufList data{{1001, orientationData}};
  if (on) data.push_back({1070, 1});
  return setMark(object, data);
}

bool OdDbObjectContextInterface::hasContext(const OdDbObject* object, const OdDbAnnotationScale& scale) const {
  return object && Scales(object).find(idOf(scale, object->database()));
}

OdResult OdDbObjectContextInterface::addContext(OdDbObject* object, const OdDbAnnotationScale& scale) {
  auto* entity = castTo<OdDbEntity>(object);
  if (!entity) return eInvalidInput;
  const OdDbObjectId id = idOf(scale, object->database());
  if (id.isNull()) return eKeyNotFound;
  if (OdResult result = addScale(*entity, id)) return result;
  if (id == currentScale(object->database())) show(*entity, Scales(entity), id);
  return eOk;
}

OdResult OdDbObjectContextInterface::removeContext(OdDbObject* object, const OdDbAnnotationScale& scale) {
  auto* entity = castTo<OdDbEntity>(object);
  if (!entity) return eInvalidInput;
  const Scales scales(entity);
  const Scales::One* one = scales.find(idOf(scale, object->database()));
  if (!one) return eOk;
  if (scales.all.size() == 1) {
    removeAllScales(*entity);
    return eOk;
  }
  if (one->scale == scales.shown()) show(*entity, scales, scales.all[1].scale);
  entity->assertWriteEnabled();
  return open<ScaleLook>(one->look, OdDb::kForWrite)->erase();
}

namespace {

// Sets the style, or its variant for the type of the object, with these values.
OdResult setDimensionStyle(OdDbEntity& object, OdDbObjectId style, const OdDbDimStyleTableRecord* values = nullptr) {
  auto* styled = dynamic_cast<DimensionStyleUser*>(&object);
  const OdDbDatabase* drawing = style.database();
  if (!styled || !drawing) return eNotApplicable;
  const OdDbObjectId own = drawing->getDimstyleChildId(object.isA(), style);
  if (const OdResult result = styled->setDimensionStyle(own)) return result;
  return values ? styled->setDimstyleData(*values) : styled->setDimstyleData(own);
}

void matchDimensionStyle(const OdDbEntity& source, OdDbEntity& target) {
  const auto* model = dynamic_cast<const DimensionStyleUser*>(&source);
  if (!model || source.database() != target.database()) return;
  OdDbDimStyleTableRecord look;
  model->getDimstyleData(look);
  setDimensionStyle(target, model->dimensionStyle(), &look);
}

// Copies the annotative property together with the other properties of texts, dimensions, multileaders and hatches.
class AnnotativeMatch final : public OdDbMatchProperties {
 public:
  void copyProperties(const OdDbEntity* source, OdDbEntity* target, uint32_t flags) const override {
    OdDbMatchProperties::copyProperties(source, target, flags);
    if (!source || !target || source == target) return;
    const uint32_t look = lookOf(*target);
    if (!(flags & look) || lookOf(*source) != look) return;
    const bool on = getObjectAnnotative(source);
    if (getObjectAnnotative(target) != on) query<OdDbAnnotativeObjectPE>(target)->setAnnotative(target, on);
    const OdDbObjectId from = Scales(source).shown(), to = Scales(target).shown();
    if (resizing(from, to) != 1) {  // the size on paper is what counts
      const std::unique_ptr<OdDbEntity> model = cloneOf(*source);
      changeScale(*model, from, to, {});
      OdDbMatchProperties::copyProperties(model.get(), target, look);
    }
    if (look == kDimension) matchDimensionStyle(*source, *target);
  }

 private:
  static uint32_t lookOf(const OdDbEntity& entity) {
    if (castTo<OdDbText>(&entity) || castTo<OdDbMText>(&entity)) return kText;
    if (castTo<OdDbHatch>(&entity)) return kHatch;
    if (castTo<OdDbMLeader>(&entity)) return kMLeader;
    return castTo<OdDbDimension>(&entity) || castTo<OdDbLeader>(&entity) || castTo<OdDbFcf>(&entity)
               ? uint32_t(kDimension)
               : 0;
  }
};

}  // namespace

void makeAnnotative(OdRxClass* type, bool hasPaperOrientation) {
  static AnnotativeMatch match;
  type->addX(OdDbMatchProperties::desc(), &match);
  static OdDbAnnotativeObjectPE annotative;
  static OdDbPaperOrientationPE orientation;
  static OdDbObjectContextInterface contexts;
  type->addX(OdDbAnnotativeObjectPE::desc(), &annotative);
  type->addX(OdDbObjectContextInterface::desc(), &contexts);
  if (hasPaperOrientation) type->addX(OdDbPaperOrientationPE::desc(), &orientation);
}

// Derived classes inherit the extensions.
static const AtStart registered([] {
  for (OdRxClass* type : {OdDbText::desc(), OdDbMText::desc(), OdDbBlockReference::desc(),
                          OdDbTextStyleTableRecord::desc(), OdDbBlockTableRecord::desc()}) {
    makeAnnotative(type, true);
  }
  makeAnnotative(OdDbHatch::desc());
  makeAnnotative(OdDbDimStyleTableRecord::desc());
});

bool getObjectAnnotative(const OdDbObject* object) {
  auto* extension = query<OdDbAnnotativeObjectPE>(object);
  return extension && extension->annotative(object);
}
bool getObjectIdAnnotative(OdDbObjectId id) {
  auto object = open<OdDbObject>(id);
  return object && getObjectAnnotative(object.get());
}

OdResult applyDimensionStyle(OdDbEntity& object, OdDbObjectId style) {
  const bool isAnnotative = getObjectIdAnnotative(style);
  if (auto* extension = query<OdDbAnnotativeObjectPE>(&object)) extension->setAnnotative(&object, isAnnotative);
  return setDimensionStyle(object, style);
}

std::unique_ptr<OdDbAnnotationScale> getObjectCurrentAnnotataiveScale(const OdDbObject* object) {
  if (!object || !castTo<OdDbEntity>(object)) return nullptr;
  const auto scale = open<OdDbScale>(Scales(object).shown());
  return scale ? std::make_unique<OdDbAnnotationScale>(*scale) : nullptr;
}

static double modelPerPaper(const OdDbAnnotationScale* scale) {
  double factor = 1;
  return scale && scale->getScale(factor) == eOk && factor > 0 ? 1 / factor : 1;
}
double modelPerPaper(OdDbDatabase& drawing) { return modelPerPaper(scaleOfNewObjects(drawing).get()); }
double modelPerPaper(const OdDbObject& object) {
  return modelPerPaper(getObjectCurrentAnnotataiveScale(&object).get());
}

std::vector<OdDbAnnotationScale> getObjectAnnotationScales(const OdDbObject* object) {
  if (!object || !castTo<OdDbEntity>(object)) return {};
  const Scales own(object);
  if (own.all.empty()) return {};
  std::vector<OdDbAnnotationScale> scales = getDatabaseScaleList(object->database());
  std::erase_if(scales, [&](const OdDbAnnotationScale& scale) { return !own.find(scale.uniqueIdentifier()); });
  return scales;
}

static OdDbObjectContextCollection* scaleCollection(const OdDbDatabase* database) {
  auto* manager = database ? database->objectContextManager() : nullptr;
  return manager ? manager->contextCollection(ODDB_ANNOTATIONSCALES_COLLECTION) : nullptr;
}
std::unique_ptr<OdDbAnnotationScale> getAnnotataiveScale(const OdDbDatabase* database, const OdString& name) {
  auto* scales = scaleCollection(database);
  return scales ? scales->getContext(name) : nullptr;
}
std::vector<OdDbAnnotationScale> getDatabaseScaleList(const OdDbDatabase* database) {
  auto* scales = scaleCollection(database);
  return scales ? scales->contexts() : std::vector<OdDbAnnotationScale>();
}

bool isScale(const OdDbAnnotationScale& scale, double factor) {
  double own = 0;
  return scale.getScale(own) == eOk && std::abs(own - factor) <= 1e-6 * own;
}

OdString nameOfListedScale(const OdDbDatabase* database, double factor) {
  const bool isFullSize = database && fullSizeFactor(*database) == 1;
  for (const OdDbAnnotationScale& scale : getDatabaseScaleList(database)) {
    if (!isFullSize && scale.getName() == L"1:1") continue;  // one drawing unit on one layout unit
    if (isScale(scale, factor) && !scale.getName().ends_with(suffixOfReferenceScales)) return scale.trueName();
  }
  return {};
}

OdString nameOfScale(const OdDbDatabase* database, double factor) {
  if (const OdString listed = nameOfListedScale(database, factor); !listed.empty()) return listed;
  const auto number = [](double ratio) { return ValueFormat(L"%lu2%pr2%zs8").text(ratio); };
  const double ratio = database ? factor / fullSizeFactor(*database) : factor;
  return ratio <= 1 ? L"1:" + number(1 / ratio) : number(ratio) + L":1";
}

OdDbAnnotationScale listedScale(OdDbDatabase& database, double factor) {
  adaptMetricScales(database);
  if (const auto ofModel = modelScale(database); ofModel && isScale(*ofModel, factor)) return *ofModel;
  for (const OdDbAnnotationScale& scale : getDatabaseScaleList(&database))
    if (isScale(scale, factor)) return scale;
  OdString name = nameOfScale(&database, factor);
  if (getAnnotataiveScale(&database, name)) name += L" " + shortUnitName(database.insunits());
  const double fullSize = fullSizeFactor(database);
  scaleCollection(&database)->addContext({name, fullSize, fullSize / factor});
  return *getAnnotataiveScale(&database, name);
}

OdResult oddbCopyAnnotative(OdDbObject* object, const OdDbObject* source) {
  if (!object || !source) return eInvalidInput;
  auto* contexts = query<OdDbObjectContextInterface>(object);
  if (!contexts) return eNotApplicable;
  for (const auto& [look, id] : Scales(source).all) {
    const auto scale = open<OdDbScale>(id);
    OdResult result = scale ? contexts->addContext(object, OdDbAnnotationScale(*scale)) : eOk;
    if (result) return result;
  }
  return eOk;
}

static OdDbObjectId entityOf(const ScaleLook& look) {
  OdDbObjectId id = look.ownerId();  // owned by the dictionary of representations, which is within two others
  for (int i = 0; i < 3; ++i) {
    const auto dictionary = open<OdDbDictionary>(id);
    id = dictionary ? dictionary->ownerId() : OdDbObjectId();
  }
  return id;
}

// Since version 2018, .dwg files store the columns of an annotative text only in its representations.
static void readColumns(OdDbObjectId id, OdDbObjectId representation) {
  const auto text = open<OdDbMText>(id, OdDb::kForWrite, kOpenOnLockedLayer);
  const auto stored = open<ScaleLook>(representation);
  if (!text || !stored || text->storedColumnType()) return;
  text->assertWriteEnabled();
  readGroups(text->database(), stored->look(), [&](OdDbDxfFiler& filer) { text->readColumns(filer); });
}

// Ensures that each entity has only one default representation and that it matches the entity's own data.
// Programs without support for annotation scales only change the entity; its other representations are updated
// when the drawing is read again.
static void keepOneDefault(OdDbDatabase* database) {
  std::unordered_map<OdDbObjectId, OdDbObjectId> known;
  for (OdDbObjectId id : objectsOfClass(*database, ScaleLook::desc())) {
    auto look = open<ScaleLook>(id);
    const bool isOther = look && look->isDefault() && !known.try_emplace(entityOf(*look), id).second;
    look.close();
    if (isOther) open<ScaleLook>(id, OdDb::kForWrite)->setIsDefault(false);
  }
  for (const auto& [id, look] : known) {
    readColumns(id, look);
    const auto entity = open<OdDbEntity>(id);
    if (!entity) continue;
    takeScalesFromAttributes(*entity);
    const auto stored = open<ScaleLook>(look);  // null: an attribute whose scales its block reference has taken
    if (!stored) continue;
    const auto before = cloneOf(*entity), now = cloneOf(*entity);
    changeScale(*before, {}, {}, stored->look());
    // Unmoved multileaders are unchanged: files may store other attachments for them than in their representation.
    const auto *old = castTo<OdDbMLeader>(before.get()), *leader = castTo<OdDbMLeader>(now.get());
    if (old && leader && leader->isPlacedLike(*old)) continue;
    updateOtherScales(*before, *now, Scales(entity.get()));
  }
}

// A damaged file may contain thousands of representations for the same scale.
static void keepEachOnce(OdDbObjectIdArray& ids) {
  std::ranges::sort(ids, {}, &OdDbObjectId::handle);
  const auto again = std::ranges::unique(ids);
  ids.erase(again.begin(), again.end());
}

void removeScaleFromAll(OdDbDatabase& database, const OdDbAnnotationScale& scale) {
  OdDbObjectIdArray ids;
  for (OdDbObjectId id : objectsOfClass(database, ScaleLook::desc())) {
    const auto look = open<ScaleLook>(id);
    if (look && look->scale() == scale.uniqueIdentifier()) ids.append(entityOf(*look));
  }
  keepEachOnce(ids);
  for (OdDbObjectId id : ids) {
    const auto entity = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (auto* contexts = query<OdDbObjectContextInterface>(entity.get())) contexts->removeContext(entity.get(), scale);
  }
}

void restoreScalesOf(const OdDbEntity& entity) {
  const auto looks = looksOf(&entity);
  auto* scales = looks ? scaleCollection(entity.database()) : nullptr;
  if (!scales) return;
  for (const auto& [key, id] : looks->entries()) {
    const auto look = open<ScaleLook>(id, OdDb::kForWrite);
    const bool isGone = look && look->scale().isErased();
    const auto deleted = open<OdDbScale>(isGone ? look->scale() : OdDbObjectId(), OdDb::kForRead, kOpenErased);
    if (!deleted) continue;
    const OdString name = deleted->scaleName();
    scales->addContext({name, deleted->paperUnits(), deleted->drawingUnits()});  // no effect if the name exists
    if (const auto scale = scales->getContext(name)) look->setScale(scale->uniqueIdentifier());
  }
}

void showModelSpaceAt(OdDbDatabase& database, OdDbObjectId scale) {
  if (scale.isNull()) return;
  OdDbObjectIdArray ids;
  for (OdDbObjectId id : objectsOfClass(database, ScaleLook::desc())) {
    const auto look = open<ScaleLook>(id);
    if (look && look->scale() == scale && !look->isDefault()) ids.append(entityOf(*look));
  }
  keepEachOnce(ids);
  for (OdDbObjectId id : ids) {
    if (const auto entity = open<OdDbEntity>(id); !entity || entity->blockId() != database.getModelSpaceId()) continue;
    const OnlyThisScale alone;
    const auto changed = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (!changed) continue;
    OdDbObjectIdArray hatches;
    for (OdDbObjectId follower : changed->persistentReactors())
      if (open<OdDbHatch>(follower)) hatches.append(follower);
    const auto before = hatches.isEmpty() ? std::nullopt : placeOfText(*changed);
    show(*changed, Scales(changed.get()), scale);
    const auto after = before ? placeOfText(*changed) : std::nullopt;
    if (!after) continue;
    for (OdDbObjectId hatch : hatches)
      open<OdDbHatch>(hatch, OdDb::kForWrite, kOpenOnLockedLayer)->followText(id, *after * before->inverse());
  }
}

void oddbUpdateModelSpaceEntAnnotative(OdDbDatabase* database) { showModelSpaceAt(*database, currentScale(database)); }

namespace {

// Blocks define this for all their references. Leaders have the orientation of their text.
bool isUprightOnLayouts(const OdDbEntity& entity) {
  if (const auto* leader = castTo<OdDbLeader>(&entity)) {
    const auto text = open<OdDbMText>(leader->annotationObjId());
    return getObjectAnnotative(text.get()) && isUprightOnLayouts(*text);
  }
  const auto* reference = castTo<OdDbBlockReference>(&entity);
  const auto block = open<OdDbObject>(reference ? reference->blockTableRecord() : OdDbObjectId());
  return reference ? block && isMarked(block.get(), orientationData) : isMarked(&entity, orientationData);
}

class AnnotationScales final : public ScaleRepresentations {
  std::unique_ptr<OdDbEntity> representationAt(const OdDbEntity& entity, OdDbObjectId scale, double viewTwist,
                                               bool& isHidden) const override {
    if (OnlyThisScale::isOn()) return nullptr;
    const Scales scales(&entity);
    if (scales.all.empty()) return nullptr;
    const Scales::One* one = scales.find(scale);
    const bool isTurned = viewTwist != 0 && isUprightOnLayouts(entity);
    if (scales.shown() == scale && !isTurned) return nullptr;
    OdResBuf showsAll;
    isHidden = !one && entity.database()->headerVar(L"ANNOALLVISIBLE", showsAll) && showsAll.integer() == 0;
    if (!one && !isTurned) return nullptr;
    std::unique_ptr<OdDbEntity> look = copyToShow(entity);
    if (one && scale != scales.shown()) look = copyAt(entity, scales, *one, std::move(look));
    if (auto* breakable = dynamic_cast<BreakableLook*>(look.get())) breakable->original = entity.objectId();
    if (!look || !isTurned) return look;
    const auto turnAround = [&](const OdGePoint3d& place) {
      return OdGeMatrix3d::rotation(-viewTwist, OdGeVector3d::kZAxis, place);
    };
    OdGePoint3dArray places;
    if (auto* leader = castTo<OdDbLeader>(look.get())) {
      const auto text = open<OdDbMText>(leader->annotationObjId());
      bool isTextHidden = false;
      const std::unique_ptr<OdDbEntity> textThere = representationAt(*text, scale, 0, isTextHidden);
      const OdGePoint3d place = textThere ? castTo<OdDbMText>(textThere.get())->location() : text->location();
      const OdGeVector3d along = turnAround(place) * text->direction();
      leader->setVertexAt(leader->numVertices() - 1, turnAround(place) * leader->lastVertex());
      leader->setPlane(OdGePlane(place, along, text->normal().crossProduct(along)));
    } else if (look->getStretchPoints(places) == eOk && !places.isEmpty()) {
      look->transformBy(turnAround(places.first()));
    }
    return look;
  }

  void addExtents(const OdDbEntity& entity, OdGeExtents3d& box) const override {
    const auto* mask = castTo<OdDbWipeout>(&entity);
    if (const auto above = open<OdDbBlockReference>(mask ? blockAbove(*mask) : OdDbObjectId())) addExtents(*above, box);
    if (const auto* reference = castTo<OdDbBlockReference>(&entity)) {
      for (const OdDbAttribute* attribute : reference->attributes()) addExtents(*attribute, box);
    }
    const Scales scales(&entity);
    for (size_t i = 1; i < scales.all.size(); ++i) {
      if (const auto copy = copyAt(entity, scales, scales.all[i])) copy->getGeomExtents(box);
    }
    if (scales.all.empty() || !isUprightOnLayouts(entity)) return;
    entity.getGeomExtents(box);  // the extents must include any rotation
    if (!box.isValid()) return;
    const double reach = box.maxPoint.distanceTo(box.minPoint);
    box.addPoint(box.maxPoint + OdGeVector3d(reach, reach, 0));
    box.addPoint(box.minPoint - OdGeVector3d(reach, reach, 0));
  }

  std::function<void()> prepareChange(const OdDbEntity& entity,
                                      const std::function<bool(OdDbEntity&)>& change) const override {
    if (OnlyThisScale::isOn()) return {};
    updateNow(entity);
    const Scales scales(&entity);
    std::vector<std::pair<OdDbObjectId, OdResBufList>> moved;
    for (size_t i = 1; i < scales.all.size(); ++i) {
      const auto copy = copyAt(entity, scales, scales.all[i]);
      if (copy && change(*copy)) moved.emplace_back(scales.all[i].look, scaleRepresentation(*copy));
    }
    if (moved.empty()) return {};
    return [moved = std::move(moved), &entity] {
      for (const auto& [id, look] : moved) open<ScaleLook>(id, OdDb::kForWrite)->setLook(look);
      pendingScaleUpdates().ignoreChanges(entity);
    };
  }
  void updateNow(const OdDbEntity& entity) const override { pendingScaleUpdates().updateNow(entity); }
  void ignoreChanges(const OdDbEntity& entity) const override { pendingScaleUpdates().ignoreChanges(entity); }
};

// Other programs store dimensions without the size that results from the annotation scale.
void completeSizes(OdDbDatabase* database) {
  const OnlyThisScale alone;
  database->addReactor(&pendingScaleUpdates());
  for (OdDbObjectId id : objectsWithDictionary(*database)) {
    const auto entity = open<OdDbEntity>(id);
    if (!entity || !dynamic_cast<const DimensionSettings*>(entity.get())) continue;
    const Scales scales(entity.get());
    if (scales.all.empty()) continue;
    const auto changed = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    if (auto* styled = dynamic_cast<DimensionStyleUser*>(changed.get()); styled && !(styled->dimscale() > 0))
      styled->setAnnotationSize(resizing({}, scales.shown()));
  }
}

const AtStart isInstalled([] {
  static const AnnotationScales scales;
  scaleRepresentations = &scales;
  addDefaultContents(keepOneDefault);
  addDefaultContents(completeSizes);
});

}  // namespace
