// Work that takes very long ends at Esc wherever it asks for memory, as if there were none left.
#pragma once
#include <new>

struct EndedByEsc : std::bad_alloc {};

// While it lives Esc waits: what is begun here has to come to its end.
class ToItsEnd {
 public:
  ToItsEnd();
  ~ToItsEnd();
  ToItsEnd(const ToItsEnd&) = delete;
  static bool isNeeded();  // by this thread
};
