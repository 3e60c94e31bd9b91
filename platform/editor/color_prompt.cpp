#include "editor/color_prompt.h"

#include "editor/input.h"
#include "editor/output.h"

bool kvedSetColorPromptEx(const OdString& prompt, OdCmColor& color, bool byLayerAndBlock, bool& negative) {
  for (;;) {
    OdString text;
    kvedInitGet(kAnyText);
    const HostStatus status = kvedGetKword(prompt.empty() ? OdString(L"\nColor: ") : prompt, text);
    if (status == RTNONE) return true;
    if (status != RTNORM) return false;
    negative = text.starts_with(L"-");
    if (colorFromText(negative ? text.mid(1) : text, byLayerAndBlock, color)) return true;
    kvedPrompt(L"\nA color is a number from 1 to 255, a name, or red,green,blue.");
  }
}

bool kvedSetColorPrompt(const OdString& prompt, OdCmColor& color, bool byLayerAndBlock) {
  for (;;) {
    bool negative = false;
    OdCmColor chosen = color;
    if (!kvedSetColorPromptEx(prompt, chosen, byLayerAndBlock, negative)) return false;
    if (negative) continue;
    color = chosen;
    return true;
  }
}
