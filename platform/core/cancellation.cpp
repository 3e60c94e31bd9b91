#include "core/cancellation.h"

#include <atomic>

#include "core/child_process.h"
#include "core/user_break.h"

static std::atomic<bool> mayCancel = false, hasLooked = false;

void allowCancelling(bool may) {
  if (!may) hasLooked = false;
  mayCancel = may;
}

bool isCancelledByUser() {
  if (!mayCancel || isChildProcess() || !isMainThread()) return false;
  const bool isTyped = escTypedInWindow ? escTypedInWindow() : userBreak;
  if (hasLooked.exchange(true)) return isTyped;
  if (reportLongWork) reportLongWork();
  return false;
}

void throwIfCancelled() {
  if (isCancelledByUser()) throw CancelledByUser();
}
