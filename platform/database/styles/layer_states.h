// Saved sets of layer properties.
#pragma once
#include <optional>

#include "database/database.h"

class Cloner;
class OdDbLayerTableRecord;

// The properties of one layer as a state keeps them. Things are known by id or, from another drawing, by name.
struct LayerInState {
  enum Flags { kOff = 1, kFrozen = 2, kLocked = 4, kPlottable = 8, kNewViewports = 16, kThisViewport = 32 };
  OdDbObjectId layer, linetype, plotStyle;
  OdString layerName, linetypeName, plotStyleName;
  int flags = 0;
  OdCmColor color;
  int lineWeight = OdDb::kLnWtByLwDefault;
  std::optional<OdCmTransparency> transparency;
};

LayerInState layerAsItIs(const OdDbLayerTableRecord& layer, const OdDbObjectIdArray& frozenInViewport = {});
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
  // What is to come back after some layers were isolated: it means those that were there, none that is made later.
  static constexpr wchar_t keptWhileIsolated[] = L"_LAYISO_STATE";
  // Layers that the state lacks may be turned off; its values may go to the viewport alone.
  enum RestoreFlags { kUndefDoNothing = 0, kUndefTurnOff = 1, kAsViewportOverrides = 4 };

  explicit OdDbLayerStateManager(OdDbDatabase* database) : database_(database) {}

  OdDbObjectId layerStatesDictionaryId(bool createIfMissing = false) const;
  OdResult getLayerStateNames(OdArray<OdString>& names, bool withHidden = true, bool withXref = true) const;
  bool hasLayerState(const OdString& name) const;

  OdResult saveLayerState(const OdString& name, int mask, OdDbObjectId viewport = {});  // replaces one of that name
  OdResult restoreLayerState(const OdString& name, OdDbObjectId viewport = {}, int flags = kUndefDoNothing,
                             int mask = kAll);
  OdResult deleteLayerState(const OdString& name);
  OdResult renameLayerState(const OdString& oldName, const OdString& newName);

  OdResult getLayerStateMask(const OdString& name, int& mask) const;
  OdResult setLayerStateMask(const OdString& name, int mask);
  OdResult getLayerStateDescription(const OdString& name, OdString& text) const;
  OdResult setLayerStateDescription(const OdString& name, const OdString& text);
  // Names of the layers that the state holds; inverted: of those that it lacks.
  OdResult getLayerStateLayers(OdArray<OdString>& names, const OdString& state, bool invert = false) const;
  OdResult addLayerStateLayers(const OdString& state, const OdDbObjectIdArray& layers);  // with their present values
  OdResult removeLayerStateLayers(const OdString& state, const OdArray<OdString>& layers);

  // What the state holds, to be changed and put back. All in it are layers of this drawing, with their names.
  OdResult getContents(const OdString& state, std::vector<LayerInState>& layers, OdString& currentLayer) const;
  OdResult setContents(const OdString& state, const std::vector<LayerInState>& layers, const OdString& currentLayer);

  bool compareLayerStateToDb(const OdString& name, OdDbObjectId viewport = {}) const;  // true = equal
  bool isDependentLayerState(const OdString& name) const;
  bool layerStateHasViewportData(const OdString& name) const;
  OdResult getLastRestoredLayerState(OdString& name, OdDbObjectId& viewport) const;

  OdResult exportLayerState(const OdString& name, const OdString& path) const;
  // The name of the state comes back also on failure. eDuplicateKey when it exists already.
  OdResult importLayerState(const OdString& path, OdString& name);
  OdResult importLayerStateFromDb(const OdString& name, OdDbDatabase* source);

  void findNamedLayers();  // in a drawing that has just been read
  void layerWasRenamed(OdDbObjectId layer, const OdString& oldName);
  void forgetErasedLayers();
  // Those of a drawing that is shown in this one come as "reference|state".
  void takeStatesOfReference(const OdString& reference, OdDbDatabase& file, const Cloner& cloner);

 private:
  void markAsRestored(const OdString& name);
  OdResult store(const OdString& name, const OdResBufList& data);

  OdDbDatabase* database_;
};

// Which layers are frozen in a viewport of a sheet. Set by the library that has them.
struct ViewportLayers {
  OdDbObjectIdArray (*frozen)(OdDbObjectId viewport) = nullptr;
  void (*setFrozen)(OdDbObjectId viewport, const OdDbObjectIdArray& layers) = nullptr;
};
extern ViewportLayers viewportLayers;
