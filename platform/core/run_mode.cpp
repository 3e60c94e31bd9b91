#include "core/run_mode.h"

static RunMode current = RunMode::kScript;

RunMode runMode() { return current; }
void setRunMode(RunMode mode) { current = mode; }
