// What the loops for the three kinds of arrays have in common.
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
  bool ignoresShift = false;        // a grip picked with Shift is left alone
  std::function<void()> beginPass;  // before each question
  std::vector<ArrayOption> options;
};
// Grips and options until Enter, Esc or eXit.
void runGripLoop(OdDbObjectId array, OdDbObjectId body, const GripLoop& loop);
