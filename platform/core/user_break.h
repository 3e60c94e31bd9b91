// Whether Esc was pressed since the last prompt, command, key or click. Cheap enough for every long loop.
#pragma once
#include <csignal>

bool isEscTyped();
extern volatile std::sig_atomic_t userBreak;  // may be set by a signal handler
extern bool (*escTypedInWindow)();            // null without a window
// RAII guard for work that the user hasn't asked for, such as finding objects under the mouse. It is then cancelled by
// any input of this kind, not only by Esc.
enum Input { kMouse = 1, kKeys = 2 };
class CancelledByInput {
 public:
  explicit CancelledByInput(int input);
  ~CancelledByInput();
  bool hasArrived() const;

 private:
  const int before_;
};
extern int waitingInput;  // updated with each check for Esc
// Called several times a second while the program waits for a child process that Esc can end and that takes more than a
// moment. Null without a user interface.
extern void (*reportLongWork)();
