// The prompt loop shared by the three array types.
#pragma once
#include <functional>

#include "array/array_data.h"
#include "core/translation.h"

void showArrayType(const ArrayRun& run);

struct ArrayOption {
  const wchar_t* word;
  std::function<void()> run;
};
struct GripLoop {
  OdString keywords, prompt;
  bool ignoresShift = false;        // ignores grips picked with Shift
  std::function<void()> beginPass;  // called before each prompt
  std::vector<ArrayOption> options;
};
// Handles grips and options until Enter, Esc or eXit.
void runGripLoop(OdDbObjectId array, OdDbObjectId body, const GripLoop& loop);
