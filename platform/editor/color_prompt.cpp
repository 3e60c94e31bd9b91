#include "editor/color_prompt.h"

#include "core/translation.h"
#include "editor/input.h"
#include "editor/refusal.h"
#include "windows/color_combo_box.h"

bool kvedSetColorPromptEx(const OdString& prompt, OdCmColor& color, bool byLayerAndBlock, bool& negative) {
  OdString question = prompt.empty() ? OdString(Text{9300051, L"\nColor"}) : prompt;
  question.trimRight(L" :");
  if (question.find(L'<') == question.npos) {
    if (byLayerAndBlock) question += OdString(Text{9300052, L" or [ByLayer/ByBlock]"});
    if (byLayerAndBlock || !color.isByLayer()) question += formatText(L" <%s>", colorInWords(color));
  }
  question += L": ";
  for (;;) {
    OdString text;
    kvedInitGet(kAnyText);
    const HostStatus status = kvedGetKword(question, text);
    if (status == RTNONE) return true;
    if (status != RTNORM) return false;
    negative = text.starts_with(L"-");
    if (colorFromAnswer(negative ? text.mid(1) : text, byLayerAndBlock, color)) return true;
    refuse(byLayerAndBlock
               ? Text{9300053, L"\nA color is a number from 1 to 255, a name, red,green,blue, ByLayer or ByBlock."}
               : Text{9300054, L"\nA color is a number from 1 to 255, a name, or red,green,blue."});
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
