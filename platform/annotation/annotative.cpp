#include "annotation/annotative.h"

#include "annotation/dimension.h"
#include "annotation/feature_control_frame.h"
#include "annotation/hatch.h"
#include "annotation/leader.h"
#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/styles/dimension_style.h"
#include "database/styles/text_style.h"
#include "entities/match_properties.h"
#include "entities/mtext.h"

ODRX_DEFINE_ABSTRACT(OdDbAnnotativeObjectPE, OdRxObject)
ODRX_DEFINE_ABSTRACT(OdDbPaperOrientationPE, OdRxObject)
ODRX_DEFINE_ABSTRACT(OdDbObjectContextInterface, OdRxObject)

namespace {

// An entity keeps its scales in its extension dictionary: the one it is drawn at first.
constexpr const wchar_t* scalesKey = L"ANNOTATION_SCALES";
enum { kPaperOrientation = 290, kScale = 340 };

struct Scales {
  OdDbObjectIdArray ids;
  bool paperOrientation = false;
};

Scales scalesOf(const OdDbObject* entity) {
  Scales scales;
  auto dictionary = open<OdDbDictionary>(entity->extensionDictionary());
  auto record = dictionary ? dictionary->getAt<OdDbXrecord>(scalesKey, OdDb::kForRead) : Opened<OdDbXrecord>();
  if (!record) return scales;
  for (const OdResBuf& item : record->rbChain()) {
    if (item.type == kPaperOrientation) scales.paperOrientation = item.integer() != 0;
    if (item.type != kScale) continue;
    OdDbObjectId id;
    id.setFromOldId(item.name().word[0]);
    if (!id.isNull() && !id.isErased()) scales.ids.push_back(id);
  }
  return scales;
}

OdResult storeScales(OdDbObject* entity, const Scales& scales) {
  if (entity->objectId().isNull()) return eNoDatabase;
  entity->assertWriteEnabled();
  if (scales.ids.isEmpty() && !scales.paperOrientation) {
    auto dictionary = open<OdDbDictionary>(entity->extensionDictionary(), OdDb::kForWrite);
    if (!dictionary || !dictionary->has(scalesKey)) return eOk;
    if (auto record = dictionary->getAt<OdDbXrecord>(scalesKey, OdDb::kForWrite)) record->erase();
    return eOk;
  }
  if (entity->extensionDictionary().isNull()) entity->createExtensionDictionary();
  auto dictionary = open<OdDbDictionary>(entity->extensionDictionary(), OdDb::kForWrite);
  if (!dictionary) return dictionary.status();
  OdResBufList data{OdResBuf(kPaperOrientation, scales.paperOrientation)};
  for (OdDbObjectId id : scales.ids) data.push_back(OdResBuf(kScale, ads_name{{id.asOldId(), 0}}));
  auto record = dictionary->getAt<OdDbXrecord>(scalesKey, OdDb::kForWrite);
  if (!record) record = dictionary->setAt(scalesKey, std::make_unique<OdDbXrecord>());
  if (!record) return record.status();
  record->setFromRbChain(std::move(data));
  return eOk;
}

double factorOf(OdDbObjectId scale) {
  auto record = open<OdDbScale>(scale);
  return record && record->drawingUnits() > 0 && record->paperUnits() > 0
             ? record->paperUnits() / record->drawingUnits()
             : 1;
}

OdDbObjectId idOf(const OdDbAnnotationScale& scale, const OdDbDatabase* database) {
  if (!scale.uniqueIdentifier().isNull() && scale.uniqueIdentifier().database() == database) {
    return scale.uniqueIdentifier();
  }
  auto known = getAnnotataiveScale(database, scale.getName());
  return known ? known->uniqueIdentifier() : OdDbObjectId();
}

// Draws the entity at another of its scales.
void show(OdDbObject* entity, Scales& scales, OdDbObjectId scale) {
  int at = scales.ids.find(scale);
  if (at <= 0) return;
  double change = factorOf(scales.ids[0]) / factorOf(scale);
  scales.ids.removeAt(size_t(at)), scales.ids.insertAt(0, scale);
  if (auto* sized = castTo<OdDbEntity>(entity); sized && change != 1) sized->resizeAnnotation(change);
}

// Records carry a mark in their extended data.
bool isMarked(const OdDbObject* record, const wchar_t* application) {
  OdResBufList data = record->xData(application);
  int64_t last = 0;
  for (const OdResBuf& item : data) {
    if (item.type == 1070) last = item.integer();
  }
  return last != 0;
}

// An application must be known to the drawing before its data can be stored.
OdResult setMark(OdDbObject* record, const OdResBufList& data) {
  const OdDbDatabase* database = record->database();
  auto table = database ? database->getSymbolTable(database->getRegAppTableId()) : Opened<OdDbSymbolTable>();
  if (table && !table->has(data[0].text())) {
    table.upgradeOpen();
    auto application = std::make_unique<OdDbRegAppTableRecord>();
    application->setName(data[0].text());
    table->add(std::move(application));
  }
  return record->setXData(data);
}

OdResult mark(OdDbObject* record, bool on) {
  return setMark(record, {{1001, L"AcadAnnotative"},
                          {1000, L"AnnotativeData"},
                          {1002, L"{"},
                          {1070, 1},
                          {1070, on ? 1 : 0},
                          {1002, L"}"}});
}

OdDbObjectId currentScale(const OdDbDatabase* database) {
  auto scale = database ? database->cannoscale() : nullptr;
  return scale ? idOf(*scale, database) : OdDbObjectId();
}

}  // namespace

bool OdDbAnnotativeObjectPE::annotative(const OdDbObject* object) const {
  if (!object) return false;
  if (!castTo<OdDbEntity>(object)) return isMarked(object, L"AcadAnnotative");
  return !scalesOf(object).ids.isEmpty();
}

OdResult OdDbAnnotativeObjectPE::setAnnotative(OdDbObject* object, bool on) {
  if (!object) return eInvalidInput;
  if (!castTo<OdDbEntity>(object)) return mark(object, on);
  Scales scales = scalesOf(object);
  if (on != scales.ids.isEmpty()) return eOk;
  scales.ids.clear();
  if (on) scales.ids.push_back(currentScale(object->database()));
  return on && scales.ids[0].isNull() ? eNoDatabase : storeScales(object, scales);
}

bool OdDbPaperOrientationPE::paperOrientation(const OdDbObject* object) const {
  if (!object) return false;
  return castTo<OdDbEntity>(object) ? scalesOf(object).paperOrientation : isMarked(object, L"AcadAnnoPO");
}

OdResult OdDbPaperOrientationPE::setPaperOrientation(OdDbObject* object, bool on) {
  if (!object) return eInvalidInput;
  if (!castTo<OdDbEntity>(object)) {
    OdResBufList data{{1001, L"AcadAnnoPO"}};
    if (on) data.push_back({1070, 1});
    return setMark(object, data);
  }
  Scales scales = scalesOf(object);
  scales.paperOrientation = on;
  return storeScales(object, scales);
}

bool OdDbObjectContextInterface::hasContext(const OdDbObject* object, const OdDbAnnotationScale& scale) const {
  return object && scalesOf(object).ids.contains(idOf(scale, object->database()));
}

OdResult OdDbObjectContextInterface::addContext(OdDbObject* object, const OdDbAnnotationScale& scale) {
  if (!object) return eInvalidInput;
  OdDbObjectId id = idOf(scale, object->database());
  if (id.isNull()) return eKeyNotFound;
  Scales scales = scalesOf(object);
  if (scales.ids.contains(id)) return eOk;
  scales.ids.push_back(id);
  if (id == currentScale(object->database())) show(object, scales, id);
  return storeScales(object, scales);
}

OdResult OdDbObjectContextInterface::removeContext(OdDbObject* object, const OdDbAnnotationScale& scale) {
  if (!object) return eInvalidInput;
  Scales scales = scalesOf(object);
  int at = scales.ids.find(idOf(scale, object->database()));
  if (at < 0) return eOk;
  if (at == 0 && scales.ids.size() > 1) show(object, scales, scales.ids[1]), at = 1;
  scales.ids.removeAt(size_t(at));
  return storeScales(object, scales);
}

namespace {

// With the look of a text, a dimension or a hatch goes whether it is annotative.
class AnnotativeMatch final : public OdDbMatchProperties {
 public:
  void copyProperties(const OdDbEntity* source, OdDbEntity* target, uint32_t flags) const override {
    OdDbMatchProperties::copyProperties(source, target, flags);
    if (!source || !target || source == target) return;
    const uint32_t look = lookOf(*target);
    if (!(flags & look) || lookOf(*source) != look) return;
    const bool on = getObjectAnnotative(source);
    if (getObjectAnnotative(target) != on) query<OdDbAnnotativeObjectPE>(target)->setAnnotative(target, on);
  }

 private:
  static uint32_t lookOf(const OdDbEntity& entity) {
    if (castTo<OdDbText>(&entity) || castTo<OdDbMText>(&entity)) return kText;
    if (castTo<OdDbHatch>(&entity)) return kHatch;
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

// Classes that derive from these have them too.
[[maybe_unused]] static const bool registered = [] {
  for (OdRxClass* type : {OdDbText::desc(), OdDbMText::desc(), OdDbBlockReference::desc(),
                          OdDbTextStyleTableRecord::desc(), OdDbBlockTableRecord::desc()}) {
    makeAnnotative(type, true);
  }
  makeAnnotative(OdDbHatch::desc()), makeAnnotative(OdDbDimStyleTableRecord::desc());
  return true;
}();

bool getObjectAnnotative(const OdDbObject* object) {
  auto* extension = query<OdDbAnnotativeObjectPE>(object);
  return extension && extension->annotative(object);
}
bool getObjectIdAnnotative(OdDbObjectId id) {
  auto object = open<OdDbObject>(id);
  return object && getObjectAnnotative(object.get());
}

std::unique_ptr<OdDbAnnotationScale> getObjectCurrentAnnotataiveScale(const OdDbObject* object) {
  if (!object || !castTo<OdDbEntity>(object)) return nullptr;
  Scales scales = scalesOf(object);
  auto scale = scales.ids.isEmpty() ? Opened<OdDbScale>() : open<OdDbScale>(scales.ids[0]);
  return scale ? std::make_unique<OdDbAnnotationScale>(*scale) : nullptr;
}

std::vector<OdDbAnnotationScale> getObjectAnnotationScales(const OdDbObject* object) {
  if (!object || !castTo<OdDbEntity>(object)) return {};
  const OdDbObjectIdArray ids = scalesOf(object).ids;
  if (ids.isEmpty()) return {};
  std::vector<OdDbAnnotationScale> scales = getDatabaseScaleList(object->database());
  std::erase_if(scales, [&](const OdDbAnnotationScale& scale) { return !ids.contains(scale.uniqueIdentifier()); });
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

OdResult oddbCopyAnnotative(OdDbObject* object, const OdDbObject* source) {
  if (!object || !source) return eInvalidInput;
  auto* contexts = query<OdDbObjectContextInterface>(object);
  if (!contexts) return eNotApplicable;
  for (OdDbObjectId id : scalesOf(source).ids) {
    auto scale = open<OdDbScale>(id);
    OdResult result = scale ? contexts->addContext(object, OdDbAnnotationScale(*scale)) : eOk;
    if (result) return result;
  }
  return eOk;
}

void oddbUpdateModelSpaceEntAnnotative(OdDbDatabase* database) {
  OdDbObjectId scale = currentScale(database);
  auto space =
      scale.isNull() ? Opened<OdDbBlockTableRecord>() : open<OdDbBlockTableRecord>(database->getModelSpaceId());
  if (!space) return;
  for (OdDbObjectId id : space->newIterator()) {
    auto entity = open<OdDbEntity>(id);
    if (!entity || entity->extensionDictionary().isNull()) continue;
    Scales scales = scalesOf(entity.get());
    if (scales.ids.find(scale) <= 0) continue;
    auto changed = open<OdDbEntity>(id, OdDb::kForWrite, kOpenOnLockedLayer);
    show(changed.get(), scales, scale);
    storeScales(changed.get(), scales);
  }
}
