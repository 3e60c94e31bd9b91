// Asking for a text that is to stand in the drawing. Expressions in it are evaluated only with TEXTEVAL; names are
// asked for with kvedGetString, which always takes them.
#pragma once
#include "editor/input.h"
#include "editor/session.h"

// A click on a tool takes over what was written so far. Where nothing was, it cancels.
inline HostStatus kvedGetDrawingText(const OdString& prompt, OdString& text) {
  session().asksForDrawing = EditorSession::kText;
  return kvedGetString(true, prompt, text);
}
// For further lines, and where Enter keeps a text that is there: so does a click on a tool.
inline HostStatus kvedGetOptionalText(const OdString& prompt, OdString& text) {
  session().asksForDrawing = EditorSession::kOptionalText;
  return kvedGetString(true, prompt, text);
}
// After a question that is cancelled: whether a text written before it stays, as it shows. It does when the user clicks
// on a tool or leaves the program, not after his own Esc.
inline bool isTextKept() { return isUserLeaving() || session().input.isInMacro(); }
// RTTOOLONG when it is longer.
inline HostStatus kvedGetDrawingText(const OdString& prompt, OdString& text, int longest) {
  session().asksForDrawing = EditorSession::kText;
  return kvedGetStringB(true, prompt, text, longest);
}
