/*
 * Keeps named snapshots of layer properties as xrecords in a dictionary attached to the layer
 * table. A record is parsed from its group list into a State, names in it are resolved to ids of
 * the drawing, and the result is compared with the live layers so that restoring touches just what
 * differs. Changes to a state take the reverse path and rewrite the whole group list. States that
 * cross to another drawing or a text file refer to objects by name and are resolved again on
 * arrival. Freezing in a single viewport goes through the two function pointers in viewportLayers,
 * which callers here test before use.
 */
#include "database/styles/layer_states.h"

#include <algorithm>

#include "core/code_page.h"
#include "core/path.h"
#include "core/short_list.h"
#include "core/text_file.h"
#include "core/write_file.h"
#include "database/block_record.h"
#include "database/cloner.h"
#include "database/dictionary.h"
#include "database/entity_lists.h"
#include "database/external_references.h"
#include "database/filer.h"
#include "database/id_mapping.h"
#include "database/styles/layer_record.h"
#include "database/styles/linetype_file.h"
#include "database/symbol_names.h"

// Both pointers are null until set. Until then, viewports count as having no frozen layers, and
// restoring doesn't write a viewport's list.
ViewportLayers viewportLayers;

namespace {
constexpr const wchar_t* statesKey = L"ACAD_LAYERSTATES";

using Kept = LayerInState;

// Parsed form of one record. A layer is identified by its id or, where there is none, by its name;
// the id wins when both are present.
struct State {
  int mask = 0;
  OdString description, currentLayer;
  OdDbObjectId viewport;
  std::vector<Kept> layers;
};

// Reads in two passes over one iterator. Groups up to the first 302 describe the state, those
// after it the layers. Without a 302, the first loop runs to the end and the state has no layers.
State stateFrom(const OdResBufList& data) {
  State state;
  auto item = data.begin();
  for (; item != data.end(); ++item) {
    if (item->type == 91) state.mask = int(item->integer());
    if (item->type == 301) state.description = item->text();
    if (item->type == 332) state.viewport = idOf(*item);
    if (item->type != 302) continue;
    state.currentLayer = item->text();
    // Step past the 302 here, because break skips the loop's own increment.
    ++item;
    break;
  }
  for (; item != data.end(); ++item) {
    // Either an id or a name starts a new layer, and the groups that follow belong to it until the
    // next 330 or 8. Groups ahead of the first layer are ignored.
    if (item->type == 330 || item->type == 8) state.layers.emplace_back();
    if (state.layers.empty()) continue;
    Kept& layer = state.layers.back();
    switch (item->type) {
      case 330:
        layer.layer = idOf(*item);
        break;
      case 8:
        layer.layerName = item->text();
        break;
      case 90:
        layer.flags = int(item->integer());
        break;
      case 62:
        // Limits the index to 1 to 255, so 0 becomes 1 and 256 becomes 255.
        layer.color.setColorIndex(int(std::clamp<int64_t>(item->integer(), 1, 255)));
        break;
      case 92:
        if (item->integer()) layer.color.setColor(uint32_t(item->integer()));  // otherwise the index applies
        break;
      case 300:
        layer.color.setNamesFromDictionaryKey(item->text());
        break;
      case 370:
        layer.lineWeight = OdDb::nearestLineWeight(int(item->integer()));
        break;
      case 331:
        layer.linetype = idOf(*item);
        break;
      case 6:
        layer.linetypeName = item->text();
        break;
      case 390:
        layer.plotStyle = idOf(*item);
        break;
      case 1:
        layer.plotStyleName = item->text();
        break;
      case 440:
        // Without this group, the optional stays empty, and differences then ignores transparency
        // for the layer.
        layer.transparency = OdCmTransparency(uint32_t(item->integer()));
        break;
    }
  }
  return state;
}

// Counterpart of stateFrom, and bound to its order: the state's own groups, then 302, then for
// each layer the group that starts it, followed by its properties.
OdResBufList dataOf(const State& state) {
  OdResBufList data{{91, state.mask}, {301, state.description}};
  if (state.viewport) data.push_back(idGroup(332, state.viewport));
  data.push_back({302, state.currentLayer});
  for (const Kept& layer : state.layers) {
    // Write one of the two, not both. As each of them starts a layer in stateFrom, a pair would be
    // read back as two layers.
    data.push_back(layer.layer ? idGroup(330, layer.layer) : OdResBuf(8, layer.layerName));
    data.push_back({90, layer.flags});
    data.push_back({62, layer.color.colorIndex()});
    data.push_back({370, layer.lineWeight});
    if (layer.linetype) data.push_back(idGroup(331, layer.linetype));
    if (!layer.linetype && !layer.linetypeName.empty()) data.push_back({6, layer.linetypeName});
    // Without a plot style id, a name is written in any case. One without a name gets it from the
    // color index, so index 3 gives "Color_3".
    if (layer.plotStyle) {
      data.push_back(idGroup(390, layer.plotStyle));
    } else {
      const bool isNamed = !layer.plotStyleName.empty();
      data.push_back({1, isNamed ? layer.plotStyleName : formatText(L"Color_%d", layer.color.colorIndex())});
    }
    // Follows group 62 because stateFrom applies the groups in order and the later one has to win.
    // The value is written as a signed 32-bit number: 0xC2FF0000 becomes -1023475712, and the cast
    // to uint32_t on reading restores it.
    if (!layer.color.isByACI()) data.push_back({92, int64_t(int32_t(layer.color.color()))});
    if (!layer.color.isByACI() && layer.color.hasBookName()) data.push_back({300, layer.color.getDictionaryKey()});
    if (layer.transparency) data.push_back({440, int64_t(layer.transparency->serializeOut())});
  }
  return data;
}

// A null viewport gives an empty list, so callers needn't tell the two cases apart.
OdDbObjectIdArray frozenIn(OdDbObjectId viewport) {
  return viewport && viewportLayers.frozen ? viewportLayers.frozen(viewport) : OdDbObjectIdArray();
}

// Which of the masked properties differ.
int differences(const Kept& a, const Kept& b, int mask) {
  // Mask bits and flag bits are numbered differently, for example 0x200 and 32 for the viewport,
  // so they are paired here. That kOn is paired with kOff doesn't matter, since the comparison
  // just asks whether the bit differs.
  constexpr std::pair<int, int> flags[] = {
      {OdDbLayerStateManager::kOn, Kept::kOff},
      {OdDbLayerStateManager::kFrozen, Kept::kFrozen},
      {OdDbLayerStateManager::kLocked, Kept::kLocked},
      {OdDbLayerStateManager::kPlot, Kept::kPlottable},
      {OdDbLayerStateManager::kNewViewport, Kept::kNewViewports},
      {OdDbLayerStateManager::kCurrentViewport, Kept::kThisViewport},
  };
  int result = 0;
  for (auto [property, flag] : flags) {
    // With flags 9 (off, plottable) and 8 (plottable), the exclusive or leaves 1, which reports
    // kOn.
    if ((a.flags ^ b.flags) & flag) result |= property;
  }
  if (a.color.entityColor() != b.color.entityColor()) result |= OdDbLayerStateManager::kColor;
  // A kept linetype that couldn't be resolved is null and counts as a difference. Applying then
  // skips it, but comparing a state with the drawing reports a mismatch.
  if (a.linetype != b.linetype) result |= OdDbLayerStateManager::kLineType;
  if (a.lineWeight != b.lineWeight) result |= OdDbLayerStateManager::kLineWeight;
  if (a.plotStyle != b.plotStyle) result |= OdDbLayerStateManager::kPlotStyle;
  // A value missing on either side is no difference. Both apply functions rely on this: they
  // dereference the kept transparency whenever its bit is set.
  if (a.transparency && b.transparency && *a.transparency != *b.transparency) {
    result |= OdDbLayerStateManager::kTransparency;
  }
  return result & mask;
}

// Resolves names to ids as far as the drawing contains the objects. With a missing linetype, the layer keeps its own.
struct Missing {
  bool linetypes = false, plotStyles = false;
};
Missing resolve(State& state, const OdDbDatabase& drawing) {
  Missing missing;
  auto layers = drawing.getLayerTable();
  auto linetypes = drawing.getSymbolTable(drawing.getLinetypeTableId());
  auto plotStyles = drawing.getPlotStyleNameDictionary();
  for (Kept& layer : state.layers) {
    // An id that is already there stays, even if its layer was erased. A name that isn't found
    // leaves the id null, and the entry goes on living by its name.
    if (!layer.layer) layer.layer = layers->getAt(layer.layerName);
    // A linetype whose id no longer leads to an object is looked up again by name. If that fails
    // it counts as missing even without a name, whereas a layer that had neither id nor name isn't
    // reported.
    const bool wasDeleted = layer.linetype && !layer.linetype.isResident();
    if (!layer.linetype || wasDeleted) layer.linetype = linetypes->getAt(layer.linetypeName);
    missing.linetypes |= !layer.linetype && (wasDeleted || !layer.linetypeName.empty());
    // Plot styles are looked up just in drawings with named plot styles. With plotStyleMode set
    // they depend on the color, and there is nothing to resolve.
    if (drawing.plotStyleMode() || layer.plotStyle || layer.plotStyleName.empty()) continue;
    layer.plotStyle = plotStyles->getAt(layer.plotStyleName);
    missing.plotStyles |= !layer.plotStyle;
  }
  return missing;
}

// Callers run this before resolve, which looks the names up in the drawing's linetype table. The
// set ignores case, so a linetype that several layers use is searched once.
void loadLinetypes(const State& state, OdDbDatabase& drawing, const OdString& source = {}) {
  std::set<OdString, LessNoCase> names;
  for (const Kept& layer : state.layers)
    if (!layer.linetype && !layer.linetypeName.empty()) names.insert(layer.linetypeName);
  LinetypeFinder linetypes(drawing, source);
  // Names that were found leave the set; the rest is reported to the user.
  std::erase_if(names, [&](const OdString& name) { return !linetypes.find(name).isNull(); });
  printMissingLinetypes(names);
}

// The names have to be read before the ids are cleared. Where an id is null, the name already
// present is kept.
void keepByName(Kept& layer) {
  if (layer.layer) layer.layerName = nameOfObject(layer.layer);
  if (layer.linetype) layer.linetypeName = nameOfObject(layer.linetype);
  if (layer.plotStyle) layer.plotStyleName = nameOfObject(layer.plotStyle);
  layer.layer = layer.linetype = layer.plotStyle = {};
}

// Refers to everything by name, for use in another drawing or a file.
State byName(State state) {
  // A viewport has no name to refer to it by, so the reference is dropped.
  state.viewport = {};
  std::ranges::for_each(state.layers, keepByName);
  return state;
}

// Sets the properties whose bits are in what. With kTransparency among them, the kept transparency
// must have a value; differences ensures this, and other callers have to exclude the bit
// themselves.
void apply(OdDbLayerTableRecord& layer, const Kept& kept, int what) {
  using M = OdDbLayerStateManager;
  if (what & M::kOn) layer.setIsOff(kept.flags & Kept::kOff);
  if (what & M::kFrozen) layer.setIsFrozen(kept.flags & Kept::kFrozen);  // fails for the current layer
  if (what & M::kLocked) layer.setIsLocked(kept.flags & Kept::kLocked);
  if (what & M::kPlot) layer.setIsPlottable(kept.flags & Kept::kPlottable);
  if (what & M::kNewViewport) layer.setVPDFLT(kept.flags & Kept::kNewViewports);
  if (what & M::kColor) layer.setColor(kept.color);
  if (what & M::kLineType && kept.linetype) layer.setLinetypeObjectId(kept.linetype);
  if (what & M::kLineWeight) layer.setLineWeight(OdDb::LineWeight(kept.lineWeight));
  if (what & M::kPlotStyle) layer.setPlotStyleName(kept.plotStyle);
  if (what & M::kTransparency) layer.setTransparency(*kept.transparency);
}

// Removes existing overrides where the layer itself already has the wanted value.
void applyAsOverrides(OdDbLayerTableRecord& layer, const Kept& kept, OdDbObjectId viewport, int what, int mask) {
  using M = OdDbLayerStateManager;
  // These are the requested properties in which the layer itself already matches. With a mask of
  // 0x60 (color, linetype) and what 0x20, same is 0x40: the linetype override goes, while the
  // color becomes an override below.
  const int same = layer.hasOverrides(viewport) ? mask & ~what : 0;
  if (same & M::kColor) layer.removeColorOverride(viewport);
  if (same & M::kLineType) layer.removeLinetypeOverride(viewport);
  if (same & M::kLineWeight) layer.removeLineWeightOverride(viewport);
  if (same & M::kPlotStyle) layer.removePlotStyleOverride(viewport);
  if (same & M::kTransparency) layer.removeTransparencyOverride(viewport);
  if (what & M::kColor) layer.setColor(kept.color, viewport);
  if (what & M::kLineType && kept.linetype) layer.setLinetypeObjectId(kept.linetype, viewport);
  if (what & M::kLineWeight) layer.setLineWeight(OdDb::LineWeight(kept.lineWeight), viewport);
  if (what & M::kPlotStyle) layer.setPlotStyleName(kept.plotStyle, viewport);
  if (what & M::kTransparency) layer.setTransparency(*kept.transparency, viewport);
}

// Gives an empty result if the dictionary or the state doesn't exist, and doesn't create either.
Opened<OdDbXrecord> record(const OdDbLayerStateManager& manager, const OdString& name, OdDb::OpenMode mode) {
  auto states = open<OdDbDictionary>(manager.layerStatesDictionaryId());
  return states ? states->getAt<OdDbXrecord>(name, mode) : Opened<OdDbXrecord>();
}
}  // namespace

// Compares first, so that properties which already match aren't set again. The kept transparency
// and linetype may be missing; the layer then keeps its own.
void changeLayer(OdDbLayerTableRecord& layer, const LayerInState& wanted) {
  apply(layer, wanted, differences(currentStateOfLayer(layer), wanted, OdDbLayerStateManager::kAll));
}

// Takes both id and name. Without a list of frozen layers, kThisViewport stays unset.
LayerInState currentStateOfLayer(const OdDbLayerTableRecord& layer, const OdDbObjectIdArray& frozenHere) {
  Kept kept;
  kept.layer = layer.objectId();
  kept.layerName = layer.getName();
  kept.flags = (layer.isOff() ? Kept::kOff : 0) | (layer.isFrozen() ? Kept::kFrozen : 0) |
               (layer.isLocked() ? Kept::kLocked : 0) | (layer.isPlottable() ? Kept::kPlottable : 0) |
               (layer.VPDFLT() ? Kept::kNewViewports : 0) |
               (frozenHere.contains(layer.objectId()) ? Kept::kThisViewport : 0);
  kept.color = layer.color();
  kept.lineWeight = layer.lineWeight();
  kept.linetype = layer.linetypeObjectId();
  // With color-dependent plot styles, id and name stay empty, and dataOf derives a name from the
  // color instead.
  if (!layer.database()->plotStyleMode()) {
    kept.plotStyle = layer.plotStyleNameId();
    kept.plotStyleName = layer.plotStyleName();
  }
  kept.transparency = layer.transparency();
  return kept;
}

OdDbObjectId OdDbLayerStateManager::layerStatesDictionaryId(bool createIfMissing) const {
  auto layers = database_->getLayerTable();
  if (!layers) return {};
  if (auto dictionary = open<OdDbDictionary>(layers->extensionDictionary())) {
    // In a damaged file the key may belong to another object.
    if (const OdDbObjectId id = dictionary->getAt(statesKey); open<OdDbDictionary>(id)) return id;
  }
  if (!createIfMissing) return {};
  // Write access is requested this late so that lookups, and calls that find the dictionary, leave
  // the layer table unmodified.
  layers.upgradeOpen();
  layers->createExtensionDictionary();
  auto dictionary = open<OdDbDictionary>(layers->extensionDictionary(), OdDb::kForWrite);
  return dictionary->setAt(statesKey, std::make_unique<OdDbDictionary>())->objectId();
}

// A drawing without the dictionary has no states, which is a success with an empty list.
OdResult OdDbLayerStateManager::getLayerStateNames(OdArray<OdString>& names, bool withHidden, bool withXref) const {
  names.clear();
  auto states = open<OdDbDictionary>(layerStatesDictionaryId());
  if (!states) return eOk;
  for (const auto& [name, id] : states->entries()) {
    // Entries that aren't xrecords are left out. Callers that open the listed names again depend
    // on it, as some of them use the record without a check.
    auto state = open<OdDbXrecord>(id);
    if (!state || (!withXref && isDependentLayerState(name))) continue;
    if (withHidden || !(stateFrom(state->rbChain()).mask & kStateIsHidden)) names.push_back(name);
  }
  return eOk;
}

bool OdDbLayerStateManager::hasLayerState(const OdString& name) const {
  return bool(record(*this, name, OdDb::kForRead));
}

// The mask is stored but doesn't limit what is captured, so it can be widened later without saving
// again. Saving over an existing state starts with an empty description.
OdResult OdDbLayerStateManager::saveLayerState(const OdString& name, int mask, OdDbObjectId viewport) {
  if (name.empty()) return eInvalidInput;
  State state;
  state.mask = mask;
  state.viewport = viewport;
  state.currentLayer = nameOfObject(database_->clayer());
  const OdDbObjectIdArray frozen = frozenIn(viewport);
  for (OdDbObjectId id : database_->getLayerTable()->newIterator()) {
    state.layers.push_back(currentStateOfLayer(*open<OdDbLayerTableRecord>(id), frozen));
  }
  auto states = open<OdDbDictionary>(layerStatesDictionaryId(true), OdDb::kForWrite);
  if (!states) return states.status();
  auto stored = states->setAt(name, std::make_unique<OdDbXrecord>());
  if (stored) stored->setFromRbChain(dataOf(state));
  return stored.status();
}

// The mask passed in decides what is restored; the one stored in the state isn't consulted. A
// status about missing linetypes or plot styles still means that the rest was restored.
OdResult OdDbLayerStateManager::restoreLayerState(const OdString& name, OdDbObjectId viewport, int flags, int mask) {
  auto stored = record(*this, name, OdDb::kForRead);
  if (!stored) return eKeyNotFound;
  State state = stateFrom(stored->rbChain());
  if (mask & kLineType) loadLinetypes(state, *database_);
  const Missing missing = resolve(state, *database_);
  const bool asOverrides = flags & kAsViewportOverrides && viewport;
  // If neither on/off nor frozen is to be restored, the layers themselves must stay as they are,
  // and hiding is expressed by freezing them in the viewport.
  const bool hidesHereOnly = viewport && !(mask & (kOn | kFrozen));
  // The map points into state.layers, which must not change from here on. Entries that weren't
  // resolved share the null id, which the iteration below doesn't ask for.
  std::unordered_map<OdDbObjectId, const Kept*> kept;
  for (const Kept& layer : state.layers) kept[layer.layer] = &layer;

  auto layers = database_->getLayerTable();
  // The current layer is switched before the loop, since the current layer can't be frozen and the
  // previous one may have to be. The new one is thawed first because a frozen layer can't become
  // current. If it doesn't exist here, the current layer stays.
  if (OdDbObjectId current = layers->getAt(state.currentLayer)) {
    open<OdDbLayerTableRecord>(current, OdDb::kForWrite)->setIsFrozen(false);
    database_->setClayer(current);
  }
  // A working copy: the loop collects its changes here, and the viewport gets the finished list
  // once at the end.
  OdDbObjectIdArray frozen = frozenIn(viewport);
  for (OdDbObjectId id : layers->newIterator()) {
    auto layer = open<OdDbLayerTableRecord>(id, OdDb::kForWrite);
    auto found = kept.find(id);
    if (found == kept.end()) {
      if (!(flags & kUndefTurnOff)) continue;
      if (!hidesHereOnly)
        layer->setIsOff(true);
      else if (!frozen.contains(id))
        frozen.push_back(id);
      continue;
    }
    const int what = differences(currentStateOfLayer(*layer, frozen), *found->second, mask);
    if (asOverrides) applyAsOverrides(*layer, *found->second, viewport, what, mask);
    // Locked, plottable and new-viewport have no override, so they are set on the layer itself. On
    // and frozen are left out here, as the viewport's frozen list takes their place.
    apply(*layer, *found->second, asOverrides ? what & (kLocked | kPlot | kNewViewport) : what);
    if (!viewport || !(mask & kCurrentViewport)) continue;
    // Layers that were off, frozen, or frozen in the viewport become frozen in this viewport only. All others
    // have to be visible there.
    constexpr int hidden = Kept::kOff | Kept::kFrozen | Kept::kThisViewport;
    // A layer that was off and plottable has flags 9. If the mask lacks kOn and kFrozen, 9 & 35 is
    // 1 and it is frozen in the viewport. Otherwise 9 & 32 is 0 and it is thawed there, while
    // being off is a matter of the layer itself.
    const bool isHidden = found->second->flags & (hidesHereOnly ? hidden : int(Kept::kThisViewport));
    // Thawing in the viewport isn't enough to show a layer that is off or frozen as a whole, so
    // that is lifted too, which affects the layer everywhere.
    if (asOverrides && !isHidden && layer->isOff()) layer->setIsOff(false);
    if (asOverrides && !isHidden && layer->isFrozen()) layer->setIsFrozen(false);
    if (isHidden && !frozen.contains(id)) frozen.push_back(id);
    if (!isHidden) frozen.remove(id);
  }
  if (viewport && viewportLayers.setFrozen && mask & kCurrentViewport) viewportLayers.setFrozen(viewport, frozen);
  // The record has to be closed first, because markAsRestored opens the states for writing.
  stored.close();
  markAsRestored(name);
  return missing.linetypes && mask & kLineType ? eLinetypesMissing : missing.plotStyles ? ePlotStylesMissing : eOk;
}

// Moves the kLastRestored bit to this state and takes it from the others: 0x107FF becomes 0x7FF.
// States whose mask is already right aren't rewritten.
void OdDbLayerStateManager::markAsRestored(const OdString& name) {
  OdArray<OdString> names;
  getLayerStateNames(names);
  for (const OdString& other : names) {
    int mask = 0;
    getLayerStateMask(other, mask);
    const int wanted = equalNoCase(other, name) ? mask | kLastRestored : mask & ~kLastRestored;
    if (wanted != mask) setLayerStateMask(other, wanted);
  }
}

OdResult OdDbLayerStateManager::deleteLayerState(const OdString& name) {
  auto stored = record(*this, name, OdDb::kForWrite);
  return stored ? stored->erase() : eKeyNotFound;
}

// Invalid or already used names are left to the dictionary, whose status is passed on.
OdResult OdDbLayerStateManager::renameLayerState(const OdString& oldName, const OdString& newName) {
  auto states = open<OdDbDictionary>(layerStatesDictionaryId(), OdDb::kForWrite);
  return states ? states->setName(oldName, newName) : eKeyNotFound;
}

// Resolves layers and linetypes that other programs store by name. Later on, the names might belong to other objects.
void OdDbLayerStateManager::findNamedLayers() {
  OdArray<OdString> names;
  getLayerStateNames(names);
  for (const OdString& name : names) {
    auto stored = record(*this, name, OdDb::kForWrite);
    State state = stateFrom(stored->rbChain());
    // Compares two lists written by dataOf, not the stored one, so that a record merely written in
    // another form doesn't count as changed.
    const OdResBufList before = dataOf(state);
    resolve(state, *database_);
    // Unresolved layers of the isolation state are dropped now, as a layer created later under
    // that name must not be taken for them. Other states keep such entries by name.
    if (equalNoCase(name, keptWhileIsolated)) std::erase_if(state.layers, [](const Kept& one) { return !one.layer; });
    if (const OdResBufList now = dataOf(state); now != before) stored->setFromRbChain(now);
  }
}

// The current layer of a state is always stored by name, so it has to be updated.
void OdDbLayerStateManager::layerWasRenamed(OdDbObjectId layer, const OdString& oldName) {
  OdArray<OdString> states;
  getLayerStateNames(states);
  for (const OdString& state : states) {
    auto stored = record(*this, state, OdDb::kForRead);
    const OdResBufList& data = stored->rbChain();
    const auto current = std::ranges::find(data, 302, &OdResBuf::type);
    // The name alone doesn't prove that the state means this layer, so the state must also contain
    // it by id. A state that names "Walls" but holds no group 330 for this layer is left alone.
    const auto isIt = [&](const OdResBuf& item) { return item.type == 330 && idOf(item) == layer; };
    if (current == data.end() || !equalNoCase(current->text(), oldName) || std::ranges::none_of(data, isIt)) continue;
    OdResBufList renamed = data;
    // The new name is read from the layer, so the renaming must be complete when this is called.
    renamed[size_t(current - data.begin())] = {302, nameOfObject(layer)};
    // Write access is requested just for states that do change.
    if (stored.upgradeOpen() == eOk) stored->setFromRbChain(renamed);
  }
}

// ---- Contents of a state ----

template <class Change>
static OdResult changeState(const OdDbLayerStateManager& manager, const OdString& name, Change&& change) {
  // Reads, changes and rewrites the whole record. Groups that stateFrom doesn't know are lost in
  // the process.
  auto stored = record(manager, name, OdDb::kForWrite);
  if (!stored) return eKeyNotFound;
  State state = stateFrom(stored->rbChain());
  change(state);
  stored->setFromRbChain(dataOf(state));
  return eOk;
}

// If the state doesn't exist, mask keeps its previous value.
OdResult OdDbLayerStateManager::getLayerStateMask(const OdString& name, int& mask) const {
  auto stored = record(*this, name, OdDb::kForRead);
  if (!stored) return eKeyNotFound;
  mask = stateFrom(stored->rbChain()).mask;
  return eOk;
}
// Replaces the whole mask including kStateIsHidden and kLastRestored. To keep those bits, start
// from the mask that is stored.
OdResult OdDbLayerStateManager::setLayerStateMask(const OdString& name, int mask) {
  return changeState(*this, name, [&](State& state) { state.mask = mask; });
}
OdResult OdDbLayerStateManager::getLayerStateDescription(const OdString& name, OdString& text) const {
  auto stored = record(*this, name, OdDb::kForRead);
  if (!stored) return eKeyNotFound;
  text = stateFrom(stored->rbChain()).description;
  return eOk;
}
OdResult OdDbLayerStateManager::setLayerStateDescription(const OdString& name, const OdString& text) {
  return changeState(*this, name, [&](State& state) { state.description = text; });
}

OdResult OdDbLayerStateManager::getLayerStateLayers(OdArray<OdString>& names, const OdString& name, bool invert) const {
  names.clear();
  auto stored = record(*this, name, OdDb::kForRead);
  if (!stored) return eKeyNotFound;
  // Layers stored by id appear under their present name, even if they were renamed since. Those
  // stored by name are listed whether or not the drawing has them.
  const State state = byName(stateFrom(stored->rbChain()));
  std::set<OdString, LessNoCase> held;
  for (const Kept& layer : state.layers) {
    held.insert(layer.layerName);
    if (!invert && !layer.layerName.empty()) names.push_back(layer.layerName);
  }
  if (!invert) return eOk;
  for (OdDbObjectId id : database_->getLayerTable()->newIterator()) {
    if (const OdString layer = nameOfObject(id); !held.count(layer)) names.push_back(layer);
  }
  return eOk;
}

OdResult OdDbLayerStateManager::addLayerStateLayers(const OdString& name, const OdDbObjectIdArray& layers) {
  return changeState(*this, name, [&](State& state) {
    // Uses the viewport the state was saved with, so that the added layers fit those already in
    // it.
    const OdDbObjectIdArray frozen = frozenIn(state.viewport);
    for (OdDbObjectId id : layers) {
      auto layer = open<OdDbLayerTableRecord>(id);
      if (!layer) continue;
      // Removes an earlier entry first, whether it was stored by id or by name, so that the layer
      // occurs once.
      std::erase_if(state.layers, [&](const Kept& kept) {
        return kept.layer == id || equalNoCase(kept.layerName, layer->getName());
      });
      state.layers.push_back(currentStateOfLayer(*layer, frozen));
    }
  });
}

OdResult OdDbLayerStateManager::removeLayerStateLayers(const OdString& name, const OdArray<OdString>& layers) {
  return changeState(*this, name, [&](State& state) {
    std::erase_if(state.layers, [&](const Kept& kept) {
      // An entry with an id is matched by the layer's present name, not by the one it had when
      // saved.
      const OdString layer = kept.layer ? nameOfObject(kept.layer) : kept.layerName;
      return std::any_of(layers.begin(), layers.end(), [&](const OdString& gone) { return equalNoCase(gone, layer); });
    });
  });
}

OdResult OdDbLayerStateManager::getContents(const OdString& name, std::vector<LayerInState>& layers,
                                            OdString& currentLayer) const {
  auto stored = record(*this, name, OdDb::kForRead);
  if (!stored) return eKeyNotFound;
  State state = stateFrom(stored->rbChain());
  resolve(state, *database_);
  std::erase_if(state.layers, [](Kept& layer) {
    // Records hold an id or a name but not both, so entries stored by id get their names here.
    // Nothing is written back to the record.
    layer.layerName = nameOfObject(layer.layer);
    if (layer.plotStyle) layer.plotStyleName = nameOfObject(layer.plotStyle);
    return !layer.layer.isResident();
  });
  layers = state.layers;
  currentLayer = state.currentLayer;
  return eOk;
}
// Mask, description and viewport of the state stay as they were.
OdResult OdDbLayerStateManager::setContents(const OdString& name, const std::vector<LayerInState>& layers,
                                            const OdString& currentLayer) {
  return changeState(*this, name, [&](State& state) {
    state.layers = layers;
    state.currentLayer = currentLayer;
  });
}

// Uses the mask stored in the state. A layer that no longer exists makes the result false, while
// layers that the state doesn't contain have no influence.
bool OdDbLayerStateManager::compareLayerStateToDb(const OdString& name, OdDbObjectId viewport) const {
  auto stored = record(*this, name, OdDb::kForRead);
  if (!stored) return false;
  State state = stateFrom(stored->rbChain());
  resolve(state, *database_);
  const OdDbObjectIdArray frozen = frozenIn(viewport);
  // In a viewport, off and frozen aren't compared one by one; what counts is whether the layer is
  // visible there. A layer that is off in the state (1) and frozen now (2) becomes 33 and 34,
  // which agree in the bit that is compared. Without a viewport, it is the viewport bit that drops
  // out.
  const int mask = state.mask & ~(viewport ? kOn | kFrozen : int(kCurrentViewport));
  const auto seenHere = [](Kept kept) {  // in a viewport, all hidden layers are equal
    if (kept.flags & (Kept::kOff | Kept::kFrozen)) kept.flags |= Kept::kThisViewport;
    return kept;
  };
  return std::ranges::all_of(state.layers, [&](const Kept& kept) {
    auto layer = open<OdDbLayerTableRecord>(kept.layer);
    return layer && !differences(seenHere(currentStateOfLayer(*layer, frozen)), seenHere(kept), mask);
  });
}

// Judges by the name alone and doesn't check that such a state exists.
bool OdDbLayerStateManager::isDependentLayerState(const OdString& name) const {
  return bool(referenceBehind(*database_, name));
}

bool OdDbLayerStateManager::layerStateHasViewportData(const OdString& name) const {
  auto stored = record(*this, name, OdDb::kForRead);
  return stored && stateFrom(stored->rbChain()).viewport;
}

// Both results are cleared first, so they are empty if no state carries the mark.
OdResult OdDbLayerStateManager::getLastRestoredLayerState(OdString& name, OdDbObjectId& viewport) const {
  name = {};
  viewport = {};
  OdArray<OdString> names;
  getLayerStateNames(names);
  for (const OdString& candidate : names) {
    const State state = stateFrom(record(*this, candidate, OdDb::kForRead)->rbChain());
    if (!(state.mask & kLastRestored)) continue;
    name = candidate;
    viewport = state.viewport;
    return eOk;
  }
  return eKeyNotFound;
}

// ---- Files: the groups of a state, with group number and value on separate lines, and all references by name ----

static constexpr const wchar_t* fileHeading = L"LAYERSTATE";

OdResult OdDbLayerStateManager::exportLayerState(const OdString& name, const OdString& path) const {
  auto stored = record(*this, name, OdDb::kForRead);
  if (!stored) return eKeyNotFound;
  // These four lines are the header that importLayerState expects; the groups follow from the
  // fifth line on.
  OdString text = formatText(L"0\n%s\n1\n%s\n", fileHeading, name);
  for (const OdResBuf& item : dataOf(byName(stateFrom(stored->rbChain())))) {
    // After byName no ids are left, so whatever isn't text is an integer.
    OdString value = std::holds_alternative<OdString>(item.value) ? item.text() : formatText(L"%d", item.integer());
    // A line break inside a value would shift the pairs of lines after it. It is written as \P,
    // and importing turns that back into a line break.
    value.replace(L"\r", L"");
    value.replace(L"\n", L"\\P");
    text += formatText(L"%d\n%s\n", item.type, value);
  }
  return writeFile(path, utf8(text)) ? eOk : eFileAccessErr;
}

OdResult OdDbLayerStateManager::importLayerState(const OdString& path, OdString& name, bool replaces) {
  name = {};
  std::string bytes;
  OdString text;
  OdResBuf page;
  if (!readFile(path, bytes)) return eFileNotFound;
  // Just text whose encoding wasn't recognised from the bytes is decoded again with the drawing's
  // code page.
  if (decodeText(bytes, text) == TextEncoding::kSystemPage && database_->headerVar(L"DWGCODEPAGE", page))
    text = CodePage(page.text()).decode(bytes);  // the text refers to layers of this drawing, so its code page applies
  const std::vector<OdString> lines = linesOf(text);
  if (lines.size() < 4 || lines[1] != fileHeading || lines[3].empty()) return eBadFileFormat;
  name = lines[3];
  OdResBufList data;
  // Takes lines in pairs of group number and value; a last line without a partner is ignored.
  for (size_t i = 4; i + 1 < lines.size(); i += 2) {
    const int type = int(std::wcstol(lines[i].c_str(), nullptr, 10));
    const bool isText = type == 1 || type == 6 || type == 8 || (type >= 300 && type <= 302);
    // Lines that don't start with a number give 0 and are rejected here, which also catches files
    // whose pairs have shifted.
    if (type <= 0) return eBadLayerStateFile;
    OdString value = lines[i + 1];
    value.replace(L"\\P", L"\n");
    data.push_back(isText ? OdResBuf(type, value) : OdResBuf(type, int64_t(std::wcstoll(value.c_str(), nullptr, 10))));
  }
  // Group 302 separates the state's own data from its layers. Without it, stateFrom would find no
  // layers at all.
  if (std::none_of(data.begin(), data.end(), [](const OdResBuf& item) { return item.type == 302; })) {
    return eBadLayerStateFile;
  }
  if (!replaces && hasLayerState(name)) return eDuplicateKey;
  loadLinetypes(stateFrom(data), *database_, path);
  return store(name, data);
}

OdResult OdDbLayerStateManager::importLayerStateFromDb(const OdString& name, OdDbDatabase* source, bool replaces) {
  if (!source || source == database_) return eInvalidInput;
  auto stored = record(*source->getLayerStateManager(), name, OdDb::kForRead);
  if (!stored) return eKeyNotFound;
  if (!replaces && hasLayerState(name)) return eAlreadyInDb;
  State state = stateFrom(stored->rbChain());
  // Resolved against the source drawing, so that linetypes stored by name get ids and can be
  // copied.
  resolve(state, *source);
  OdDbObjectIdArray linetypes;
  for (const Kept& layer : state.layers)
    if (layer.linetype.isResident()) linetypes.push_back(layer.linetype);
  OdDbIdMapping copies;
  // Linetypes that this drawing already has under the same name are kept. The copies have to exist
  // before store looks them up by name.
  database_->wblockCloneObjects(linetypes, database_->getLinetypeTableId(), copies, OdDb::kDrcIgnore);
  // The ids belong to the source drawing, so the state is handed over by name.
  return store(name, dataOf(byName(state)));
}

// Creates layers that the state contains and the drawing lacks. Impossible for layers of external references.
static void makeMissingLayers(State& state, const OdDbDatabase& drawing) {
  auto layers = drawing.getLayerTable(OdDb::kForWrite);
  for (Kept& kept : state.layers) {
    if (kept.layer || !layers) continue;
    auto made = std::make_unique<OdDbLayerTableRecord>();
    // Layers that can't be created stay in the state by name.
    if (!isValidSymbolName(kept.layerName) || made->setName(kept.layerName) != eOk) continue;
    // apply skips a linetype that is missing, so the new layer needs a valid one beforehand.
    made->setLinetypeObjectId(drawing.getLinetypeContinuousId());
    auto layer = layers->add(std::move(made));
    if (!layer) continue;
    using M = OdDbLayerStateManager;
    // Excludes what the state doesn't provide, above all transparency, which apply would
    // dereference. If both are missing, 0x7FF & ~0x500 leaves 0x2FF.
    const int without = (kept.plotStyle ? 0 : M::kPlotStyle) | (kept.transparency ? 0 : M::kTransparency);
    apply(*layer, kept, M::kAll & ~without);
    kept.layer = layer->objectId();
  }
}

OdResult OdDbLayerStateManager::store(const OdString& name, const OdResBufList& data) {
  State state = stateFrom(data);
  // Storing isn't restoring. Keeping the mark could leave the drawing with two states that claim
  // to be the last restored one.
  state.mask &= ~kLastRestored;
  const Missing missing = resolve(state, *database_);
  // Must follow resolve, since it creates a layer for every entry that still has no id.
  makeMissingLayers(state, *database_);
  auto states = open<OdDbDictionary>(layerStatesDictionaryId(true), OdDb::kForWrite);
  if (!states) return states.status();
  auto stored = states->setAt(name, std::make_unique<OdDbXrecord>());
  if (!stored) return stored.status();
  stored->setFromRbChain(dataOf(state));
  // The state has been stored even if something is reported missing.
  return missing.linetypes ? eLinetypesMissing : missing.plotStyles ? ePlotStylesMissing : eOk;
}

// ---- External references ----

// Layers that exist in every drawing, like "0", don't get the reference's prefix.
void OdDbLayerStateManager::takeStatesOfReference(const OdString& reference, OdDbDatabase& file, const Cloner& cloner) {
  // Prefers the name with the reference's prefix if the table has it, and otherwise asks the
  // cloner.
  const auto nameHere = [&](OdDbObjectId table, const OdString& name) {
    const OdString dependent = reference + L"|" + name;
    return database_->getSymbolTable(table)->getAt(dependent) ? dependent : cloner.nameHere(name);
  };
  const OdDbLayerStateManager& source = *file.getLayerStateManager();
  OdArray<OdString> names;
  // Hidden states of the reference aren't taken over.
  source.getLayerStateNames(names, false);
  for (const OdString& name : names) {
    State state = byName(stateFrom(record(source, name, OdDb::kForRead)->rbChain()));
    // Restoring a reference's state isn't meant to name a current layer for this drawing.
    state.currentLayer = {};
    for (Kept& layer : state.layers) {
      layer.layerName = nameHere(database_->getLayerTableId(), layer.layerName);
      layer.linetypeName = nameHere(database_->getLinetypeTableId(), layer.linetypeName);
    }
    // Drops layers that don't belong to a reference here, so that restoring the state doesn't
    // change this drawing's own layers.
    std::erase_if(state.layers, [&](const Kept& layer) { return !referenceBehind(*database_, layer.layerName); });
    // States that the file itself took from a reference already have a prefix, so the cloner
    // provides their name instead of a second prefix being added.
    store(source.isDependentLayerState(name) ? cloner.nameHere(name) : OdString(reference + L"|" + name),
          dataOf(state));
  }
}

// Layers of references are kept, since they return when the reference is reloaded.
void OdDbLayerStateManager::forgetErasedLayers() {
  OdArray<OdString> names;
  getLayerStateNames(names);
  for (const OdString& name : names) {
    changeState(*this, name, [](State& state) {
      // Entries stored by name have no id and don't count as gone.
      const auto isGone = [](const Kept& layer) { return layer.layer && !layer.layer.isResident(); };
      // Has to come before the removal: a layer such as "Plan|Walls" loses its id here, so isGone
      // no longer applies and the entry survives by name. Other erased layers still have their id
      // and are removed.
      for (Kept& layer : state.layers)
        if (isGone(layer) && nameOfObject(layer.layer).find(L'|') != OdString::npos) keepByName(layer);
      std::erase_if(state.layers, isGone);
    });
  }
}
