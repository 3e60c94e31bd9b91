// Prints the duration of a function call.
#pragma once
#include <chrono>
#include <cstdio>

template <class Work>
void measure(const char* what, Work&& work) {
  auto start = std::chrono::steady_clock::now();
  work();
  std::printf("%-24s %10.3f ms\n", what,
              std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
}
