// What the system tells of memory, in bytes.
#pragma once
#include <algorithm>
#include <chrono>
#include <cstddef>
#include <utility>

double systemMemory(const char* what);  // "MemTotal", "MemAvailable", "SwapFree" …; 0: it doesn't tell
// What a large thing may still take before the system ends programs: then unsaved work would go with this one.
double memoryLeft();  // `ulimit -v` counts, too
// What is kept for all else serves first of all to save unsaved work.
double memoryToSaveWork();
void keepToMemoryLeft();  // whatever this process, made for that, may take from now on
// What a file makes as large as it likes says so bit by bit, each time before it takes about so many bytes. That fails
// (std::bad_alloc) while there is still memory for all else: otherwise the system would end the program.
class WantedMemory {
 public:
  // What is done with it later takes so many times the memory that it has taken itself.
  explicit WantedMemory(double later) : later_(later) {}
  void add(size_t bytes) {
    if ((bytes_ += ptrdiff_t(bytes)) >= little) look();
  }
  // Between things that don't tell their size: making them takes about a byte in a nanosecond.
  void goOn() {
    const auto now = std::chrono::steady_clock::now();
    add(size_t(std::clamp<ptrdiff_t>(std::chrono::nanoseconds(now - std::exchange(last_, now)).count(), 0, little)));
  }
  void beginAnew() { *this = WantedMemory(later_); }

 private:
  static constexpr ptrdiff_t little = 16 << 20, always = 64 << 20;  // small things are made however little is left
  void look();

  double later_, atFirst_ = 0;  // what the program had then
  ptrdiff_t bytes_ = little - always;
  std::chrono::steady_clock::time_point last_ = std::chrono::steady_clock::now();
};
