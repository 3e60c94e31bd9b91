// Macros of tools imported from other users. The user must permit each command they start, and files that they name
// don't count as chosen by the user.
#pragma once
#include <functional>

#include "core/text.h"

// Like kvedMenuMacro, but calls mayStart before each command and each change of a system variable. If it returns false,
// the macro ends.
using MayStart = std::function<bool(const OdString& name)>;
void runImportedMacro(const OdString& macro, const MayStart& mayStart);
void endImportedTool();               // and drops its macros
bool isImportedToolRunning();         // until the last command started by the tool has ended
bool mayStart(const OdString& name);  // true if no imported tool is running
