// Memory statistics and limits, in bytes.
#pragma once
#include <algorithm>
#include <chrono>
#include <cstddef>
#include <utility>

double systemMemory(const char* what);  // "MemTotal", "MemAvailable", "SwapFree" …; 0 if unknown
// How much a large allocation may take. Beyond it the system would start to end programs, and unsaved work would be
// lost.
double availableMemory();  // respects `ulimit -v`
// Reserved for everything else, above all for saving unsaved work.
double reservedMemory();
void limitToReservedMemory();  // limits a child process that saves work to that reserve
// Budget for data whose size a file determines. Call add() before each allocation with its approximate size: it throws
// std::bad_alloc while there is still memory for everything else, before the system would end the program.
class MemoryBudget {
 public:
  // `later`: how many times its own size the data will need for further processing.
  explicit MemoryBudget(double later) : later_(later) {}
  void add(size_t bytes) {
    if ((bytes_ += ptrdiff_t(bytes)) >= little) look();
  }
  // To be called between steps of unknown size: counts one byte for each nanosecond since the last call.
  void addElapsed() {
    const auto now = std::chrono::steady_clock::now();
    add(size_t(std::clamp<ptrdiff_t>(std::chrono::nanoseconds(now - std::exchange(last_, now)).count(), 0, little)));
  }
  void restart() { *this = MemoryBudget(later_); }

 private:
  static constexpr ptrdiff_t little = 16 << 20, always = 64 << 20;  // `always` is granted however little memory is left
  void look();

  double later_, atFirst_ = 0;  // atFirst_: memory used by the program at the first check
  ptrdiff_t bytes_ = little - always;
  std::chrono::steady_clock::time_point last_ = std::chrono::steady_clock::now();
};
