// Asking for a colour at the command line: 1 to 255, a name, r,g,b, ByLayer, ByBlock.
#pragma once
#include "core/color.h"

// True with a colour; Enter keeps the one passed in. False after Esc.
bool kvedSetColorPrompt(const OdString& prompt, OdCmColor& color, bool byLayerAndBlock);
// A minus before the colour is told apart: negative.
bool kvedSetColorPromptEx(const OdString& prompt, OdCmColor& color, bool byLayerAndBlock, bool& negative);
