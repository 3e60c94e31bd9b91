// The space that new objects go to, and what may be edited in it.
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
// Appends to the current space of the current (or given) drawing. Null when it failed; the object is gone then.
OdDbObjectId postToDb(std::unique_ptr<OdDbEntity> entity, const OdString& layer = {}, OdDbDatabase* database = nullptr);

OdDbObjectId getCurrentSpaceId();
OdDbObjectId getCurrentPSpaceId();
bool isModelSpace();
OdDb::UnitsValue unitHere();  // that of the model or, on a sheet, of its paper
// Says so when a text in the model is hardly to be read beside all that is there, or would fill it. `told` has places
// for both sizes.
void tellUnfitText(double height, bool hasScale, std::wstring_view told);
bool isObjInCurrentSpace(OdDbObjectId id);

bool isObjLocked(OdDbObjectId id);  // its layer is locked, or that of the block reference whose attribute it is
bool isObjOffed(OdDbObjectId id);
bool isObjFrozened(OdDbObjectId id);
bool isLayerFrozened(const OdString& name);
OdDbObjectId layerName2Id(const OdString& name);

bool isRefEditting();  // a reference is being edited in place
bool isObjInWorkset(OdDbObjectId id);

void travelBlockTableRecord(OdDbObjectId block, const std::function<void(OdDbEntity*)>& visit);
bool isKindOfEntitys(const OdDbEntity* entity, const OdArray<OdRxClass*>& classes);
OdString getAcdbCurveName(const OdDbEntity* entity);  // as messages call it: "Line", "Polyline"
void updateObjReactors(OdDbObjectId id);              // tells the persistent reactors after an edit
}  // namespace lmutads
