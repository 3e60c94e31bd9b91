#include "layer/layers.h"

#include "blocks/attribute.h"
#include "blocks/block_reference.h"
#include "core/translation.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/dictionary.h"
#include "database/filer.h"
#include "database/layout.h"
#include "database/styles/layer_filters.h"
#include "database/styles/layer_record.h"
#include "database/styles/layer_states.h"
#include "database/symbol_names.h"
#include "editor/document.h"
#include "editor/output.h"
#include "entities/polyline2d.h"
#include "entities/polyline3d.h"
#include "entities/viewport.h"
#include "solids/polyface_mesh.h"
#include "solids/polygon_mesh.h"

static constexpr Text frozenElsewhere{0,
                                      L"\nObjects were moved from layer \"%s\" to layer \"%s\", which is frozen in "
                                      L"other viewports. Check the layouts.\n"};

OdString currentLayerName() {
  const OdDbDatabase* database = curDatabase();
  return database ? nameOfObject(database->clayer()) : OdString();
}

OdDbObjectId layerOf(OdDbObjectId id) {
  const auto entity = open<OdDbEntity>(id);
  return entity ? entity->layerId() : OdDbObjectId();
}

OdArray<OdString> ownLayerNames() {
  OdArray<OdString> names;
  const auto table = curDatabase() ? curDatabase()->getLayerTable() : Opened<OdDbLayerTable>();
  if (!table) return names;
  for (OdDbObjectId id : table->newIterator(true, true, false)) {
    const auto layer = open<OdDbLayerTableRecord>(id);
    if (layer && !layer->isDependent()) names.append(layer->getName());
  }
  return names;
}

bool isRefeditLayer(std::wstring_view name) {
  constexpr std::wstring_view mark = L"-refedit";
  const size_t hyphen = name.find(L'-');
  if (hyphen == 0 || hyphen == name.npos || name.substr(hyphen, mark.size()) != mark) return false;
  const std::wstring_view number = name.substr(hyphen + mark.size());
  return !number.empty() && number.find_first_not_of(L"0123456789") == number.npos;
}

static OdDbObjectId addLayer(std::unique_ptr<OdDbLayerTableRecord> layer, const OdString& name) {
  if (!isValidSymbolName(name) || layer->setName(name) != eOk) return {};
  auto table = curDatabase()->getLayerTable(OdDb::kForWrite);
  const auto added = table ? table->add(std::move(layer)) : Opened<OdDbLayerTableRecord>();
  return added ? added->objectId() : OdDbObjectId();
}

OdDbObjectId makeLayer(const OdString& name) {
  auto layer = std::make_unique<OdDbLayerTableRecord>();
  layer->setLinetypeObjectId(curDatabase()->getLinetypeContinuousId());
  return addLayer(std::move(layer), name);
}

OdDbObjectId makeLayerLike(OdDbObjectId model, const OdString& name) {
  const auto source = open<OdDbLayerTableRecord>(model);
  if (!source) return {};
  auto layer = std::make_unique<OdDbLayerTableRecord>(*source);
  layer->forgetOthersData();
  return addLayer(std::move(layer), name);
}

OdDbObjectId makeWhiteLayerLikeCurrent(const OdString& name) {
  const OdDbObjectId made = makeLayerLike(curDatabase()->clayer(), name);
  if (auto layer = open<OdDbLayerTableRecord>(made, OdDb::kForWrite)) layer->setColor(OdCmEntityColor::fromIndex(7));
  return made;
}

void forEachObject(const std::function<void(const OdDbBlockTableRecord&, const OdDbEntity&)>& visit) {
  const auto blocks = curDatabase()->getBlockTable();
  if (!blocks) return;
  for (OdDbObjectId blockId : blocks->newIterator()) {
    const auto block = open<OdDbBlockTableRecord>(blockId);
    if (!block) continue;
    for (OdDbObjectId id : block->newIterator()) {
      const auto entity = open<OdDbEntity>(id);
      if (!entity) continue;
      visit(*block, *entity);
      const auto* reference = castTo<const OdDbBlockReference>(entity.get());
      if (!reference) continue;
      for (const OdDbAttribute* attribute : reference->attributes()) visit(*block, *attribute);
    }
  }
}

void putOnLayer(OdDbObjectId object, OdDbObjectId layer) {
  auto entity = open<OdDbEntity>(object, OdDb::kForWrite, kOpenOnLockedLayer);
  if (entity) entity->setLayer(layer, !castTo<OdDbBlockReference>(entity.get()), true);
}

void redrawObjectsOn(const std::unordered_set<OdDbObjectId>& layers) {
  forEachObject([&](const OdDbBlockTableRecord&, const OdDbEntity& entity) {
    if (layers.count(entity.layerId())) kvdbEntUpd(entity.objectId());
  });
}

// ---- Viewports

OdDbObjectIdArray viewportsOfLayouts() {
  OdDbObjectIdArray viewports;
  const auto layouts = curDatabase()->getLayoutDictionary();
  if (!layouts) return viewports;
  for (const auto& [name, id] : layouts->entries()) {
    if (const auto layout = open<OdDbLayout>(id)) viewports.append(layout->getViewportArray());
  }
  return viewports;
}

static void copyOverrides(const OdDbLayerTableRecord& from, OdDbLayerTableRecord& to, OdDbObjectId viewport) {
  bool has = false;
  if (const auto color = from.color(viewport, has); has) to.setColor(color, viewport);
  if (const auto linetype = from.linetypeObjectId(viewport, has); has) to.setLinetypeObjectId(linetype, viewport);
  if (const auto weight = from.lineWeight(viewport, has); has) to.setLineWeight(weight, viewport);
  if (const auto style = from.plotStyleNameId(viewport, has); has) to.setPlotStyleName(style, viewport);
  if (const auto transparency = from.transparency(viewport, has); has) to.setTransparency(transparency, viewport);
}

void copyViewportOverrides(OdDbObjectId from, OdDbObjectId to, TargetLayer there) {
  const bool stays = there == TargetLayer::kHadObjects || to == curDatabase()->getLayerZeroId();
  const bool replaces = there == TargetLayer::kEmptied;
  const auto source = open<OdDbLayerTableRecord>(from);
  if (!source || from == to) return;
  bool differs = false;
  for (OdDbObjectId id : viewportsOfLayouts()) {
    const auto isFrozen = [&](OdDbObjectId layer) { return open<OdDbViewport>(id)->isLayerFrozenInViewport(layer); };
    const bool was = isFrozen(from);
    if (!stays) {
      if (was != isFrozen(to) && (was || replaces)) {
        auto viewport = open<OdDbViewport>(id, OdDb::kForWrite, kOpenOnLockedLayer);
        if (was)
          viewport->freezeLayersInViewport({to});
        else
          viewport->thawLayersInViewport({to});
      }
      const bool hadOwn = open<OdDbLayerTableRecord>(to)->hasOverrides(id);
      if (replaces && hadOwn) open<OdDbLayerTableRecord>(to, OdDb::kForWrite)->removeViewportOverrides(id);
      if ((replaces || !hadOwn) && source->hasOverrides(id))
        copyOverrides(*source, *open<OdDbLayerTableRecord>(to, OdDb::kForWrite), id);
    }
    differs |= was != isFrozen(to);
  }
  if (differs) kvutPrintf(frozenElsewhere, nameOfObject(from), nameOfObject(to));
}

// ---- Erasing

static void replaceInGroups(OdLyLayerFilter& filter, const OdDbObjectIdArray& gone, OdDbObjectId replacement,
                            bool& changed) {
  if (filter.isIdFilter()) {
    auto& group = static_cast<OdLyLayerGroup&>(filter);
    for (OdDbObjectId id : gone) {
      if (group.removeLayerId(id) != eOk) continue;
      changed = true;
      if (replacement) group.addLayerId(replacement);
    }
  }
  for (const auto& nested : filter.getNestedFilters()) replaceInGroups(*nested, gone, replacement, changed);
}

template <class Parts>
static bool isAnyOn(const std::unordered_set<OdDbObjectId>& layers, const Parts& parts) {
  return std::any_of(parts.begin(), parts.end(), [&](const auto* part) { return layers.count(part->layerId()); });
}

// Vertices have separate layers, which other programs don't always update. Moves them to the layer of their owner.
static void takeVerticesOff(const OdDbObjectIdArray& gone) {
  const std::unordered_set<OdDbObjectId> layers(gone.begin(), gone.end());
  std::vector<std::pair<OdDbObjectId, OdDbObjectId>> owners;
  forEachObject([&](const OdDbBlockTableRecord&, const OdDbEntity& entity) {
    const auto* flat = castTo<const OdDb2dPolyline>(&entity);
    const auto* spatial = castTo<const OdDb3dPolyline>(&entity);
    const auto* grid = castTo<const OdDbPolygonMesh>(&entity);
    const auto* faces = castTo<const OdDbPolyFaceMesh>(&entity);
    if ((flat && isAnyOn(layers, flat->vertices())) || (spatial && isAnyOn(layers, spatial->vertices())) ||
        (grid && isAnyOn(layers, grid->vertices())) ||
        (faces && (isAnyOn(layers, faces->vertices()) || isAnyOn(layers, faces->faceRecords())))) {
      owners.emplace_back(entity.objectId(), entity.layerId());
    }
  });
  for (const auto& [owner, layer] : owners) {
    auto entity = open<OdDbEntity>(owner, OdDb::kForWrite, kOpenOnLockedLayer);
    if (entity) entity->setLayer(layer, true, true);
  }
}

static void forgetLayers(const OdDbObjectIdArray& layers, OdDbObjectId replacement) {
  OdDbDatabase* database = curDatabase();
  OdArray<OdString> names, states;
  for (OdDbObjectId id : layers) names.append(nameOfObject(id));
  OdDbLayerStateManager* manager = database->getLayerStateManager();
  manager->getLayerStateNames(states);
  for (const OdString& state : states) manager->removeLayerStateLayers(state, names);

  auto filters = odlyGetLayerFilterManager(database);
  std::unique_ptr<OdLyLayerFilter> root;
  OdLyLayerFilter* current = nullptr;
  bool changed = false;
  if (filters.getFilters(root, current) == eOk) replaceInGroups(*root, layers, replacement, changed);
  if (changed) filters.setFilters(*root, current);

  for (OdDbObjectId id : viewportsOfLayouts()) {
    OdDbObjectIdArray frozen;
    for (OdDbObjectId layer : open<OdDbViewport>(id)->getFrozenLayerList()) {
      if (layers.contains(layer)) frozen.append(layer);
    }
    if (!frozen.isEmpty()) open<OdDbViewport>(id, OdDb::kForWrite, kOpenOnLockedLayer)->thawLayersInViewport(frozen);
  }
}

static OdArray<OdString> eraseFree(const OdDbObjectIdArray& layers, OdDbObjectId replacement) {
  OdArray<OdString> erased;
  forgetLayers(layers, replacement);
  for (OdDbObjectId id : layers) {
    auto layer = open<OdDbLayerTableRecord>(id, OdDb::kForWrite);
    if (!layer) continue;
    const OdString name = layer->getName();
    if (layer->erase() == eOk) erased.append(name);
  }
  return erased;
}

OdArray<OdString> eraseLayers(const OdDbObjectIdArray& layers, OdDbObjectId replacement) {
  if (layers.isEmpty()) return {};
  takeVerticesOff(layers);
  return eraseFree(layers, replacement);
}

void replaceLayers(const std::vector<std::pair<OdDbObjectId, OdDbObjectId>>& replacements) {
  OdDbObjectIdArray layers;
  for (const auto& [layer, replacement] : replacements) layers.append(layer);
  if (!layers.isEmpty()) takeVerticesOff(layers);
  for (const auto& [layer, replacement] : replacements) eraseFree({layer}, replacement);
}

bool worksInViewport() {
  const OdDbDatabase* database = curDatabase();
  return database && !database->tilemode() && database->activeViewportNumber() > 1;
}
