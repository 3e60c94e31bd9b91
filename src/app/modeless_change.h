#pragma once
#include "core/translation.h"
#include "editor/command_stack.h"

// RAII guard for changes made by a palette: one undo step.
struct ModelessChange : ModelessOperation {
  ModelessChange() : ModelessOperation(Text{41295, L"Property change"}) {}
};
