// Layers by name, and what lies on them.
#pragma once
#include <functional>
#include <unordered_set>

#include "core/text.h"
#include "database/id.h"

class OdDbBlockTableRecord;
class OdDbEntity;

OdString currentLayerName();
OdDbObjectId layerOf(OdDbObjectId entity);  // null when it can't be opened
OdArray<OdString> ownLayerNames();          // in the order of the table, without those of external references
inline bool isHiddenLayer(std::wstring_view name) { return name.starts_with(L'*'); }
// One of those that editing a reference in place makes: "Wall-refedit1".
bool isRefeditLayer(std::wstring_view name);

// White and continuous, or like another one. Null when the name is taken or none that a layer can have.
OdDbObjectId makeLayer(const OdString& name);
OdDbObjectId makeLayerLike(OdDbObjectId model, const OdString& name);
OdDbObjectId makeWhiteLayerLikeCurrent(const OdString& name);

// Every object of the drawing, in its spaces and in its block definitions, and the attributes of block references: they
// have layers of their own.
void forEachObject(const std::function<void(const OdDbBlockTableRecord&, const OdDbEntity&)>& visit);
// One of them alone, without the attributes of a reference.
void putOnLayer(OdDbObjectId object, OdDbObjectId layer);
void redrawObjectsOn(const std::unordered_set<OdDbObjectId>& layers);

OdDbObjectIdArray viewportsOfSheets();

// Where the objects of a layer come to another one, viewports of the sheets go on hiding them and showing them in
// colours of their own, unless that one holds others too: then it stays as it is, and what is hidden elsewhere now is
// said.
enum class LayerBefore { kHeldOthers, kWasEmpty, kGaveItsObjectsAway };
void followInViewports(OdDbObjectId from, OdDbObjectId to, LayerBefore there);

// Erases layers that nothing lies on any more, and takes them out of layer states, filters and viewports; a group
// filter gets the replacement instead. Returns the names of those that went.
OdArray<OdString> eraseLayers(const OdDbObjectIdArray& layers, OdDbObjectId replacement = {});
void replaceLayers(const std::vector<std::pair<OdDbObjectId, OdDbObjectId>>& replacements);  // each has one of its own

// The user works through a viewport of a sheet.
bool worksInViewport();
