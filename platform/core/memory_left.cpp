#include "core/memory_left.h"

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <string>

double systemMemory(const char* what) {
  std::ifstream facts("/proc/meminfo");
  double kilobytes;
  for (std::string name; facts >> name >> kilobytes; facts.ignore(80, '\n'))
    if (name == std::string(what) + ":") return kilobytes * 1024;
  return 0;
}

static double leftByLimit() {
  rlimit limit;
  if (getrlimit(RLIMIT_AS, &limit) != 0 || limit.rlim_cur == RLIM_INFINITY) return HUGE_VAL;
  double pages = 0;
  std::ifstream("/proc/self/statm") >> pages;
  return double(limit.rlim_cur) - pages * double(sysconf(_SC_PAGESIZE));
}

double memoryLeft() {
  const double all = systemMemory("MemTotal");
  if (!all) return leftByLimit();
  // A thirty-second of the machine's memory stays for everything else.
  return std::min(leftByLimit(), systemMemory("MemAvailable") + systemMemory("SwapFree") - all / 32);
}
