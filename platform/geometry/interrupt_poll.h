// Lets the user cancel a long evaluation: by Esc, or through the given callback.
#pragma once
#include <chrono>

#include "core/long_work.h"
#include "geometry/hatch_builder.h"

struct Interrupted {};  // thrown to abort the evaluation

class InterruptPoll {
 public:
  explicit InterruptPoll(OdGeHatchInterrupt* asked) : asked_(asked) {}
  void operator()() {  // cheap enough to be called for every edge
    if (asked_ ? isInterrupted() : work_.isCancelled()) throw Interrupted();
  }

 private:
  bool isInterrupted() {  // calls the callback about once a millisecond
    if (std::chrono::steady_clock::now() < next_) return false;
    const bool ends = asked_->isInterrupted(0);
    next_ = std::chrono::steady_clock::now() + std::chrono::milliseconds(1);
    return ends;
  }

  OdGeHatchInterrupt* asked_;
  LongWork work_;
  std::chrono::steady_clock::time_point next_;
};
