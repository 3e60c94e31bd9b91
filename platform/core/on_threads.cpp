#include "core/on_threads.h"

#include <algorithm>
#include <atomic>
#include <future>
#include <thread>
#include <vector>

#include "core/child_process.h"

void onThreads(size_t count, size_t each, const std::function<void(size_t begin, size_t end)>& work) {
  std::atomic<size_t> next = 0;
  const auto run = [&] {
    for (size_t at = next.fetch_add(each); at < count; at = next.fetch_add(each)) work(at, std::min(at + each, count));
  };
  const size_t most = isChildProcess() ? 1 : std::clamp(std::thread::hardware_concurrency(), 1u, 8u);
  std::vector<std::future<void>> others;
  for (size_t i = 1; i < std::min(most, (count + each - 1) / each); ++i) others.push_back(std::async(run));
  run();
  for (std::future<void>& one : others) one.get();
}
