// The layer states of the drawing: saved sets of layer properties.
#pragma once
#include <map>
#include <set>

#include "core/array.h"
#include "core/color.h"
#include "core/text.h"
#include "database/id.h"

class OdDbLayerStateManager;

// As lists show one.
struct SavedState {
  OdString name, space, description;  // the space that it was saved in
  bool isFromReference, equalsDrawing, isHidden;
};
OdArray<SavedState> savedStates(const OdDbLayerStateManager& states, bool withReferences);
OdArray<SavedState> savedStates(bool withReferences = true);

OdDbLayerStateManager& layerStates();  // of the current drawing
OdDbObjectId viewportOfStates();       // the one at work on a sheet; null on the Model tab
bool hasState(const OdString& name);
bool isFromReference(const OdString& state);
// Replaces one of that name. The mask tells what a restore brings back.
bool saveState(const OdString& name, const OdString& description, int mask);
bool restoreState(const OdString& name, int flags = 0);

// The user may have hidden a layer after the state was made, or one of his own may bear the name that a partner's state
// tells: what shows or plots by a state and didn't before is told, what the screen shows while pages, or viewports that
// are made from then on, no longer do, and what looks different: the screen shows white and black alike, pages don't.
class ShownLayers {
 public:
  explicit ShownLayers(OdDbObjectId viewport = viewportOfStates());
  void tellChanges() const;

 private:
  enum How { kSeen, kSeenInViewport, kPlotted, kSeenInNewViewports };
  OdDbObjectId viewport_, current_;
  std::set<std::pair<OdDbObjectId, How>> all_;
  using Look = std::tuple<OdCmEntityColor, OdDbObjectId, OdDb::LineWeight, OdCmTransparency, OdDbObjectId>;
  std::map<std::pair<OdDbObjectId, OdDbObjectId>, Look> looks_;  // by layer, of its own and in the viewport
};

// States that old drawings keep with their layers become real ones.
void convertOldStates();
