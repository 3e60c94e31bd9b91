// True if a program runs the command with CMDECHO 0: no reports and menus are wanted, since it reads results from
// variables.
#pragma once
#include "core/variables.h"
#include "editor/command_stack.h"

inline bool isQuiet() { return lmutads::isCalledLispOrArx() && !shortVariable(L"CMDECHO"); }
