// Mutex that does nothing in a forked child process (core/child_process.h). The child has only one thread, but another
// thread of the parent may have held the mutex at the fork, and it would never be released in the child.
#pragma once
#include <mutex>

#include "core/child_process.h"

template <class Mutex = std::mutex>
class ThreadLock {
 public:
  void lock() {
    if (!isChildProcess()) mutex_.lock();
  }
  void unlock() {
    if (!isChildProcess()) mutex_.unlock();
  }

 private:
  Mutex mutex_;
};
