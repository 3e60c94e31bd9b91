// Layer states: named snapshots of layer properties that can be restored later.
#pragma once
#include <optional>

#include "database/database.h"

class Cloner;
class OdDbLayerTableRecord;

// The properties of one layer in a state. Refers to layers, linetypes and plot styles by id, or by name if the state
// comes from another drawing.
struct LayerInState {
  enum Flags { kOff = 1, kFrozen = 2, kLocked = 4, kPlottable = 8, kNewViewports = 16, kThisViewport = 32 };
  OdDbObjectId layer, linetype, plotStyle;
  OdString layerName, linetypeName, plotStyleName;
  int flags = 0;
  OdCmColor color;
  int lineWeight = OdDb::kLnWtByLwDefault;
  std::optional<OdCmTransparency> transparency;
};

LayerInState currentStateOfLayer(const OdDbLayerTableRecord& layer, const OdDbObjectIdArray& frozenInViewport = {});
void changeLayer(OdDbLayerTableRecord& layer, const LayerInState& wanted);

class OdDbLayerStateManager {
 public:
  enum Mask {
    kOn = 1,
    kFrozen = 2,
    kLocked = 4,
    kPlot = 8,
    kNewViewport = 0x10,
    kColor = 0x20,
    kLineType = 0x40,
    kLineWeight = 0x80,
    kPlotStyle = 0x100,
    kCurrentViewport = 0x200,
    kTransparency = 0x400,
    kAll = 0x7FF,
    kStateIsHidden = 0x8000,
    kLastRestored = 0x10000
  };
  // Name of the hidden state that LAYISO saves and LAYUNISO restores. Layers created later aren't part of it, even if
  // they have the same name as an erased one.
  static constexpr wchar_t keptWhileIsolated[] = L"_LAYISO_STATE";
  // What restoring does with layers that the state doesn't contain, and whether the values become
  // overrides of the viewport.
  enum RestoreFlags { kUndefDoNothing = 0, kUndefTurnOff = 1, kAsViewportOverrides = 4 };

  explicit OdDbLayerStateManager(OdDbDatabase* database) : database_(database) {}

  OdDbObjectId layerStatesDictionaryId(bool createIfMissing = false) const;
  OdResult getLayerStateNames(OdArray<OdString>& names, bool withHidden = true, bool withXref = true) const;
  bool hasLayerState(const OdString& name) const;

  // Replaces an existing state of that name.
  OdResult saveLayerState(const OdString& name, int mask, OdDbObjectId viewport = {});
  // In a viewport, a mask without kOn and kFrozen freezes the hidden layers there only.
  OdResult restoreLayerState(const OdString& name, OdDbObjectId viewport = {}, int flags = kUndefDoNothing,
                             int mask = kAll);
  OdResult deleteLayerState(const OdString& name);
  OdResult renameLayerState(const OdString& oldName, const OdString& newName);

  OdResult getLayerStateMask(const OdString& name, int& mask) const;
  OdResult setLayerStateMask(const OdString& name, int mask);
  OdResult getLayerStateDescription(const OdString& name, OdString& text) const;
  OdResult setLayerStateDescription(const OdString& name, const OdString& text);
  // Names of the layers in the state; with invert, of all others.
  OdResult getLayerStateLayers(OdArray<OdString>& names, const OdString& state, bool invert = false) const;
  // With their current properties.
  OdResult addLayerStateLayers(const OdString& state, const OdDbObjectIdArray& layers);
  OdResult removeLayerStateLayers(const OdString& state, const OdArray<OdString>& layers);

  // Reads and writes the layers of a state for editing. All of them exist in this drawing, with valid ids and names.
  OdResult getContents(const OdString& state, std::vector<LayerInState>& layers, OdString& currentLayer) const;
  OdResult setContents(const OdString& state, const std::vector<LayerInState>& layers, const OdString& currentLayer);

  // True if the current properties match the state.
  bool compareLayerStateToDb(const OdString& name, OdDbObjectId viewport = {}) const;
  bool isDependentLayerState(const OdString& name) const;
  bool layerStateHasViewportData(const OdString& name) const;
  OdResult getLastRestoredLayerState(OdString& name, OdDbObjectId& viewport) const;

  OdResult exportLayerState(const OdString& name, const OdString& path) const;
  // The name of the state comes back also on failure. eDuplicateKey when it exists and is not to be replaced.
  OdResult importLayerState(const OdString& path, OdString& name, bool replaces = false);
  OdResult importLayerStateFromDb(const OdString& name, OdDbDatabase* source, bool replaces = false);

  void findNamedLayers();  // resolves layer names after reading a drawing
  void layerWasRenamed(OdDbObjectId layer, const OdString& oldName);
  void forgetErasedLayers();
  // Copies the states of a reference's drawing as "reference|state".
  void takeStatesOfReference(const OdString& reference, OdDbDatabase& file, const Cloner& cloner);

 private:
  void markAsRestored(const OdString& name);
  OdResult store(const OdString& name, const OdResBufList& data);

  OdDbDatabase* database_;
};

// Access to the layers that are frozen in a layout viewport. Set by the entities library.
struct ViewportLayers {
  OdDbObjectIdArray (*frozen)(OdDbObjectId viewport) = nullptr;
  void (*setFrozen)(OdDbObjectId viewport, const OdDbObjectIdArray& layers) = nullptr;
};
extern ViewportLayers viewportLayers;
