// Runs a function when the program starts, or when the module with this constant is loaded:
//   static const AtStart registered([] { addDefaultContents(addScales); });
#pragma once

struct AtStart {
  explicit AtStart(void (*run)()) { run(); }
};
