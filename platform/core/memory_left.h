// What the system tells of memory, in bytes.
#pragma once
#include <cstddef>

double systemMemory(const char* what);  // "MemTotal", "MemAvailable", "SwapFree" …; 0: it doesn't tell
// What a large thing may still take before the system ends programs: then unsaved work would go with this one.
double memoryLeft();  // `ulimit -v` counts, too
// What a file makes as large as it likes says so bit by bit, each time before it takes about so many bytes. That fails
// (std::bad_alloc) while there is still memory for all else: otherwise the system would end the program.
class WantedMemory {
 public:
  // What is done with it later takes so many times the memory that it has taken itself.
  explicit WantedMemory(double later) : later_(later) {}
  void add(size_t bytes) {
    if ((bytes_ += ptrdiff_t(bytes)) >= little) look();
  }

 private:
  static constexpr ptrdiff_t little = 16 << 20, always = 64 << 20;  // small things are made however little is left
  void look();

  double later_, atFirst_ = 0;  // what the program had then
  ptrdiff_t bytes_ = little - always;
};
