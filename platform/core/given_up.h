// Work that has taken so long that the user may want his window back.
#pragma once
#include "core/result.h"

// The program didn't answer for some seconds, unsaved work was copied, and Esc was pressed since then. Esc that was
// typed ahead doesn't count, and the first who asks tells the user of it. Cheap: ask in loops of which nobody knows how
// long they take.
bool isGivenUp();
void letGiveUp(bool may);  // by whoever watches the program

// Ends the command, which is taken back. Asked before each object that is measured: a file may hold many that take
// long.
class GivenUpByUser final : public OdError {
 public:
  GivenUpByUser() : OdError(eAttachCancelled) {}
};
void endIfGivenUp();
