#include "editor/imported_tool.h"

#include "editor/command_run.h"
#include "editor/document.h"
#include "editor/session.h"

// Permission check of the running imported tool; empty if there is none. Never destroyed, since the module that set it
// may be unloaded earlier.
static MayStart& mayToolStart = *new MayStart;

bool isImportedToolRunning() { return bool(mayToolStart); }
bool mayStart(const OdString& name) {
  const bool isByUser = !session().input.tookMacro() && !session().evaluating;
  if (!mayToolStart || isByUser || mayToolStart(name)) return true;
  session().input.dropMacro();
  return false;
}

void runImportedMacro(const OdString& macro, const MayStart& mayStart) {
  kvedMenuMacro(macro);
  mayToolStart = mayStart;
}

void endImportedTool() {
  mayToolStart = nullptr;
  // The tool may have left a macro in another document.
  for (const auto& document : kvDocManagerPtr()->documents()) document->input().dropMacro();
}
