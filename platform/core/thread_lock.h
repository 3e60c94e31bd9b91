// Keeps the threads of this program apart. A process aside (core/child_process.h) has one, and takes no lock: another
// thread may have held it when that process was made, and would never give it back there.
#pragma once
#include <mutex>

#include "core/child_process.h"

template <class Mutex = std::mutex>
class ThreadLock {
 public:
  void lock() {
    if (!isAside()) mutex_.lock();
  }
  void unlock() {
    if (!isAside()) mutex_.unlock();
  }

 private:
  Mutex mutex_;
};
