// Tools that others have made type commands, too. The user lets each of these start, and what they name he hasn't
// chosen.
#pragma once
#include <functional>

#include "core/text.h"

// As kvedMenuMacro. Before a command starts, or a variable changes, it is asked whether that may be: false ends the
// macro.
using MayStart = std::function<bool(const OdString& name)>;
void runImportedMacro(const OdString& macro, const MayStart& mayStart);
bool isImportedToolAtWork();          // until the last command that it has started is over
bool mayStart(const OdString& name);  // always, while none types
