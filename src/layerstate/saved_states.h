// The layer states of the drawing: saved sets of layer properties.
#pragma once
#include <map>
#include <set>

#include "core/array.h"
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

// States that old drawings keep with their layers become real ones.
void convertOldStates();
