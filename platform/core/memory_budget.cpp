#include "core/memory_budget.h"

#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <exception>
#include <fstream>
#include <new>
#include <string>
#include <utility>

double systemMemory(const char* what) {
  std::ifstream facts("/proc/meminfo");
  double kilobytes;
  for (std::string name; facts >> name >> kilobytes; facts.ignore(80, '\n'))
    if (name == std::string(what) + ":") return kilobytes * 1024;
  return 0;
}

constexpr double forAllElse = 1. / 32;  // share of all memory that is reserved for everything else

struct OwnMemory {
  OwnMemory() {
    double files = 0;
    std::ifstream("/proc/self/statm") >> addresses >> taken >> files;
    const double page = double(sysconf(_SC_PAGESIZE));
    addresses *= page;
    taken = (taken - files) * page;
  }
  double addresses = 0, taken = 0;
};

static double leftByLimit() {
  rlimit limit;
  if (getrlimit(RLIMIT_AS, &limit) != 0 || limit.rlim_cur == RLIM_INFINITY) return HUGE_VAL;
  return double(limit.rlim_cur) * (1 - forAllElse) - OwnMemory().addresses;
}

double availableMemory() {
  const double all = systemMemory("MemTotal");
  if (!all) return leftByLimit();
  return std::min(leftByLimit(), systemMemory("MemAvailable") + systemMemory("SwapFree") - all * forAllElse);
}

double reservedMemory() { return std::max(availableMemory(), systemMemory("MemTotal") * forAllElse); }

void limitToReservedMemory() {
  double pages = 0;  // data segment and stack: the sixth number in statm
  std::ifstream facts("/proc/self/statm");
  for (int i = 0; i < 6; ++i) facts >> pages;
  rlimit limit;
  getrlimit(RLIMIT_DATA, &limit);
  limit.rlim_cur = std::min(limit.rlim_cur, rlim_t(pages * double(sysconf(_SC_PAGESIZE)) + reservedMemory()));
  setrlimit(RLIMIT_DATA, &limit);
  std::ofstream("/proc/self/oom_score_adj") << 1000;  // ended first when memory runs out
}

void MemoryBudget::look() {
  const double wanted = double(std::exchange(bytes_, 0));
  if (!atFirst_) atFirst_ = OwnMemory().taken;
  const auto isThere = [&] {
    return availableMemory() - wanted >= later_ * std::max(0.0, OwnMemory().taken - atFirst_);
  };
  if (isThere()) return;
  malloc_trim(0);  // return unused heap memory to the system first
  // not during stack unwinding
  if (!isThere() && !std::uncaught_exceptions()) throw std::bad_alloc();
}
