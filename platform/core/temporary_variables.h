// Values that variables had before a command changed them for its own prompts, with TemporaryVariable or saveSysVar.
#pragma once
#include "core/variables.h"

void noteFormerValue(const void* owner, VariableName name, const OdResBuf& value);
void forgetFormerValue(const void* owner);  // the last one that it noted
// Gives the drawing's variables these values again, in a process that saves it while a command runs.
void restoreFormerValues();
