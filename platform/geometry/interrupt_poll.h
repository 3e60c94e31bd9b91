// Lets the user stop a long evaluation.
#pragma once
#include <chrono>

#include "geometry/hatch_builder.h"

struct Interrupted {};  // thrown to leave the evaluation from wherever it is

class InterruptPoll {
 public:
  explicit InterruptPoll(OdGeHatchInterrupt* asked) : asked_(asked) {}
  // Cheap enough for every edge: asks about once a millisecond.
  void operator()() {
    if (!asked_) return;
    Clock::time_point now = Clock::now();
    if (now < next_) return;
    if (asked_->isInterrupted(0)) throw Interrupted();
    next_ = Clock::now() + std::chrono::milliseconds(1);
  }

 private:
  using Clock = std::chrono::steady_clock;
  OdGeHatchInterrupt* asked_;
  Clock::time_point next_ = Clock::time_point::min();
};
