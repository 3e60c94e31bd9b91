// Work that Esc ends. When it takes more than a moment the user is told so.
#pragma once
#include <chrono>

class LongWork {
 public:
  bool isEnded();  // cheap enough for every step: looks at the keyboard a few times a second

 private:
  using Clock = std::chrono::steady_clock;
  static constexpr std::chrono::milliseconds betweenLooks{150};
  Clock::time_point start_ = Clock::now(), next_ = start_ + betweenLooks;
};
