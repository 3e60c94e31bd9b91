// The command DEFAULTSCALELIST: edits the default lists of annotation scales.
#include "core/translation.h"
#include "editor/output.h"
#include "host_commands.h"
#include "services/default_scales.h"

void addDefaultScalesCommand() {
  addHostCommand(L"DEFAULTSCALELIST", [] {
    if (!editDefaultScaleList()) kvutPrintf(Text{0, L"\nThe command module for scale lists is not loaded."});
  });
}
