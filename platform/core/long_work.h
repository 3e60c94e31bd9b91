// Makes a long loop cancellable with Esc. The user is told so when it takes more than a moment.
#pragma once
#include <chrono>

class LongWork {
 public:
  bool isCancelled();  // cheap enough for every iteration: checks the keyboard only a few times a second

 private:
  using Clock = std::chrono::steady_clock;
  static constexpr std::chrono::milliseconds betweenLooks{150};
  Clock::time_point start_ = Clock::now(), next_ = start_ + betweenLooks;
};
