#include "editor/refusal.h"

#include "core/translation.h"
#include "core/user_break.h"
#include "editor/command_run.h"
#include "editor/input_queue.h"
#include "editor/session.h"

static std::function<void()>& refusalHandler() {
  static std::function<void()> handler;
  return handler;
}
void onRefusal(std::function<void()> act) { refusalHandler() = std::move(act); }
void noteRefusal() {
  if (refusalHandler()) refusalHandler()();
  // As long as pasted commands are left, one of them was refused. The others rely on it.
  InputQueue ignored;
  ignored.takePasted(session().input);
  if (!ignored.empty()) showPrompt(Text{0, L"\nThe remaining pasted lines were not run."});
}
void printRefusal(const OdString& reason) {
  kvedPrompt(userBreak ? OdString(Text{0, L"\nCancelled before it was finished."}) : reason);
  noteRefusal();
}
