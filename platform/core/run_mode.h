// Who works with the program. Commands ask nothing while a script runs, and show dialogs only to users of the window.
// Whether there is a screen to draw on is a different matter: see windows/screen.h.
#pragma once

enum class RunMode { kScript, kConsole, kWindow };
RunMode runMode();  // kScript until it is set
void setRunMode(RunMode mode);
inline bool isInteractive() { return runMode() != RunMode::kScript; }
inline bool isInWindow() { return runMode() == RunMode::kWindow; }
