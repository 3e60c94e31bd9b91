// Asking for a text that is to stand in the drawing. Expressions in it are evaluated only with TEXTEVAL; names are
// asked for with kvedGetString, which always takes them.
#pragma once
#include "editor/input.h"
#include "editor/session.h"

inline HostStatus kvedGetDrawingText(const OdString& prompt, OdString& text) {
  session().asksForDrawing = true;
  return kvedGetString(true, prompt, text);
}
// RTTOOLONG when it is longer.
inline HostStatus kvedGetDrawingText(const OdString& prompt, OdString& text, int longest) {
  session().asksForDrawing = true;
  return kvedGetStringB(true, prompt, text, longest);
}
