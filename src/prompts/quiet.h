// A program with CMDECHO 0 runs the command: it reads results from variables, and wants no reports and menus.
#pragma once
#include "core/variables.h"
#include "editor/command_stack.h"

inline bool isQuiet() { return lmutads::isCalledLispOrArx() && !shortVariable(L"CMDECHO"); }
