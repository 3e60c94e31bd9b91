// Prompts for texts that are added to the drawing. Expressions in them are evaluated only if TEXTEVAL is set. For names
// use kvedGetString, which never evaluates them.
#pragma once
#include "editor/input.h"
#include "editor/session.h"

// If the user clicks on a tool, the text typed so far is accepted; an empty one cancels the prompt.
inline HostStatus kvedGetDrawingText(const OdString& prompt, OdString& text) {
  session().asksForDrawing = EditorSession::kText;
  return kvedGetString(true, prompt, text);
}
// For additional lines, and for prompts where Enter keeps an existing text: clicking on a tool does the same as Enter.
inline HostStatus kvedGetOptionalText(const OdString& prompt, OdString& text) {
  session().asksForDrawing = EditorSession::kOptionalText;
  return kvedGetString(true, prompt, text);
}
// Call after a prompt was cancelled: whether to keep the text entered before. True if the user clicked on a tool or is
// closing the program, false after Esc.
inline bool isTextKept() { return isUserLeaving() || session().input.isInMacro(); }
// Returns RTTOOLONG if the text is longer.
inline HostStatus kvedGetDrawingText(const OdString& prompt, OdString& text, int longest) {
  session().asksForDrawing = EditorSession::kText;
  return kvedGetStringB(true, prompt, text, longest);
}
