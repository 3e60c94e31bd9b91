// What the options of -LAYER share.
#pragma once
#include <functional>

#include "core/array.h"
#include "core/result.h"
#include "core/text.h"
#include "database/id.h"

class OdDbLayerTableRecord;
class OdLyLayerFilter;

// From other modules; the result is a HostStatus.
extern "C" int kvStartSubLayerCmd();

struct LayerOptions {
  bool interactive = true;  // Enter may start a selection; not while an expression runs the command
};

// One layer, as patterns find it.
struct ListedLayer {
  OdDbObjectId id;
  OdString name;
};
using ListedLayers = OdArray<ListedLayer>;
ListedLayers allLayers();                                        // hidden ones too
ListedLayers layersMatching(const OdArray<OdString>& patterns);  // each once, in the order of the patterns
OdArray<OdString> splitNames(const OdString& typed);             // at commas and tabs, without empty ones
HostStatus layersOfSelection(OdArray<OdString>& names);          // asks for objects; RTCAN when the user gave up

// RTCAN or the trimmed answer, with blanks inside.
HostStatus askNames(const OdString& prompt, OdString& answer);
// The layers of a list; the current one on Enter. Says so when a list names none.
HostStatus changeLayers(const OdString& prompt, const std::function<void(OdDbLayerTableRecord&)>& change);
void tellNoMatch(const OdString& typed);

// The options. A result other than RTCAN leads back to the prompt, and so does that, but for filters.
void layerOptionList();
void layerOptionOn(), layerOptionOff(const LayerOptions&), layerOptionFreeze(const LayerOptions&), layerOptionThaw(),
    layerOptionLock(const LayerOptions&), layerOptionUnlock(const LayerOptions&);
void layerOptionMake(), layerOptionSet(const LayerOptions&), layerOptionNew(), layerOptionRename(),
    layerOptionTemplate(), layerOptionDelete(const LayerOptions&), layerOptionReconcile(const LayerOptions&);
void layerOptionColor(), layerOptionLtype(), layerOptionLWeight(), layerOptionTransparency(), layerOptionPlot(),
    layerOptionMaterial(), layerOptionPStyle(), layerOptionDescription();
HostStatus layerOptionFilter();                     // RTCAN ends the command
OdString shownName(const OdLyLayerFilter& filter);  // the built-in ones in the user's words
void layerOptionState();
