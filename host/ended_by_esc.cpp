#include "ended_by_esc.h"

#include <atomic>
#include <cstdlib>
#include <exception>

#include "core/child_process.h"
#include "core/ended_by_esc.h"
#include "core/user_break.h"

static std::atomic<bool> mayEnd = false, hasLooked = false;

void letEscEndWork(bool may) {
  if (!may) hasLooked = false;
  mayEnd = may;
}

#ifndef __SANITIZE_ADDRESS__  // which brings its own
static void endAtEsc() {
  if (isAside() || !isMainThread() || ToItsEnd::isNeeded() || std::uncaught_exceptions()) return;
  mayEnd = false;  // to look at the keyboard takes memory, too
  const bool isTyped = escTypedInWindow ? escTypedInWindow() : userBreak;
  // What was typed ahead, before this had taken long, was meant for something else.
  if (hasLooked.exchange(true) && isTyped) userBreak = 1, throw EndedByEsc();
  mayEnd = true;
}

void* operator new(size_t size) {
  if (mayEnd.load(std::memory_order_relaxed)) endAtEsc();
  if (void* memory = malloc(std::max<size_t>(size, 1))) return memory;
  throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { free(memory); }
void operator delete(void* memory, size_t) noexcept { free(memory); }
#endif
