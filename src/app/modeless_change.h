#pragma once
#include "core/translation.h"
#include "editor/command_stack.h"

// Around each change that a palette makes.
struct ModelessChange : ModelessOperation {
  ModelessChange() : ModelessOperation(Text{41295, L"Property change"}) {}
};
