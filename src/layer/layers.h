// Finds and creates layers, and moves or visits their objects.
#pragma once
#include <functional>
#include <unordered_set>

#include "core/text.h"
#include "database/id.h"

class OdDbBlockTableRecord;
class OdDbEntity;

OdString currentLayerName();
OdDbObjectId layerOf(OdDbObjectId entity);  // null if the entity can't be opened
OdArray<OdString> ownLayerNames();          // in table order, without layers of external references
inline bool isHiddenLayer(std::wstring_view name) { return name.starts_with(L'*'); }
// Temporary layers of in-place reference editing, for example "Wall-refedit1".
bool isRefeditLayer(std::wstring_view name);

// Create a white continuous layer, or a copy of another one. Return null if the name exists or is invalid.
OdDbObjectId makeLayer(const OdString& name);
OdDbObjectId makeLayerLike(OdDbObjectId model, const OdString& name);
OdDbObjectId makeWhiteLayerLikeCurrent(const OdString& name);

// Visits all objects in layouts and blocks, and the attributes of block references, as these can be on other layers.
void forEachObject(const std::function<void(const OdDbBlockTableRecord&, const OdDbEntity&)>& visit);
// Moves a single object. The attributes of a block reference stay on their layers.
void putOnLayer(OdDbObjectId object, OdDbObjectId layer);
void redrawObjectsOn(const std::unordered_set<OdDbObjectId>& layers);

OdDbObjectIdArray viewportsOfLayouts();

// Call this after moving all objects from one layer to another. Copies viewport overrides and frozen state, so that the
// objects look the same in all viewports. If the target layer contained other objects, it isn't changed; instead,
// reports that objects were hidden in other viewports.
enum class TargetLayer { kHadObjects, kWasEmpty, kEmptied };
void copyViewportOverrides(OdDbObjectId from, OdDbObjectId to, TargetLayer there);

// Erases unused layers and removes them from layer states, group filters and viewports. Group filters get `replacement`
// instead. Returns the names of the erased layers.
OdArray<OdString> eraseLayers(const OdDbObjectIdArray& layers, OdDbObjectId replacement = {});
void replaceLayers(const std::vector<std::pair<OdDbObjectId, OdDbObjectId>>& replacements);

// Whether a layout viewport is active.
bool worksInViewport();
