// The dialog that lets the user choose a colour.
#pragma once
#include "core/color.h"

// False: the user gave up, and the colour is as it was. layerColor: what ByLayer looks like now.
bool chooseColor(OdCmColor& color, bool byLayerAndBlock, const OdCmColor& layerColor);
