// Lets the user stop a long evaluation: by Esc, unless somebody else is asked.
#pragma once
#include <chrono>

#include "core/user_break.h"
#include "geometry/hatch_builder.h"

struct Interrupted {};  // thrown to leave the evaluation from wherever it is

class InterruptPoll {
 public:
  explicit InterruptPoll(OdGeHatchInterrupt* asked) : asked_(asked) {}
  // Cheap enough for every edge: asks about once a millisecond.
  void operator()() {
    const Clock::time_point now = Clock::now();
    if (now < next_) return;
    if (asked_ ? asked_->isInterrupted(0) : isEndedByEsc(now)) throw Interrupted();
    next_ = Clock::now() + (asked_ ? std::chrono::milliseconds(1) : betweenLooks);
  }

 private:
  using Clock = std::chrono::steady_clock;
  static constexpr std::chrono::milliseconds betweenLooks{150};  // at the keyboard

  bool isEndedByEsc(Clock::time_point now) const {
    if (isEscTyped()) return true;  // what is told below lets windows take the key
    const double seconds = std::chrono::duration<double>(now - start_).count();
    if (seconds > 1 && tellOfLongWork) tellOfLongWork(seconds);
    return false;
  }

  OdGeHatchInterrupt* asked_;
  Clock::time_point start_ = Clock::now(), next_ = asked_ ? start_ : start_ + betweenLooks;
};
