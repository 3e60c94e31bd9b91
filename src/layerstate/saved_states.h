// Saved layer states of the drawing: named sets of layer properties.
#pragma once
#include <map>
#include <set>

#include "core/array.h"
#include "core/text.h"
#include "database/id.h"

class OdDbLayerStateManager;

// Layer state as shown in lists.
struct SavedState {
  OdString name, space, description;  // `space` is the layout in which it was saved
  bool isFromReference, equalsDrawing, isHidden;
};
OdArray<SavedState> savedStates(const OdDbLayerStateManager& states, bool withReferences);
OdArray<SavedState> savedStates(bool withReferences = true);

OdDbLayerStateManager& layerStates();  // of the current drawing
OdDbObjectId viewportOfStates();       // active viewport of a layout; null on the Model tab and on the sheet itself
bool hasState(const OdString& name);
bool isFromReference(const OdString& state);
// Replaces an existing state of that name. `mask` selects the properties to restore.
bool saveState(const OdString& name, const OdString& description, int mask);
bool restoreState(const OdString& name, int flags = 0);

// Converts layer states that old drawings store as extended data of their layers.
void convertOldStates();
