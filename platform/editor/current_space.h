// The current space: where new objects are added, and which objects can be edited there.
#pragma once
#include <functional>
#include <memory>

#include "core/text.h"
#include "database/id.h"

class OdDbDatabase;
class OdDbEntity;
namespace OdDb {
enum UnitsValue : int;
}

namespace lmutads {
// Adds an entity to the current space of the current or given drawing. On failure returns null and deletes the entity.
OdDbObjectId postToDb(std::unique_ptr<OdDbEntity> entity, const OdString& layer = {}, OdDbDatabase* database = nullptr);

OdDbObjectId getCurrentSpaceId();
OdDbObjectId getCurrentPSpaceId();
bool isModelSpace();
OdDb::UnitsValue unitHere();  // of the model, or of the current sheet's paper
bool isObjInCurrentSpace(OdDbObjectId id);

bool isObjLocked(OdDbObjectId id);  // true if its layer, or that of its block reference for an attribute, is locked
bool isObjOffed(OdDbObjectId id);
bool isObjFrozened(OdDbObjectId id);
bool isLayerFrozened(const OdString& name);
OdDbObjectId layerName2Id(const OdString& name);

bool isRefEditting();  // whether a block reference is being edited in place
bool isObjInWorkset(OdDbObjectId id);

void travelBlockTableRecord(OdDbObjectId block, const std::function<void(OdDbEntity*)>& visit);
bool isKindOfEntitys(const OdDbEntity* entity, const OdArray<OdRxClass*>& classes);
OdString getAcdbCurveName(const OdDbEntity* entity);  // display name for messages: "Line", "Polyline"
void updateObjReactors(OdDbObjectId id);              // notifies the persistent reactors after an edit
}  // namespace lmutads
