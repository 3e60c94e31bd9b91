// Lets the user cancel work that blocks the program for a long time.
#pragma once
#include "core/result.h"

// True once the program hasn't responded for some seconds, unsaved work has been backed up, and Esc was pressed after
// that. Earlier Esc presses don't count; the first call to notice this informs the user. Cheap enough for every loop of
// unknown length.
bool isCancelledByUser();
void allowCancelling(bool may);  // set by the watchdog

// Ends the command and rolls it back. Called before each object is measured, as a file may contain many slow ones.
class CancelledByUser final : public OdError {
 public:
  CancelledByUser() : OdError(eAttachCancelled) {}
};
void throwIfCancelled();
