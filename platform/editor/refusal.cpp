#include "editor/refusal.h"

#include "core/translation.h"
#include "core/user_break.h"
#include "editor/command_run.h"
#include "editor/session.h"

static std::function<void()>& refusalHandler() {
  static std::function<void()> handler;
  return handler;
}
void onRefusal(std::function<void()> act) { refusalHandler() = std::move(act); }
void noteRefusal() {
  if (refusalHandler()) refusalHandler()();
  // The other commands of a pasted list rely on the refused one. Drawings dropped together are opened independently.
  if (session().input.dropRestOfPaste()) showPrompt(Text{0, L"\nThe remaining pasted lines were not run."});
}
void printRefusal(const OdString& reason) {
  kvedPrompt(userBreak ? OdString(Text{0, L"\nCancelled before it was finished."}) : reason);
  noteRefusal();
}
