// Functions that the options of -LAYER share.
#pragma once
#include <functional>

#include "core/array.h"
#include "core/result.h"
#include "core/text.h"
#include "database/id.h"

class OdDbLayerTableRecord;
class OdLyLayerFilter;

// Service for other modules. Returns a HostStatus.
extern "C" int kvStartSubLayerCmd();

struct LayerOptions {
  bool interactive = true;  // whether Enter starts an object selection; false if a LISP expression runs the command
};

// A layer for matching by name.
struct ListedLayer {
  OdDbObjectId id;
  OdString name;
};
using ListedLayers = OdArray<ListedLayer>;
ListedLayers allLayers();                                        // includes hidden layers
ListedLayers layersMatching(const OdArray<OdString>& patterns);  // without duplicates, in the order of the patterns
OdArray<OdString> splitNames(const OdString& typed);             // splits at commas and tabs, and removes empty names
HostStatus layersOfSelection(OdArray<OdString>& names);          // asks for objects; returns RTCAN if cancelled

// Asks for a trimmed text that can contain blanks. Returns RTNORM or RTCAN.
HostStatus askNames(const OdString& prompt, OdString& answer);
// Asks for layer names and changes these layers; Enter means the current layer. Shows a message if no layer matches.
HostStatus changeLayers(const OdString& prompt, const std::function<void(OdDbLayerTableRecord&)>& change);
void printNoMatch(const OdString& typed);

// The options of -LAYER. Afterwards, the command returns to its prompt, unless a filter option returns RTCAN.
void layerOptionList();
void layerOptionOn(), layerOptionOff(const LayerOptions&), layerOptionFreeze(const LayerOptions&), layerOptionThaw(),
    layerOptionLock(const LayerOptions&), layerOptionUnlock(const LayerOptions&);
void layerOptionMake(), layerOptionSet(const LayerOptions&), layerOptionNew(), layerOptionRename(),
    layerOptionTemplate(), layerOptionDelete(const LayerOptions&), layerOptionReconcile(const LayerOptions&);
void layerOptionColor(), layerOptionLtype(), layerOptionLWeight(), layerOptionTransparency(), layerOptionPlot(),
    layerOptionMaterial(), layerOptionPStyle(), layerOptionDescription();
HostStatus layerOptionFilter();                     // RTCAN ends the command
OdString shownName(const OdLyLayerFilter& filter);  // translates the names of built-in filters
void layerOptionState();
