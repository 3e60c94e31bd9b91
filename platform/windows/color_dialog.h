// The modal dialog to choose a colour.
#pragma once
#include "core/color.h"

// Returns false if the user cancelled; `color` is unchanged then. layerColor is the current colour of the layer, shown
// for ByLayer.
bool chooseColor(OdCmColor& color, bool byLayerAndBlock, const OdCmColor& layerColor);
