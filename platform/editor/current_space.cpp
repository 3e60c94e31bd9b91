/*
 * Adds entities to the space being worked in and answers questions about spaces, layers and the
 * contents of blocks. Nothing is kept between calls: each function starts from the working
 * database or from the id it is given and opens what it needs. The tests by object id go from the
 * entity to its layer and answer false if either can't be opened. Unit conversion builds on the
 * same test for model space or sheet.
 */
#include "editor/current_space.h"

#include "core/units.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/layout.h"
#include "database/styles/layer_record.h"
#include "database/symbol_tables.h"
#include "editor/document.h"
#include "editor/output.h"
#include "entities/entity.h"
#include "entities/spatial_index.h"

namespace lmutads {

// The entity belongs to this function until appendOdDbEntity takes it, so each earlier return
// deletes it. The layer is set first, and one that setLayer rejects ends the call before the space
// is opened for writing.
OdDbObjectId postToDb(std::unique_ptr<OdDbEntity> entity, const OdString& layer, OdDbDatabase* database) {
  if (!database) database = workingDatabase();
  if (!entity || !database) return {};
  if (!layer.empty() && entity->setLayer(layer) != eOk) return {};
  // A database that isn't open as a document gets the entity in its model space, whatever its
  // current space is.
  const bool hasDocument = kvDocManagerPtr()->document(database);
  auto space = open<OdDbBlockTableRecord>(hasDocument ? database->currentSpaceId() : database->getModelSpaceId(),
                                          OdDb::kForWrite);
  if (!space) return {};
  auto added = space->appendOdDbEntity(std::move(entity));
  return added ? added->objectId() : OdDbObjectId();
}

OdDbObjectId getCurrentSpaceId() {
  OdDbDatabase* database = workingDatabase();
  return database ? database->currentSpaceId() : OdDbObjectId();
}
OdDbObjectId getCurrentPSpaceId() {
  OdDbDatabase* database = workingDatabase();
  return database ? database->getPaperSpaceId() : OdDbObjectId();
}
// True without a drawing, so unitHere dereferences the working database only when there is one.
bool isModelSpace() {
  OdDbDatabase* database = workingDatabase();
  return !database || database->currentSpaceId() == database->getModelSpaceId();
}
OdDb::UnitsValue unitHere() {
  return isModelSpace() ? OdDb::UnitsValue(shortVariable(L"INSUNITS")) : layoutUnit(*workingDatabase());
}

bool isObjInCurrentSpace(OdDbObjectId id) {
  auto entity = open<OdDbEntity>(id);
  return entity && entity->blockId() == getCurrentSpaceId();
}

// An entity or layer that can't be opened gives false, so callers can't tell this case from a
// layer that is on and thawed.
template <class Test>
static bool testLayer(OdDbObjectId id, Test test) {
  auto entity = open<OdDbEntity>(id);
  auto layer = entity ? open<OdDbLayerTableRecord>(entity->layerId()) : Opened<OdDbLayerTableRecord>();
  return layer && test(*layer);
}
bool isObjLocked(OdDbObjectId id) {
  const auto entity = open<OdDbEntity>(id);
  const auto layer = entity ? open<OdDbLayerTableRecord>(entity->layerId()) : Opened<OdDbLayerTableRecord>();
  // An attribute on an unlocked layer still counts as locked if its block reference lies on a
  // locked one. The recursion ends at an owner that can't be opened as an entity, such as a block
  // record, because layer is then empty.
  return layer && (layer->isLocked() || isObjLocked(entity->ownerId()));
}
bool isObjOffed(OdDbObjectId id) {
  return testLayer(id, [](const OdDbLayerTableRecord& layer) { return layer.isOff(); });
}
bool isObjFrozened(OdDbObjectId id) {
  return testLayer(id, [](const OdDbLayerTableRecord& layer) { return layer.isFrozen(); });
}
OdDbObjectId layerName2Id(const OdString& name) {
  OdDbDatabase* database = workingDatabase();
  return database ? database->getLayerTable()->getAt(name) : OdDbObjectId();
}
bool isLayerFrozened(const OdString& name) {
  auto layer = open<OdDbLayerTableRecord>(layerName2Id(name));
  return layer && layer->isFrozen();
}

bool isRefEditting() {
  OdString name;
  return getVar(L"REFEDITNAME", name) == RTNORM && !name.empty();
}
bool isObjInWorkset(OdDbObjectId) { return true; }

void travelBlockTableRecord(OdDbObjectId block, const std::function<void(OdDbEntity*)>& visit) {
  auto record = open<OdDbBlockTableRecord>(block);
  if (!record) return;
  for (OdDbObjectId id : record->newIterator()) {
    // The entity is open only during its visit, so the callback must not keep the pointer.
    if (auto entity = open<OdDbEntity>(id)) visit(entity.get());
  }
}

bool isKindOfEntitys(const OdDbEntity* entity, const OdArray<OdRxClass*>& classes) {
  return entity && std::any_of(classes.begin(), classes.end(), [&](OdRxClass* c) { return entity->isKindOf(c); });
}

OdString getAcdbCurveName(const OdDbEntity* entity) {
  static constexpr struct {
    const wchar_t *type, *name;
  } names[] = {{L"LINE", L"Line"},         {L"ARC", L"Arc"},       {L"CIRCLE", L"Circle"},
               {L"ELLIPSE", L"Ellipse"},   {L"SPLINE", L"Spline"}, {L"LWPOLYLINE", L"Polyline"},
               {L"POLYLINE", L"Polyline"}, {L"RAY", L"Ray"},       {L"XLINE", L"Construction line"},
               {L"HELIX", L"Helix"},       {L"LEADER", L"Leader"}};
  if (!entity) return {};
  for (const auto& row : names) {
    if (entity->isA()->dxfName() == row.type) return row.name;
  }
  return entity->isA()->dxfName();
}

void updateObjReactors(OdDbObjectId id) {
  if (auto object = open<OdDbObject>(id, OdDb::kForWrite)) object->assertWriteEnabled();
}

}  // namespace lmutads

// On a sheet, converts to the unit of its paper. Objects in the unit of the model keep the size at which they are
// drawn.
double kvedGetUnitsConversion(int insunits) {
  const int ofModel = shortVariable(L"INSUNITS");
  // With INSUNITS 4 on a sheet whose paper is in unit 1, an object in unit 6 converts from 6 to 1,
  // but one in unit 4 converts from 4 to 4. If INSUNITS is 0, the target stays 0 on sheets too.
  return kvdbGetUnitsConversion(insunits, ofModel && insunits != ofModel ? int(lmutads::unitHere()) : ofModel);
}
