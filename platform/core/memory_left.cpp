#include "core/memory_left.h"

#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <string>

static double leftByLimit() {
  rlimit limit;
  if (getrlimit(RLIMIT_AS, &limit) != 0 || limit.rlim_cur == RLIM_INFINITY) return HUGE_VAL;
  double pages = 0;
  std::ifstream("/proc/self/statm") >> pages;
  return double(limit.rlim_cur) - pages * double(sysconf(_SC_PAGESIZE));
}

// A thirty-second of the machine's memory stays for everything else.
static double leftBySystem() {
  std::ifstream facts("/proc/meminfo");
  if (!facts) return HUGE_VAL;
  double left = 0, kilobytes;
  for (std::string name; facts >> name >> kilobytes; facts.ignore(80, '\n')) {
    if (name == "MemTotal:") left -= kilobytes / 32;
    if (name == "MemAvailable:" || name == "SwapFree:") left += kilobytes;
  }
  return left * 1024;
}

double memoryLeft() { return std::min(leftByLimit(), leftBySystem()); }
