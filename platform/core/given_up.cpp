#include "core/given_up.h"

#include <atomic>

#include "core/child_process.h"
#include "core/user_break.h"

static std::atomic<bool> mayGiveUp = false, hasLooked = false;

void letGiveUp(bool may) {
  if (!may) hasLooked = false;
  mayGiveUp = may;
}

bool isGivenUp() {
  if (!mayGiveUp || isAside() || !isMainThread()) return false;
  const bool isTyped = escTypedInWindow ? escTypedInWindow() : userBreak;
  if (hasLooked.exchange(true)) return isTyped;
  if (tellOfLongWork) tellOfLongWork();
  return false;
}

void endIfGivenUp() {
  if (isGivenUp()) throw GivenUpByUser();
}
