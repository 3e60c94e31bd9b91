// Command-line prompt for a colour: 1 to 255, a name, r,g,b, ByLayer, ByBlock, or one of a colour book.
#pragma once
#include "core/color.h"

// Returns true with a colour; Enter keeps the one passed in. Returns false after Esc.
bool kvedSetColorPrompt(const OdString& prompt, OdCmColor& color, bool byLayerAndBlock);
// Also accepts a minus sign before the colour and reports it in `negative`.
bool kvedSetColorPromptEx(const OdString& prompt, OdCmColor& color, bool byLayerAndBlock, bool& negative);
// Prompts for a colour book and the name of a colour in it. Returns false if the user gives up.
bool promptColorBookColor(OdCmColor& color);
